import type { TextTree } from "../text.ts";

export const touchKeyboard = {
  defaultInput: ["Saisie tactile", "Saisie tactile", "Saisie tactile"],
  title: ["Clavier tactile", "Clavier tactile", "Clavier tactile"],
  closeAria: ["Fermer le clavier tactile", "Fermer le clavier tactile", "Fermer le clavier tactile"],
  ok: ["OK", "OK", "OK"],
  backToPayment: ["Retour à la fiche de paiement", "Retour à la fiche de paiement", "Retour à la fiche de paiement"],
  clear: ["Effacer", "Effacer", "Effacer"],
  space: ["Espace", "Espace", "Espace"],
  shift: ["Maj", "Maj", "Maj"],
  shiftActive: ["MAJ", "MAJ", "MAJ"],
  modes: {
    numeric: ["Numérique", "Numérique", "Numérique"],
    integer: ["Entier", "Entier", "Entier"],
    phone: ["Téléphone", "Téléphone", "Téléphone"],
    email: ["Email", "Email", "Email"],
    code: ["Code", "Code", "Code"],
    password: ["Sécurisé", "Sécurisé", "Sécurisé"],
    text: ["Texte", "Texte", "Texte"],
  },
} as const satisfies TextTree;
