import type { TextTree } from "../../text.ts";

export const currency = {
  title: ["Confirmer le changement de devise", "Confirmer le changement de devise", "Confirmer le changement de devise"],
  confirmAndSave: ["Confirmer et enregistrer", "Confirmer et enregistrer", "Confirmer et enregistrer"],
  sensitive: ["Devise sensible", "Devise sensible", "Devise sensible"],
  warning: [
    "Les anciennes ventes ne sont pas recalculées. Confirmez uniquement si la nouvelle devise doit devenir la devise active du poste.",
    "Les anciennes ventes ne sont pas recalculées. Confirmez uniquement si la nouvelle devise doit devenir la devise active du poste.",
    "Les anciennes ventes ne sont pas recalculées. Confirmez uniquement si la nouvelle devise doit devenir la devise active du poste.",
  ],
  summary: ["Devise actuelle : {current}. Nouvelle devise : {next}.", "Devise actuelle : {current}. Nouvelle devise : {next}.", "Devise actuelle : {current}. Nouvelle devise : {next}."],
  confirmLabel: ["Tapez {word} pour confirmer", "Type {word} to confirm", "Escreva {word} para confirmar"],
  confirmError: ["Tapez {word} pour confirmer ce changement.", "Type {word} to confirm this change.", "Escreva {word} para confirmar esta alteração."],
  confirmWord: ["CHANGER", "CHANGE", "ALTERAR"],
} as const satisfies TextTree;
