/*
 * Supplies the wording of the confirmation asked before the currency changes, including the word
 * the user has to type.
 */
import type { TextTree } from "../../text.ts";

/**
 * The confirmWord value is itself translated, so the expected word depends on the language: with
 * it as {word}, confirmLabel reads "Type CHANGE to confirm" in English and "Tapez CHANGER pour
 * confirmer" in French. The summary needs both {current} and {next}.
 */
export const currency = {
  title: ["Confirmer le changement de devise", "Confirm currency change", "Confirmar a alteração da moeda"],
  confirmAndSave: ["Confirmer et enregistrer", "Confirm and save", "Confirmar e guardar"],
  sensitive: ["Devise sensible", "Sensitive setting", "Alteração sensível"],
  warning: [
    "Les anciennes ventes ne sont pas recalculées. Confirmez uniquement si la nouvelle devise doit devenir la devise active du poste.",
    "Old sales are not recalculated. Confirm only if the new currency is to become the active currency of this workstation.",
    "As vendas antigas não são recalculadas. Confirme apenas se a nova moeda se deve tornar a moeda ativa do posto.",
  ],
  summary: ["Devise actuelle : {current}. Nouvelle devise : {next}.", "Current currency: {current}. New currency: {next}.", "Moeda atual: {current}. Nova moeda: {next}."],
  confirmLabel: ["Tapez {word} pour confirmer", "Type {word} to confirm", "Escreva {word} para confirmar"],
  confirmError: ["Tapez {word} pour confirmer ce changement.", "Type {word} to confirm this change.", "Escreva {word} para confirmar esta alteração."],
  confirmWord: ["CHANGER", "CHANGE", "ALTERAR"],
} as const satisfies TextTree;
