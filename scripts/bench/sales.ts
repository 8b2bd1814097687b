// What the till and the history wait for after a million sales. "sales-new-shop" measures the same after a thousand.
import { randomUUID } from "node:crypto";
import path from "node:path";
import { listAuditLogDtos } from "../../main/access/audit/audit-requests.ts";
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { listReturns } from "../../main/cash/returns/return-list.ts";
import { searchSaleForReturn } from "../../main/cash/returns/sale-lookup.ts";
import { currentCashSession } from "../../main/cash/sessions/cash-sessions.ts";
import { getDatabaseClient, transaction } from "../../main/database/client.ts";
import { is, sql } from "../../main/database/layer/index.ts";
import { priceCart } from "../../main/pricing/quotes/quote.ts";
import { now } from "../../main/runtime/clock.ts";
import { durableWrite } from "../../main/runtime/files.ts";
import { getRuntimeRoot } from "../../main/runtime/profile.ts";
import { getCustomerHistory } from "../../main/sales/customers/customer-history.ts";
import { listCustomers, searchCustomers } from "../../main/sales/customers/customers.ts";
import { listSales, type SaleListFilter } from "../../main/sales/history/sale-list.ts";
import { saveCartRecoveryDraft } from "../../main/sales/recovery/drafts.ts";
import { submitRecoveredSale } from "../../main/sales/recovery/submission.ts";
import { acknowledgeCompletedCartRecovery } from "../../main/sales/recovery/ticket-end.ts";
import { addDays, dayOf, endOfDayIso, startOfDayIso } from "../../shared/days.ts";
import { type CartRecoveryDraft, saleInputFromDraft } from "../../shared/sales/cart-recovery-draft.ts";
import { Random } from "../fill/filling.ts";
import { measureStall, median, medianMs, medianStall, type Report } from "../measure.ts";

/**
 * The report bench exports this same object, and the new shop spreads it and replaces only sales
 * and days. A change to the products or customers therefore reaches all three. Here the sales come
 * to 1,000 a day on average, in the new shop to 500.
 */
export const size = {
  products: 100_000,
  suppliers: 300,
  purchases: 700,
  customers: 20_000,
  sales: 1_000_000,
  days: 1000,
};

/**
 * The order matters because several steps write to the database they measure. History and
 * customers are read first, from the shop as it was filled; then the audit log is multiplied, and
 * the submissions add sales and take stock.
 */
export async function measure(report: Report): Promise<void> {
  const { token } = authenticateUserSession(
    getDatabaseClient().get("User", { isRootSuperAdmin: true }).id,
    "PIN_LOGIN_SUCCESS",
  );
  await measureHistory(report, token);
  measureCustomers(report, token);
  await measureAuditLog(report, token);
  await measureReturnLookup(report, token);
  await measureSubmission(report, token);
  // Last, since its promotions would change the other tickets.
  measureQuote(report, token);
}

/**
 * Two figures, since work that yields between its steps can last long and still hold up the till
 * only briefly: the first is the whole duration, the second the pause.
 */
async function reportStall(report: Report, what: string, work: () => unknown, rounds: number): Promise<void> {
  const { totalMs, stallMs } = await medianStall(work, rounds);
  report(what, `${totalMs.toFixed(1)} ms, the till waits ${stallMs.toFixed(1)} ms`);
}

/**
 * The filters come from rows that exist in the shop, so that the searches have something to find.
 * The number of rounds is set for each row, from 50 for a single day down to 3 for some searches
 * of the whole history.
 */
