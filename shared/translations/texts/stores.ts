/*
 * Words the screen where activation codes are listed, generated, copied and revoked. The groups
 * follow the parts of that screen: heading, list, form, the freshly generated code, confirmation,
 * toasts, the empty list and the status names. Each leaf is a French, English, Portuguese tuple
 * reached by its path, for example form.username. Values are constant, and only the revoke
 * question has a part to fill in.
 */
import type { TextTree } from "../text.ts";

/**
 * The strings in generated tell the user that the full code cannot be shown again after closing,
 * so copyNow and warning belong on screen while the code is still visible. In confirm.revoke,
 * {code} must be spelled alike in the three languages: with AB12 the English reads "Revoke AB12?".
 * The activationStatus keys are upper-case status values meant for direct lookup, so they must
 * match those values exactly. Page and list titles hold the same words but are separate entries,
 * and editing one leaves the other as it was.
 */
export const stores = {
  page: {
    eyebrow: ["Activation locale", "Local activation", "Ativação local"],
    title: ["Codes d’activation", "Activation codes", "Códigos de ativação"],
    description: ["Codes liés aux utilisateurs existants du magasin local.", "Codes linked to existing users of the local shop.", "Códigos ligados a utilizadores existentes da loja local."],
  },
  actions: {
    generate: ["Générer", "Generate", "Gerar"],
  },
  list: {
    title: ["Codes d’activation", "Activation codes", "Códigos de ativação"],
    loading: ["Chargement des codes...", "Loading codes...", "A carregar os códigos..."],
  },
  form: {
    title: ["Générer un code", "Generate code", "Gerar um código"],
    username: ["Nom d’utilisateur", "Username", "Nome de utilizador"],
    usernameHelp: ["Le nouveau poste n’enverra aux autres que ce que cette personne peut modifier.", "The new workstation will send the others only what this person may change.", "O novo posto só enviará aos outros o que esta pessoa pode alterar."],
    choose: ["Choisir...", "Choose...", "Escolher..."],
    expiration: ["Expiration", "Expiry", "Validade"],
    usersPermission: ["Permission utilisateurs requise pour choisir un compte existant.", "You need the users permission to choose an existing account.", "É necessária a permissão de utilizadores para escolher uma conta existente."],
  },
  generated: {
    title: ["Code généré", "Code generated", "Código gerado"],
    copyNow: ["Copiez ce code maintenant", "Copy this code now", "Copie este código agora"],
    warning: ["Le code complet n’est pas stocké en clair et ne pourra pas être réaffiché après fermeture.", "The full code is not kept in readable form and cannot be shown again once you close this.", "O código completo não é guardado de forma legível e não poderá ser mostrado de novo depois de fechar."],
  },
  confirm: {
    revoke: ["Révoquer {code} ?", "Revoke {code}?", "Revogar {code}?"],
  },
  toasts: {
    generated: ["Code d’activation généré.", "Activation code generated.", "Código de ativação gerado."],
    revoked: ["Code révoqué.", "Code revoked.", "Código revogado."],
    copied: ["Code copié.", "Code copied.", "Código copiado."],
  },
  empty: {
    noActivationCodeTitle: ["Aucun code", "No codes", "Sem códigos"],
    noActivationCodeDescription: ["Générez un code pour autoriser une machine distante.", "Generate a code to let another computer join the shop.", "Gere um código para autorizar outro computador."],
  },
  activationStatus: {
    ACTIVE: ["Actif", "Active", "Ativo"],
    USED: ["Utilisé", "Used", "Usado"],
    EXPIRED: ["Expiré", "Expired", "Expirado"],
    REVOKED: ["Révoqué", "Revoked", "Revogado"],
  },
} as const satisfies TextTree;
