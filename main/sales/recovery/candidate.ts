// A saved ticket held against the shop of today: what has changed since, and whether it can still be sold.
import type {
  CartRecoveryConflict,
  CartRecoveryConflictCode,
  CartRecoveryRecordView,
} from "../../../shared/sales/cart-recovery.ts";
import type { CartRecoveryDraft, CartRecoveryDraftLine } from "../../../shared/sales/cart-recovery-draft.ts";
import { shownCustomerName } from "../../../shared/sales/customer-names.ts";
import { paidCents, supportedV1PaymentMethods } from "../../../shared/sales/payments.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { getEnabledPaymentMethodsForStore } from "../../access/settings/settings.ts";
import type { ProductDetail } from "../../catalog/products/product-detail.ts";
import { getProductForCartRecovery } from "../../catalog/products/product-queries.ts";
import { priceCart } from "../../pricing/quotes/quote.ts";
import {
  availableCreditOf,
  availableLoyaltyCentsOf,
  type Customer,
  findCustomer,
} from "../customers/customer-record.ts";
import type { CartRecoveryRecord } from "./record.ts";
import { currentRegisterContext, isBoundTo, toRecordView } from "./record-checks.ts";

/**
 * The status follows from the ticket's state and its conflicts together. COMPLETED holds whatever
 * the conflicts say, BLOCKED needs one conflict of severity BLOCKING, RETRYABLE is a ticket in
 * SUBMITTING without one, and READY is what remains, warnings included.
 */
export interface CartRecoveryCandidate {
  record: CartRecoveryRecordView;
  status: "READY" | "RETRYABLE" | "BLOCKED" | "COMPLETED";
  /** The products of its lines that still exist, as they are today and without costs. */
  products: ProductDetail[];
  /**
   * Null for a ticket without a customer, and also when the customer can no longer be found. In
   * that second case the conflicts hold CUSTOMER_DELETED.
   */
  customerName: string | null;
  conflicts: CartRecoveryConflict[];
  /** Only for a completed ticket. */
  sale: Pick<SaleDetail, "id" | "reference" | "totalCents" | "createdAt"> | null;
}

type Conflicts = Iterable<CartRecoveryConflict>;

/**
 * With one of these on a line no quote is asked for. Other blocking conflicts, such as too little
 * stock or a closed cash day, don't prevent the quote.
 */
const unsellable: readonly CartRecoveryConflictCode[] = [
  "PRODUCT_DELETED",
  "PRODUCT_INACTIVE",
  "VARIANT_DELETED",
  "VARIANT_INACTIVE",
];

/**
 * The saved record is only read here. What differs from today is returned as conflicts, and the
 * draft keeps the prices and totals that the cashier saw.
 */
export function buildCandidate({ token }: SessionContext, record: CartRecoveryRecord): CartRecoveryCandidate {
  const { storeId, draft, state } = record;
  const productIds = new Set(draft.items.map(({ productId }) => productId));
  const customer = draft.customerId ? findCustomer(storeId, draft.customerId) : null;
  // Lines that share a product share one lookup: three lines on two products make two calls. A
  // product that isn't found stays in the map as null, which lineConflicts needs, and is filtered
  // out of the reply.
  const products = new Map([...productIds].map((id) => [id, getProductForCartRecovery(storeId, id)]));
  const found = [
    ...draft.items.flatMap((line) => lineConflicts(line, products.get(line.productId))),
    ...registerConflicts(record),
    ...paymentConflicts(record),
    ...customerConflicts(draft, customer),
  ];
  const isEditable = state === "DRAFT" || state === "SUSPENDED";
  // A ticket in SUBMITTING or COMPLETED is never priced again, so it gets no warning about totals
  // or tax and no PROMOTION_INVALID.
  if (isEditable && !found.some(({ code }) => unsellable.includes(code))) {
    found.push(...quoteConflicts(token, draft));
  }
  const conflicts = withoutRepeats(found);
  return {
    record: toRecordView(record),
    status: statusOf(record, conflicts),
    products: [...products.values()].filter((product) => product !== null),
    customerName: customer && shownCustomerName(customer, customer.name),
    conflicts,
    sale: completedSale(record),
  };
}

const blocking = (code: CartRecoveryConflictCode): CartRecoveryConflict => ({ code, severity: "BLOCKING" });

/**
 * Nothing is yielded when no earlier value was recorded, but a recorded 0 is compared like any
 * other number. A price that went from 1000 to 1200 gives a warning with both values, and a
 * warning alone doesn't block the ticket.
 */
function* changed(
  code: "PRICE_CHANGED" | "TAX_CHANGED",
  previous: number | null | undefined,
  current: number,
): Conflicts {
  if (typeof previous !== "number" || previous === current) return;
  yield { code, severity: "WARNING", previousValueCents: previous, currentValueCents: current };
}

/**
 * A missing variant becomes null here, so that withoutRepeats, which compares strictly, sees two
 * lines without a variant as the same.
 */
const lineConflicts = (line: CartRecoveryDraftLine, product: ProductDetail | null | undefined) =>
  [...catalogConflicts(line, product)].map((conflict) => ({
    ...conflict,
    productId: line.productId,
    variantId: line.variantId ?? null,
  }));

/**
 * A deleted product or variant ends the checks of its line, because no price or stock is left to
 * compare. An inactive one doesn't, so its line can also report a new price or too little stock.
 */
