import type { TextTree } from "../../text.ts";

export const saleStatus = {
  PAID: ["Payée", "Paid", "Paga"],
  PARTIAL: ["Partielle", "Partly paid", "Parcial"],
  UNPAID: ["Crédit", "Credit", "Crédito"],
  CANCELLED: ["Annulée", "Cancelled", "Cancelada"],
  PARTIALLY_REFUNDED: ["Retournée partiellement", "Partly returned", "Devolvida em parte"],
  REFUNDED: ["Retournée totalement", "Fully returned", "Devolvida na totalidade"],
} as const satisfies TextTree;
