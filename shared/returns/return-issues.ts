// What keeps a return from being made, word for word as the service says it and the screens recognise it.

/** Each has its translation under the same name in `returns.previewIssues`. */
export const returnIssues = {
  unknownItem: "Un article sélectionné ne fait pas partie de la facture d’origine.",
  noItem: "Aucun article sélectionné.",
  reasonRequired: "La raison du retour est obligatoire.",
  refundRequired: "Ajoutez au moins un remboursement.",
  refundTooHigh: "Le montant de remboursement ne peut pas dépasser le total du retour.",
  refundMismatch: "Le remboursement doit correspondre exactement au total du retour.",
  customerRequired: "Un client est obligatoire pour rembourser en crédit client ou fidélité.",
  creditTooHigh: "Le remboursement en crédit client dépasse le solde crédit actuel du client.",
  /** Recognised by the screens, although the service names the broken loyalty rule instead. */
  loyaltyInvalid: "Le remboursement fidélité est invalide.",
} as const;

export const cashDayRequiredIssue = "La caisse doit être ouverte pour effectuer un retour.";
export const alreadyReturnedIssue = "Cette vente a déjà été totalement retournée.";
export const quantityExceededIssue = (productName: string): string =>
  `Quantité retournable maximale atteinte pour ${productName}.`;

export type ManagerApprovalReason =
  | "RETURN_OLD_OVER_30_DAYS"
  | "CASH_REFUND_HIGH"
  | "CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT"
  | "REFUND_METHOD_OVERRIDE";
