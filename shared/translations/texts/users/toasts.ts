/*
 * Confirms a finished change to a user or a role in a short sentence. Each entry holds French,
 * English and Portuguese in that order, and none has a placeholder, so these texts need no
 * parameters.
 */
import type { TextTree } from "../../text.ts";

/**
 * `satisfies` checks the shape, while `as const` keeps the exact keys and texts in the type.
 */
export const toasts = {
  userUpdated: ["Utilisateur mis à jour.", "User updated.", "Utilizador atualizado."],
  userCreated: ["Utilisateur créé.", "User created.", "Utilizador criado."],
  userDisabled: ["Utilisateur désactivé.", "User deactivated.", "Utilizador desativado."],
  userReactivated: ["Utilisateur réactivé.", "User reactivated.", "Utilizador reativado."],
  passwordReset: ["Mot de passe réinitialisé.", "Password reset.", "Palavra-passe reposta."],
  pinReset: ["PIN réinitialisé.", "PIN reset.", "PIN reposto."],
  roleSaved: ["Rôle sauvegardé.", "Role saved.", "Função guardada."],
  roleDuplicated: ["Rôle dupliqué.", "Role duplicated.", "Função duplicada."],
  roleDisabled: ["Rôle désactivé.", "Role deactivated.", "Função desativada."],
  roleDeleted: ["Rôle supprimé.", "Role deleted.", "Função eliminada."],
} as const satisfies TextTree;
