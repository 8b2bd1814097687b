/*
 * Maps sale status codes to labels; PARTIAL concerns payment here, whereas in returnStatus it
 * means a partial return, and UNPAID is shown as credit.
 */
import type { TextTree } from "../../text.ts";

export const saleStatus = {
  PAID: ["Payée", "Paid", "Paga"],
  PARTIAL: ["Partielle", "Partly paid", "Parcial"],
  UNPAID: ["Crédit", "Credit", "Crédito"],
  CANCELLED: ["Annulée", "Cancelled", "Cancelada"],
  PARTIALLY_REFUNDED: ["Retournée partiellement", "Partly returned", "Devolvida parcialmente"],
  REFUNDED: ["Retournée totalement", "Fully returned", "Devolvida totalmente"],
} as const satisfies TextTree;
