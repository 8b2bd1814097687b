/*
 * Maps payment method codes to their French, English and Portuguese names; the uppercase keys are
 * codes, so translate the values and leave the keys.
 */
import type { TextTree } from "../../text.ts";

export const paymentMethods = {
  CASH: ["Cash", "Cash", "Dinheiro"],
  CARD: ["Carte", "Card", "Cartão"],
  MOBILE_MONEY: ["Mobile Money", "Mobile Money", "Mobile Money"],
  BANK_TRANSFER: ["Virement", "Bank transfer", "Transferência"],
  CUSTOMER_CREDIT: ["Crédit client", "Customer credit", "Crédito de cliente"],
  LOYALTY_POINTS: ["Points fidélité", "Loyalty points", "Pontos de fidelização"],
} as const satisfies TextTree;
