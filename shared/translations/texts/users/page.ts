import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Sécurité locale", "Local security", "Segurança local"],
  title: ["Accès & sécurité", "Access & security", "Acessos e segurança"],
  description: ["Gérez les comptes, les rôles, les permissions et les appareils du magasin.", "Manage the shop’s accounts, roles, permissions and devices.", "Faça a gestão das contas, funções, permissões e dispositivos da loja."],
  tabsAria: ["Sections accès et sécurité", "Access and security sections", "Secções de acessos e segurança"],
  loadingTitle: ["Chargement sécurité", "Loading security", "A carregar a segurança"],
  loadingDescription: ["Lecture des utilisateurs, des rôles et des permissions.", "Reading users, roles and permissions.", "Leitura dos utilizadores, funções e permissões."],
} as const satisfies TextTree;
