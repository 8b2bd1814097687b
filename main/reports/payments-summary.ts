// What was paid and refunded in a period, by method. A payment counts on the day of its sale.

import { compareNames } from "../../shared/name-order.ts";
import { sumOf } from "../../shared/pricing/amounts.ts";
import type { PaymentMethodLine, PaymentsSummary } from "../../shared/reports/report-record.ts";
import { paidCents } from "../../shared/sales/payments.ts";
import { isPaymentMethod, type PaymentMethod } from "../../shared/settings/payment-methods.ts";
import { getDatabaseClient } from "../database/client.ts";
import { type Sql, sql } from "../database/layer/index.ts";
import { countedReturns, countedSales, type ReportScope } from "./report-scope.ts";

/**
 * The `Record` type makes the compiler ask for a label as soon as a method is added to
 * `PaymentMethod`.
 */
const paymentMethodLabels: Readonly<Record<PaymentMethod, string>> = {
  CASH: "Espèces",
  CARD: "Carte",
  MOBILE_MONEY: "Mobile money",
  BANK_TRANSFER: "Virement bancaire",
  CUSTOMER_CREDIT: "Crédit client",
  LOYALTY_POINTS: "Points fidélité",
};

/**
 * The settlements are only passed through. They pay for earlier sales, so they are not part of the
 * total collected.
 */
export function readPaymentsSummary(scope: ReportScope, creditSettlementsCents: number): PaymentsSummary {
  // The payments must be joined as `p`, the alias that `addUpByMethod` reads. Only validated ones
  // count.
  const byMethod = addUpByMethod(
    countedSales(scope, sql`CROSS JOIN Payment p ON p.saleId = s.id AND p.status = 'VALIDATED'`),
  );
  const creditSalesCents = paidCents(byMethod, "CUSTOMER_CREDIT");
  const loyaltyUsedCents = paidCents(byMethod, "LOYALTY_POINTS");
  // Credit and points stay in `byMethod` but bring in no money. With 5000 in cash, 2000 on credit
  // and 500 in points, the methods add up to 7500 and the total collected is 5000. Refunds are
  // listed apart and not taken off.
  return {
    totalCollectedCents: sumOf(byMethod, "amountCents") - creditSalesCents - loyaltyUsedCents,
    byMethod,
    refundPaymentsByMethod: addUpByMethod(countedReturns(scope, sql`CROSS JOIN RefundPayment p ON p.returnId = r.id`)),
    creditSalesCents,
    loyaltyUsedCents,
    creditSettlementsCents,
  };
}

/**
 * `source` must offer a table `p` with a method and an amount, which both payments and refund
 * payments do. A method that is not known keeps its code as its label.
 */
function addUpByMethod(source: Sql): PaymentMethodLine[] {
  return getDatabaseClient()
    .query<Omit<PaymentMethodLine, "label">>(
      sql`SELECT p.method, sum(p.amountCents) AS amountCents, count(*) AS count FROM ${source} GROUP BY p.method`,
    )
    .map(({ method, ...sums }) => ({
      method,
      label: isPaymentMethod(method) ? paymentMethodLabels[method] : method,
      ...sums,
    }))
    .sort((a, b) => b.amountCents - a.amountCents || compareNames(a.label, b.label));
}
