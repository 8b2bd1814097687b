// Decides whether a mission is accomplished, from what has been recorded in the training shop since it was started. Every
// account counts, because some missions need the rights of another one.
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import type { TrainingCriterion, TrainingCriterionCode, TrainingScenarioId } from "../../shared/training/scenarios.ts";
import type { SessionContext } from "../access/session/session.ts";
import { type Filter, getDatabaseClient } from "../database/client.ts";
import { is, newestFirst, oldestFirst } from "../database/layer/index.ts";
import { historicalSaleReference, trainingProducts, vipCustomerId } from "./dataset.ts";

/** The criteria of one mission, in the order in which they are shown. */
type Criteria = Partial<Record<TrainingCriterionCode, boolean>>;

/**
 * `startedAt` is the inclusive lower limit of each query below, so work done before the mission
 * was started does not count.
 */
interface Attempt extends Pick<SessionContext, "storeId"> {
  startedAt: Date;
}

/**
 * Nothing is stored here: each call queries the database again. The order shown is that of the
 * keys in the object that a check returns, so moving a key there moves the criterion on the
 * screen.
 */
export function evaluateScenarioState(
  { storeId }: SessionContext,
  scenarioId: TrainingScenarioId,
  startedAt: Date,
): TrainingCriterion[] {
  const results = checks[scenarioId]({ storeId, startedAt });
  return Object.entries(results).map(([code, passed]) => ({ code, passed }));
}

/** Of several attempts at a mission the best one counts: a later one that went wrong takes nothing back. */
function bestOf<Row>(rows: readonly Row[], criteriaOf: (row?: Row) => Criteria): Criteria {
  const countPassed = (criteria: Criteria) => Object.values(criteria).filter(Boolean).length;
  // Starts from the criteria without a row, so an empty list still yields each code, all failed.
  // Each `criteriaOf` must therefore cope with `undefined`. Only a higher count replaces the best
  // so far: with 1, 3 and 3 passed, the second row wins, which is the newer of the two equals.
  return rows
    .map((row) => criteriaOf(row))
    .reduce((best, next) => (countPassed(next) > countPassed(best) ? next : best), criteriaOf());
}

/**
 * Limits the search to recent rows: a success followed by 20 newer candidates is no longer seen.
 */
const newestCandidates = { orderBy: newestFirst, take: 20 } as const;

/** The till can't take cards yet, so loyalty points may stand in for the card. */
const cardMethods: readonly PaymentMethod[] = ["CARD", "LOYALTY_POINTS"];

