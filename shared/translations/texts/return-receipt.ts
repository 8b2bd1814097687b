/*
 * Supplies the labels of a return receipt: its titles, references, amounts and refunds, plus the
 * words for the return's type and status. Each leaf is a French, English, Portuguese triple.
 */
import type { TextTree } from "../text.ts";

/**
 * Keys are case-sensitive: total labels the amount, while type.TOTAL means a full return. Some
 * wordings are repeated on purpose of place, for example cancelledTitle and status.CANCELLED, so
 * changing one leaves the other as it was.
 */
export const returnReceipt = {
  taxesReturned: ["Taxes retournées", "Taxes returned", "Impostos devolvidos"],
  cancelledTitle: ["Retour annulé", "Return cancelled", "Devolução cancelada"],
  title: ["Retour", "Return", "Devolução"],
  returnReference: ["Retour", "Return", "Devolução"],
  statusLabel: ["Statut", "Status", "Estado"],
  typeLabel: ["Type", "Type", "Tipo"],
  originalSale: ["Vente originale", "Original sale", "Venda original"],
  cashSession: ["Session caisse", "Cash session", "Sessão de caixa"],
  refund: ["Remboursement", "Refund", "Reembolso"],
  subtotal: ["Sous-total retour", "Return subtotal", "Subtotal da devolução"],
  discountsReturned: ["Remises retournées", "Discounts returned", "Descontos devolvidos"],
  promotionsReturned: ["Promotions retournées", "Promotions returned", "Promoções devolvidas"],
  total: ["Total retour", "Return total", "Total da devolução"],
  refunds: ["Remboursements", "Refunds", "Reembolsos"],
  type: {
    TOTAL: ["Retour total", "Full return", "Devolução total"],
    EXCHANGE: ["Échange", "Exchange", "Troca"],
    PARTIAL: ["Retour partiel", "Partial return", "Devolução parcial"],
  },
  status: {
    CANCELLED: ["Retour annulé", "Return cancelled", "Devolução cancelada"],
    COMPLETED: ["Complété", "Completed", "Concluída"],
  },
} as const satisfies TextTree;
