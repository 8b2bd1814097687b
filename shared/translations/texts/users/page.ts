/*
 * Words the frame of the access and security page: its heading, the accessible name of its tabs, a
 * notice about changes that stay local, and the loading message. Each entry is a French, English,
 * Portuguese tuple.
 */
import type { TextTree } from "../../text.ts";

/**
 * The keptDescription text makes a promise about behaviour: deactivating an account here does not
 * stop it on other tills, and sales of an account created here do not reach them. If accounts ever
 * start to be shared between workstations, this notice and keptTitle become untrue and must change
 * with that. tabsAria is meant for assistive technology, so it names the group of tabs instead of
 * repeating the title.
 */
export const page = {
  eyebrow: ["Sécurité locale", "Local security", "Segurança local"],
  title: ["Accès & sécurité", "Access & security", "Acessos e segurança"],
  description: ["Gérez les comptes, les rôles, les permissions et les appareils du magasin.", "Manage the shop’s accounts, roles, permissions and devices.", "Faça a gestão das contas, funções, permissões e dispositivos da loja."],
  tabsAria: ["Sections accès et sécurité", "Access and security sections", "Secções de acessos e segurança"],
  keptTitle: ["Ces changements restent sur ce poste.", "These changes stay on this workstation.", "Estas alterações ficam neste posto."],
  keptDescription: [
    "Un compte désactivé ici fonctionne toujours sur les autres caisses, et les ventes d’un compte créé ici n’y arrivent pas. Changez les comptes et les rôles sur le poste de l’administrateur.",
    "An account that is deactivated here still works on the other tills, and the sales of an account that is created here do not reach them. Change accounts and roles on the administrator’s workstation.",
    "Uma conta desativada aqui continua a funcionar nas outras caixas, e as vendas de uma conta criada aqui não chegam lá. Altere as contas e as funções no posto do administrador.",
  ],
  loadingTitle: ["Chargement sécurité", "Loading security", "A carregar a segurança"],
  loadingDescription: ["Lecture des utilisateurs, des rôles et des permissions.", "Reading users, roles and permissions.", "A ler os utilizadores, as funções e as permissões."],
} as const satisfies TextTree;