const checks: Readonly<Record<TrainingScenarioId, (attempt: Attempt) => Criteria>> = {
  "open-cash-exact"({ storeId, startedAt }) {
    const opened = getDatabaseClient().many(
      "CashSession",
      { storeId, openedAt: is({ gte: startedAt }) },
      newestCandidates,
    );
    return bestOf(opened, (day) => ({
      cashSessionOpened: day !== undefined,
      openingBalanced: day?.openingDifferenceCents === 0,
    }));
  },

  "cash-sale-change"(attempt) {
    // The filter on payments only finds sales that have such a payment; the amounts are compared
    // afterwards.
    const paidInCash = salesOfOnly(trainingProducts.coffee, attempt, {
      payments: { method: "CASH", status: "VALIDATED" },
    });
    return bestOf(paidInCash, (sale) => {
      // The sale is loaded with all its payments, so the cash one has to be picked out again. A
      // coffee costs 300 cents: 500 received gives 200 in change, while paying exactly 300 passes
      // `coffeeSold` alone.
      const cash = sale?.payments.find(({ method, status }) => method === "CASH" && status === "VALIDATED");
      return {
        coffeeSold: sale !== undefined,
        cashReceivedFive: cash?.receivedAmountCents === 500,
        changeTwo: cash?.changeAmountCents === 200,
      };
    });
  },

  "mixed-payment"(attempt) {
    // A sale needs both a cash and a card part to be a candidate, so a sandwich paid in cash alone
    // does not even pass `sandwichSold`. The parts expected below, 250 and 500, add up to its
    // price of 750 cents.
    const split = salesOfOnly(trainingProducts.sandwich, attempt)
      .map(({ payments }) => ({
        cash: payments.filter(({ method }) => method === "CASH"),
        card: payments.filter(({ method }) => cardMethods.includes(method)),
      }))
      .filter(({ cash, card }) => cash.length > 0 && card.length > 0);
    return bestOf(split, (sale) => ({
      sandwichSold: sale !== undefined,
      cashPart: sale?.cash.some(({ amountCents }) => amountCents === 250) ?? false,
      cardPart: sale?.card.some(({ amountCents }) => amountCents === 500) ?? false,
    }));
  },

  "customer-credit"({ storeId, startedAt }) {
    // Any product will do, and the sale need not be PAID; it only must not be cancelled.
    const isSold =
      getDatabaseClient().count("Sale", {
        storeId,
        createdAt: is({ gte: startedAt }),
        customerId: vipCustomerId,
        status: is({ not: "CANCELLED" }),
        payments: { method: "CUSTOMER_CREDIT", status: "VALIDATED" },
      }) > 0;
    // One query answers both, so these criteria pass or fail together.
    return { vipSelected: isSold, creditPayment: isSold };
  },

  "partial-return"({ storeId, startedAt }) {
    // Only returns on the seeded sale count, whichever sale the trainee may have returned besides.
    const returns = getDatabaseClient().many(
      "SaleReturn",
      { createdAt: is({ gte: startedAt }), status: "COMPLETED", sale: { storeId, reference: historicalSaleReference } },
      { ...newestCandidates, with: { items: { orderBy: oldestFirst } } },
    );
    // The seeded receipt has two bottles on one line. Taking back both still passes
    // `trainingReceiptUsed`, but not `oneItemReturned`, which wants a single line with a quantity
    // of 1.
    return bestOf(returns, (returned) => {
      const water = returned?.items.find(({ productId }) => productId === trainingProducts.water.id);
      return {
        trainingReceiptUsed: returned !== undefined,
        oneItemReturned: returned?.items.length === 1 && water?.quantity === 1,
        itemRestocked: water?.restockable ?? false,
      };
    });
  },

  "close-with-difference"({ storeId, startedAt }) {
    // Selected by the time of closing, so a day that was opened before the mission counts too.
    const closed = getDatabaseClient().many(
      "CashSession",
      { storeId, closedAt: is({ gte: startedAt }), status: "CLOSED" },
      newestCandidates,
    );
    // A surplus counts as much as a shortage, and a missing difference counts as none. A note of
    // nothing but spaces explains nothing.
    return bestOf(closed, (day) => ({
      cashSessionClosed: day !== undefined,
      differenceRecorded: (day?.closingDifferenceCents ?? 0) !== 0,
      differenceExplained: Boolean(day?.closingNote?.trim()),
    }));
  },
};

/** The paid sales of one piece of this product and nothing else, at its demonstration price. */
function salesOfOnly(
  product: { id: string; salePriceCents: number },
  { storeId, startedAt }: Attempt,
  conditions: Filter<"Sale"> = {},
) {
  // `conditions` comes first, so a caller can add to these limits but not replace them.
  const candidates: Filter<"Sale"> = {
    ...conditions,
    storeId,
    createdAt: is({ gte: startedAt }),
    status: "PAID",
    items: { productId: product.id, quantity: 1 },
  };
  // The query accepts a sale that has other lines too, so the number of lines is checked here.
  // Comparing the total also drops a coffee sold at a discount. Both happen after the limit of 20,
  // so unsuitable sales use up places.
  return getDatabaseClient()
    .many("Sale", candidates, { ...newestCandidates, with: { items: true, payments: { orderBy: oldestFirst } } })
    .filter(({ totalCents, items }) => totalCents === product.salePriceCents && items.length === 1);
}
