import type { TextTree } from "../../text.ts";

export const toasts = {
  userUpdated: ["Utilisateur mis à jour.", "Utilisateur mis à jour.", "Utilisateur mis à jour."],
  userCreated: ["Utilisateur créé.", "Utilisateur créé.", "Utilisateur créé."],
  userDisabled: ["Utilisateur désactivé.", "Utilisateur désactivé.", "Utilisateur désactivé."],
  userReactivated: ["Utilisateur réactivé.", "Utilisateur réactivé.", "Utilisateur réactivé."],
  passwordReset: ["Mot de passe réinitialisé.", "Mot de passe réinitialisé.", "Mot de passe réinitialisé."],
  pinReset: ["PIN réinitialisé.", "PIN réinitialisé.", "PIN réinitialisé."],
  roleSaved: ["Rôle sauvegardé.", "Rôle sauvegardé.", "Rôle sauvegardé."],
  roleDuplicated: ["Rôle dupliqué.", "Rôle dupliqué.", "Rôle dupliqué."],
  roleDisabled: ["Rôle désactivé.", "Rôle désactivé.", "Rôle désactivé."],
  roleDeleted: ["Rôle supprimé.", "Rôle supprimé.", "Rôle supprimé."],
} as const satisfies TextTree;