async function measureHistory(report: Report, token: string): Promise<void> {
  const db = getDatabaseClient();
  const row = (what: string, filter: SaleListFilter, rounds: number) =>
    reportStall(report, what, () => listSales(token, filter), rounds);
  const yesterday = addDays(dayOf(now()), -1);
  // The newest sale by id gives both the cash session of the second row and the reference searched
  // for further down. Its session may be null, which the filter does not take, hence the change to
  // undefined below.
  const { reference, cashSessionId } = db.get("Sale", {}, { orderBy: { id: "desc" } });

  await row("History of one day, first page", { from: startOfDayIso(yesterday), to: endOfDayIso(yesterday) }, 50);
  await row("History of one cash day, first page", { cashSessionId: cashSessionId ?? undefined }, 50);
  await row("Whole history, first page with its count", {}, 20);
  await row("Whole history, paid by mobile money", { paymentMethod: "MOBILE_MONEY" }, 3);
  await row("Whole history, search for a reference", { query: reference }, 5);
  await row("Whole history, search for a customer", { query: db.get("Customer", {}).name }, 5);
  await row("Whole history, search for a cashier", { query: db.get("User", { isRootSuperAdmin: true }).fullName }, 3);
  await reportStall(report, "List of returns", () => listReturns(token, {}), 20);
  await reportStall(report, "Returns of one sale", () => listReturns(token, { query: reference }), 3);
}

/**
 * The work given to this row must be synchronous. medianMs hands back its number without a
 * promise, so a call that returned one would be timed only up to its first await.
 */
function measureCustomers(report: Report, token: string): void {
  const row = (what: string, work: () => unknown) => report(what, `${medianMs(work).toFixed(2)} ms`);
  const { id: customerId, name, phone } = getDatabaseClient().get("Customer", { active: true });
  // The first four characters stand for a name half typed; a shorter name is searched whole.
  row("Customer search by name", () => searchCustomers(token, { query: name.slice(0, 4) }));
  row("Customer search by phone, one in 20,000", () => searchCustomers(token, { query: phone }));
  row("Customer list with its metrics", () => listCustomers(token, {}));
  row("Customer list, search by name", () => listCustomers(token, { query: name.slice(0, 4) }));
  row("History of a customer", () => getCustomerHistory(token, { customerId }));
  row("Expected cash of the open day", () => currentCashSession(token));
}

/** Few sales of the shop have entries, so these are repeated. */
async function measureAuditLog(report: Report, token: string): Promise<void> {
  const db = getDatabaseClient();
  const columns = sql`storeId, action, entityType, entityId, userId, before, after, metadata, createdAt`;
  // The copies alone reach 300,000: with 1,200 entries there are 250 rounds, which add 300,000
  // rows to those 1,200. The table must hold at least one entry, since a count of zero would give
  // an infinite number of rounds.
  const rounds = Math.ceil(300_000 / db.count("AuditLog"));
  // Each copy's id is the old one with the round's number behind it, as in "abc-1" and "abc-2",
  // which keeps the key unique. The same column fragment stands in the INSERT and in the SELECT,
  // so the two lists cannot drift apart.
  db.run(sql`WITH RECURSIVE round(number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM round WHERE number < ${rounds})
    INSERT INTO AuditLog (id, ${columns}) SELECT id || '-' || number, ${columns} FROM round CROSS JOIN AuditLog`);
  await reportStall(report, "Audit log of 300,000, search", () => listAuditLogDtos(token, { search: "refund" }), 5);
}

async function measureReturnLookup(report: Report, token: string): Promise<void> {
  // The oldest sale, at the other end of the history from the one that measureHistory searches
  // for.
  const { reference } = getDatabaseClient().get("Sale", {}, { orderBy: { id: "asc" } });
  // Three shapes of one reference: whole, wrapped in other text as a scan may deliver it, and cut
  // to its last 15 characters. They must all come from the same sale for the times to be
  // comparable.
  const queries = {
    "by its reference": reference,
    "by a scanned line": `Facture:${reference}|Merci`,
    "by date and number alone": reference.slice(-15),
  };
  for (const [how, query] of Object.entries(queries)) {
    await reportStall(report, `Finding a sale for a return ${how}`, () => searchSaleForReturn(token, { query }), 15);
  }
}

