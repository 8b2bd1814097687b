import type { TextTree } from "../../text.ts";

export const saleStatus = {
  PAID: ["Payée", "Payée", "Payée"],
  PARTIAL: ["Partielle", "Partielle", "Partielle"],
  UNPAID: ["Crédit", "Crédit", "Crédit"],
  CANCELLED: ["Annulée", "Annulée", "Annulée"],
  PARTIALLY_REFUNDED: ["Retournée partiellement", "Retournée partiellement", "Retournée partiellement"],
  REFUNDED: ["Retournée totalement", "Retournée totalement", "Retournée totalement"],
} as const satisfies TextTree;