function* catalogConflicts(line: CartRecoveryDraftLine, product: ProductDetail | null | undefined): Conflicts {
  if (!product) return yield blocking("PRODUCT_DELETED");
  if (!product.active) yield blocking("PRODUCT_INACTIVE");
  const variant = product.variants.find(({ id }) => id === line.variantId);
  if (line.variantId && !variant) return yield blocking("VARIANT_DELETED");
  if (variant && !variant.active) yield blocking("VARIANT_INACTIVE");
  // A variant without a price of its own sells at the price of its product, so that is what the
  // observed price is held against.
  yield* changed("PRICE_CHANGED", line.observedUnitPriceCents, variant?.priceCents ?? product.salePriceCents);
  const availableQuantity = (variant ?? product).stockQuantity;
  // A service has no stock to run out of. For other goods a line of 3 with 2 left is blocked and
  // tells that 2 are available, while a line of 2 passes.
  if (product.kind !== "SERVICE" && availableQuantity < line.quantity) {
    yield { ...blocking("STOCK_INSUFFICIENT"), availableQuantity };
  }
}

/** An unpaid ticket moves to the open cash day. The active one can also wait on the till until a day is opened. */
function* registerConflicts(record: CartRecoveryRecord): Conflicts {
  if (record.state === "DRAFT") return;
  const register = currentRegisterContext(record.storeId);
  // A suspended ticket is content with any open cash day, since taking it up again binds it to
  // that one. A ticket in a later state must still match the register context that it was saved
  // with.
  const fits = record.state === "SUSPENDED" ? register.cashSessionId !== null : isBoundTo(record, register);
  if (!fits) yield blocking("CASH_SESSION_CLOSED");
}

function* paymentConflicts({ storeId, draft }: CartRecoveryRecord): Conflicts {
  const enabled = getEnabledPaymentMethodsForStore(storeId);
  // The selected method counts even before a payment is entered with it. The same method can come
  // up several times here, and withoutRepeats reduces its conflicts to one.
  for (const method of [draft.selectedPaymentMethod, ...draft.payments.map((payment) => payment.method)]) {
    if (!method) continue;
    // Support is looked at first, so a method that isn't supported is reported as unavailable even
    // where the settings enable it.
    if (!supportedV1PaymentMethods.includes(method)) yield blocking("PAYMENT_METHOD_UNAVAILABLE");
    else if (!enabled.includes(method)) yield blocking("PAYMENT_METHOD_DISABLED");
  }
}

function* customerConflicts(draft: CartRecoveryDraft, customer: Customer | null): Conflicts {
  if (!draft.customerId) return;
  if (!customer) return yield blocking("CUSTOMER_DELETED");
  if (!customer.active) yield blocking("CUSTOMER_INACTIVE");
  // Using up exactly what is available is allowed: 500 on credit with 500 left passes, and 501 is
  // blocked.
  if (paidCents(draft.payments, "CUSTOMER_CREDIT") > availableCreditOf(customer)) {
    yield blocking("CUSTOMER_CREDIT_INSUFFICIENT");
  }
  if (paidCents(draft.payments, "LOYALTY_POINTS") > availableLoyaltyCentsOf(customer)) {
    yield blocking("CUSTOMER_LOYALTY_INSUFFICIENT");
  }
}

function* quoteConflicts(token: string, draft: CartRecoveryDraft): Conflicts {
  const quote = quoteAtTodaysPrices(token, draft);
  // A failed quote blocks only a ticket with a promotion code, as the code could not be confirmed.
  // Without a code, a failed quote adds no conflict at all.
  if (draft.promotionCode && (!quote || quote.invalidCodeReason)) yield blocking("PROMOTION_INVALID");
  if (!quote) return;
  yield* changed("TAX_CHANGED", draft.observedTaxTotalCents, quote.taxTotalCents);
  // This warning is about the total and names no product, so it stands beside the PRICE_CHANGED of
  // single lines and is not taken for a repeat of them.
  yield* changed("PRICE_CHANGED", draft.observedTotalCents, quote.totalCents);
}

/** Null when the quote fails. The ticket is offered all the same, since the sale checks everything again. */
function quoteAtTodaysPrices(token: string, { customerId, globalDiscount, promotionCode, items }: CartRecoveryDraft) {
  try {
    // The observed unit price is taken out of each line, so the quote isn't given the old prices.
    return priceCart(token, {
      customerId,
      globalDiscountCents: globalDiscount.amountCents,
      promotionCode,
      items: items.map(({ observedUnitPriceCents: _, ...line }) => line),
    });
  } catch {
    return null;
  }
}

/** A conflict stands once for the ticket, and once for each product and variant. */
function withoutRepeats(conflicts: readonly CartRecoveryConflict[]): CartRecoveryConflict[] {
  const isSame = (one: CartRecoveryConflict, other: CartRecoveryConflict) =>
    one.code === other.code && one.productId === other.productId && one.variantId === other.variantId;
  // The first of equal conflicts stays, and the order is kept. For A, B, A the first matches are
  // at 0, 1 and 0, so the third one goes.
  return conflicts.filter((conflict, index) => conflicts.findIndex((first) => isSame(first, conflict)) === index);
}

function statusOf(
  { state }: CartRecoveryRecord,
  conflicts: readonly CartRecoveryConflict[],
): CartRecoveryCandidate["status"] {
  // This test has to come first: a sale that is done stays COMPLETED even if its product has been
  // deleted or its cash day closed since.
  if (state === "COMPLETED") return "COMPLETED";
  if (conflicts.some(({ severity }) => severity === "BLOCKING")) return "BLOCKED";
  return state === "SUBMITTING" ? "RETRYABLE" : "READY";
}

function completedSale(record: CartRecoveryRecord): CartRecoveryCandidate["sale"] {
  const { saleId: id, saleReference: reference, saleTotalCents: totalCents, saleCreatedAt: createdAt } = record;
  // The total is compared with null, as a sale of 0 is a sale too. If one of the four values is
  // missing, there is no sale to show.
  return id && reference && totalCents !== null && createdAt ? { id, reference, totalCents, createdAt } : null;
}
