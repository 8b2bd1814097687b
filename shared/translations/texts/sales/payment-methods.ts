import type { TextTree } from "../../text.ts";

export const paymentMethods = {
  CASH: ["Cash", "Cash", "Cash"],
  CARD: ["Carte", "Carte", "Carte"],
  MOBILE_MONEY: ["Mobile Money", "Mobile Money", "Mobile Money"],
  BANK_TRANSFER: ["Virement", "Virement", "Virement"],
  CUSTOMER_CREDIT: ["Crédit client", "Crédit client", "Crédit client"],
  LOYALTY_POINTS: ["Points fidélité", "Points fidélité", "Points fidélité"],
} as const satisfies TextTree;
