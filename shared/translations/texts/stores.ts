import type { TextTree } from "../text.ts";

export const stores = {
  page: {
    eyebrow: ["Activation locale", "Activation locale", "Activation locale"],
    title: ["Codes d’activation", "Codes d’activation", "Codes d’activation"],
    description: ["Codes liés aux utilisateurs existants du magasin local.", "Codes liés aux utilisateurs existants du magasin local.", "Codes liés aux utilisateurs existants du magasin local."],
  },
  actions: {
    generate: ["Générer", "Générer", "Générer"],
  },
  list: {
    title: ["Codes d’activation", "Codes d’activation", "Codes d’activation"],
    loading: ["Chargement des codes...", "Chargement des codes...", "Chargement des codes..."],
  },
  form: {
    title: ["Générer un code", "Générer un code", "Générer un code"],
    username: ["Nom d’utilisateur", "Nom d’utilisateur", "Nom d’utilisateur"],
    choose: ["Choisir...", "Choisir...", "Choisir..."],
    expiration: ["Expiration", "Expiration", "Expiration"],
    usersPermission: ["Permission utilisateurs requise pour choisir un compte existant.", "Permission utilisateurs requise pour choisir un compte existant.", "Permission utilisateurs requise pour choisir un compte existant."],
  },
  generated: {
    title: ["Code généré", "Code généré", "Code généré"],
    copyNow: ["Copiez ce code maintenant", "Copiez ce code maintenant", "Copiez ce code maintenant"],
    warning: ["Le code complet n’est pas stocké en clair et ne pourra pas être réaffiché après fermeture.", "Le code complet n’est pas stocké en clair et ne pourra pas être réaffiché après fermeture.", "Le code complet n’est pas stocké en clair et ne pourra pas être réaffiché après fermeture."],
  },
  confirm: {
    revoke: ["Révoquer {code} ?", "Révoquer {code} ?", "Révoquer {code} ?"],
  },
  toasts: {
    generated: ["Code d’activation généré.", "Code d’activation généré.", "Code d’activation généré."],
    revoked: ["Code révoqué.", "Code révoqué.", "Code révoqué."],
    copied: ["Code copié.", "Code copié.", "Code copié."],
  },
  empty: {
    noActivationCodeTitle: ["Aucun code", "Aucun code", "Aucun code"],
    noActivationCodeDescription: ["Générez un code pour autoriser une machine distante.", "Générez un code pour autoriser une machine distante.", "Générez un code pour autoriser une machine distante."],
  },
  activationStatus: {
    ACTIVE: ["Actif", "Actif", "Actif"],
    USED: ["Utilisé", "Utilisé", "Utilisé"],
    EXPIRED: ["Expiré", "Expiré", "Expiré"],
    REVOKED: ["Révoqué", "Révoqué", "Révoqué"],
  },
} as const satisfies TextTree;
