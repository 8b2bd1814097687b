/*
 * Labels the on-screen touch keyboard: its title, its keys and the names of its input modes, in
 * French, English and Portuguese.
 */
import type { TextTree } from "../text.ts";

/**
 * Shift has two entries that differ only in case, "Shift" and "SHIFT", so the key's label itself
 * shows whether it is active. The modes keys name kinds of input, with integer kept apart from
 * numeric so that whole-number entry gets its own label. Texts that are the same in each language,
 * such as "OK", still fill the three positions.
 */
export const touchKeyboard = {
  defaultInput: ["Saisie tactile", "Touch input", "Introdução tátil"],
  title: ["Clavier tactile", "Touch keyboard", "Teclado tátil"],
  closeAria: ["Fermer le clavier tactile", "Close the touch keyboard", "Fechar o teclado tátil"],
  ok: ["OK", "OK", "OK"],
  backToPayment: ["Retour à la fiche de paiement", "Back to the payment", "Voltar ao pagamento"],
  clear: ["Effacer", "Clear", "Limpar"],
  space: ["Espace", "Space", "Espaço"],
  shift: ["Maj", "Shift", "Maiús"],
  shiftActive: ["MAJ", "SHIFT", "MAIÚS"],
  modes: {
    numeric: ["Numérique", "Numeric", "Numérico"],
    integer: ["Entier", "Whole number", "Inteiro"],
    phone: ["Téléphone", "Phone", "Telefone"],
    email: ["Email", "Email", "Email"],
    code: ["Code", "Code", "Código"],
    password: ["Sécurisé", "Secure", "Seguro"],
    text: ["Texte", "Text", "Texto"],
  },
} as const satisfies TextTree;
