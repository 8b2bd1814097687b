// Decides whether a mission is accomplished, from what the signed-in user has recorded since it was started.
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import type { TrainingCriterion, TrainingCriterionCode, TrainingScenarioId } from "../../shared/training/scenarios.ts";
import type { SessionContext } from "../access/session/session.ts";
import { type Filter, getDatabaseClient } from "../database/client.ts";
import { is, newestFirst, oldestFirst } from "../database/layer/index.ts";
import { historicalSaleReference, trainingProducts, vipCustomerId } from "./dataset.ts";

interface Trainee extends Pick<SessionContext, "storeId" | "userId"> {
  startedAt: Date;
}

/** The criteria of one mission, in the order in which they are shown. */
type Check = (trainee: Trainee) => Partial<Record<TrainingCriterionCode, boolean>>;

export function evaluateScenarioState(
  { storeId, userId }: SessionContext,
  scenarioId: TrainingScenarioId,
  startedAt: Date,
): TrainingCriterion[] {
  const results = checks[scenarioId]({ storeId, userId, startedAt });
  return Object.entries(results).map(([code, passed]) => ({ code, passed }));
}

const maxCandidateSales = 20;

/** The till can't take cards yet, so loyalty points may stand in for the card. */
const cardMethods: readonly PaymentMethod[] = ["CARD", "LOYALTY_POINTS"];

const checks: Readonly<Record<TrainingScenarioId, Check>> = {
  "open-cash-exact"({ storeId, userId, startedAt }) {
    const day = getDatabaseClient().one(
      "CashSession",
      { storeId, openedById: userId, openedAt: is({ gte: startedAt }) },
      { orderBy: { openedAt: "desc", id: "desc" } },
    );
    return { cashSessionOpened: day !== null, openingBalanced: day?.openingDifferenceCents === 0 };
  },

  "cash-sale-change"(trainee) {
    const [sale] = salesOfOnly(trainingProducts.coffee, trainee, { payments: { method: "CASH", status: "VALIDATED" } });
    const cash = sale?.payments.find(({ method, status }) => method === "CASH" && status === "VALIDATED");
    return {
      coffeeSold: sale !== undefined,
      cashReceivedFive: cash?.receivedAmountCents === 500,
      changeTwo: cash?.changeAmountCents === 200,
    };
  },

  "mixed-payment"(trainee) {
    const split = salesOfOnly(trainingProducts.sandwich, trainee)
      .map(({ payments }) => ({
        cash: payments.filter(({ method }) => method === "CASH"),
        card: payments.filter(({ method }) => cardMethods.includes(method)),
      }))
      .find(({ cash, card }) => cash.length > 0 && card.length > 0);
    return {
      sandwichSold: split !== undefined,
      cashPart: split?.cash.some(({ amountCents }) => amountCents === 250) ?? false,
      cardPart: split?.card.some(({ amountCents }) => amountCents === 500) ?? false,
    };
  },

  "customer-credit"({ storeId, userId, startedAt }) {
    const sale = getDatabaseClient().one("Sale", {
      storeId,
      userId,
      createdAt: is({ gte: startedAt }),
      customerId: vipCustomerId,
      status: is({ not: "CANCELLED" }),
      payments: { method: "CUSTOMER_CREDIT", status: "VALIDATED" },
    });
    return { vipSelected: sale !== null, creditPayment: sale !== null };
  },

  "partial-return"({ storeId, userId, startedAt }) {
    const returned = getDatabaseClient().one(
      "SaleReturn",
      {
        userId,
        createdAt: is({ gte: startedAt }),
        status: "COMPLETED",
        sale: { storeId, reference: historicalSaleReference },
      },
      { orderBy: newestFirst, with: { items: { orderBy: oldestFirst } } },
    );
    const water = returned?.items.find(({ productId }) => productId === trainingProducts.water.id);
    return {
      trainingReceiptUsed: returned !== null,
      oneItemReturned: returned?.items.length === 1 && water?.quantity === 1,
      itemRestocked: water?.restockable ?? false,
    };
  },

  "close-with-difference"({ storeId, userId, startedAt }) {
    const day = getDatabaseClient().one(
      "CashSession",
      { storeId, closedById: userId, closedAt: is({ gte: startedAt }), status: "CLOSED" },
      { orderBy: { closedAt: "desc", id: "desc" } },
    );
    return {
      cashSessionClosed: day !== null,
      differenceRecorded: (day?.closingDifferenceCents ?? 0) !== 0,
      differenceExplained: Boolean(day?.closingNote?.trim()),
    };
  },
};

/** The trainee's paid sales of one piece of this product and nothing else, at its demonstration price; newest first. */
function salesOfOnly(
  product: { id: string; salePriceCents: number },
  { storeId, userId, startedAt }: Trainee,
  conditions: Filter<"Sale"> = {},
) {
  const candidates: Filter<"Sale"> = {
    ...conditions,
    storeId,
    userId,
    createdAt: is({ gte: startedAt }),
    status: "PAID",
    items: { productId: product.id, quantity: 1 },
  };
  return getDatabaseClient()
    .many("Sale", candidates, {
      orderBy: newestFirst,
      take: maxCandidateSales,
      with: { items: true, payments: { orderBy: oldestFirst } },
    })
    .filter(({ totalCents, items }) => totalCents === product.salePriceCents && items.length === 1);
}