/** Each promotion lists 30 products, one of them on the ticket. */
function measureQuote(report: Report, token: string): void {
  const db = getDatabaseClient();
  // A fixed seed, so that each run draws the same promotions from the same shop.
  const random = new Random(7);
  const products = db.many("Product", { active: true, hasVariants: false }, { take: 6000 });
  // The first 50 of the 6,000 form the ticket. With 200 promotions aimed at them, a line has four
  // on average.
  const onTicket = products.slice(0, 50);
  // One commit for the 200 promotions and their 6,000 targets, instead of one for each insert.
  transaction(() => {
    for (let number = 1; number <= 200; number++) {
      const { id: productId, storeId } = random.of(onTicket);
      const { id: promotionId } = db.insert("Promotion", {
        storeId,
        name: `Promotion ${number}`,
        type: "PERCENTAGE",
        status: "ACTIVE",
        scope: "PRODUCT",
        discountValue: random.between(100, 3000),
      });
      db.insert("PromotionTarget", { promotionId, productId });
      // Counting from 1 adds 29 targets to the one above. They are drawn from all 6,000 products,
      // those of the ticket included, so a promotion may also reach a second line.
      for (let more = 1; more < 30; more++)
        db.insert("PromotionTarget", { promotionId, productId: random.of(products).id });
    }
  });
  const items = onTicket.map(({ id }) => ({ productId: id, quantity: 2 }));
  report("Quote of 50 lines under 200 promotions", `${medianMs(() => priceCart(token, { items }), 200).toFixed(2)} ms`);
}

/**
 * Up to 500 products make 100 tickets of five, and no product is sold twice, so the stock of 20
 * asked for is never used up. A remainder of fewer than five is left out. Each submission is
 * followed by its bare flushes, so that both medians are taken while the disk is in a similar
 * state.
 */
async function measureSubmission(report: Report, token: string): Promise<void> {
  const stocked = { active: true, hasVariants: false, stockQuantity: is({ gte: 20 }) };
  const products = getDatabaseClient().many("Product", stocked, { take: 500 });
  const [submitMs, flushesMs]: [number[], number[]] = [[], []];
  for (let first = 0; first + 5 <= products.length; first += 5) {
    const items = products.slice(first, first + 5).map(({ id, salePriceCents }) => ({
      productId: id,
      quantity: 1,
      discountCents: 0,
      observedUnitPriceCents: salePriceCents,
    }));
    // The till's own quote sets the payment, so the cash matches the total to the cent and no
    // change is due.
    const payments = [{ method: "CASH" as const, amountCents: priceCart(token, { items }).totalCents }];
    submitMs.push(
      await timeSubmission(token, { items, payments, globalDiscount: { mode: "AMOUNT", value: "0", amountCents: 0 } }),
    );
    flushesMs.push(medianMs(flushAlone, 1));
  }
  const [ours, flushes] = [median(submitMs), median(flushesMs)];
  report(
    "Submitting a ticket of 5 lines",
    `${ours.toFixed(1)} ms, its flushes alone ${flushes.toFixed(1)} ms: ${(ours / flushes).toFixed(2)} times`,
  );
}

/**
 * Only the submission is timed. The draft has to be saved before it, since the submission needs
 * its id, and the acknowledgement afterwards ends the recovery before the next ticket begins. The
 * revisions are fixed numbers, 1 for the submission and 3 for the acknowledgement: if the steps
 * come to save the draft more or less often, these must follow.
 */
async function timeSubmission(token: string, draft: CartRecoveryDraft): Promise<number> {
  const { draftId = "" } = (await saveCartRecoveryDraft(token, { draft })) ?? {};
  const sale = saleInputFromDraft(draft, randomUUID());
  const { totalMs } = await measureStall(() => submitRecoveredSale(token, { draftId, expectedRevision: 1, sale }));
  await acknowledgeCompletedCartRecovery(token, { draftId, expectedRevision: 3 });
  return totalMs;
}

/** The least that a safe submission costs: the intent on disk, a commit of one row, the outcome on disk. */
function flushAlone(): void {
  // The same file is overwritten by both writes and by each round. A UUID has 36 characters, so 50
  // of them make a content of 1,800.
  const file = path.join(getRuntimeRoot(), "flushed.json");
  durableWrite(file, randomUUID().repeat(50));
  // A new name each time, so that the commit has a changed row to write.
  getDatabaseClient().update("Register", {}, { name: randomUUID() });
  durableWrite(file, randomUUID().repeat(50));
}
