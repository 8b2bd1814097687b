// What the till and the history wait for after a million sales. "sales-new-shop" measures the same after a thousand.
import { randomUUID } from "node:crypto";
import path from "node:path";
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { priceCart } from "../../main/pricing/quotes/quote.ts";
import { now } from "../../main/runtime/clock.ts";
import { durableWrite } from "../../main/runtime/files.ts";
import { getRuntimeRoot } from "../../main/runtime/profile.ts";
import { listSales, type SaleListFilter } from "../../main/sales/history/sale-list.ts";
import { saveCartRecoveryDraft } from "../../main/sales/recovery/drafts.ts";
import { submitRecoveredSale } from "../../main/sales/recovery/submission.ts";
import { acknowledgeCompletedCartRecovery } from "../../main/sales/recovery/ticket-end.ts";
import { addDays, dayOf, endOfDayIso, startOfDayIso } from "../../shared/days.ts";
import { type CartRecoveryDraft, saleInputFromDraft } from "../../shared/sales/cart-recovery-draft.ts";
import { measureStall, median, medianMs, type Report } from "../measure.ts";

export const size = { products: 100_000, customers: 20_000, sales: 1_000_000, days: 1000 };

export async function measure(report: Report): Promise<void> {
  const { token } = authenticateUserSession(
    getDatabaseClient().get("User", { isRootSuperAdmin: true }).id,
    "PIN_LOGIN_SUCCESS",
  );
  await measureHistory(report, token);
  await measureSubmission(report, token);
}

async function measureHistory(report: Report, token: string): Promise<void> {
  const db = getDatabaseClient();
  const row = async (what: string, filter: SaleListFilter, rounds: number) => {
    const runs = [];
    for (let round = 0; round < rounds; round++) runs.push(await measureStall(() => listSales(token, filter)));
    const [totalMs, stallMs] = [median(runs.map((run) => run.totalMs)), median(runs.map((run) => run.stallMs))];
    report(what, `${totalMs.toFixed(1)} ms, the till waits ${stallMs.toFixed(1)} ms`);
  };
  const yesterday = addDays(dayOf(now()), -1);
  const { reference, cashSessionId } = db.get("Sale", {}, { orderBy: { id: "desc" } });

  await row("History of one day, first page", { from: startOfDayIso(yesterday), to: endOfDayIso(yesterday) }, 50);
  await row("History of one cash day, first page", { cashSessionId: cashSessionId ?? undefined }, 50);
  await row("Whole history, first page with its count", {}, 20);
  await row("Whole history, paid by mobile money", { paymentMethod: "MOBILE_MONEY" }, 3);
  await row("Whole history, search for a reference", { query: reference }, 3);
}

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

async function timeSubmission(token: string, draft: CartRecoveryDraft): Promise<number> {
  const { draftId = "" } = (await saveCartRecoveryDraft(token, { draft })) ?? {};
  const sale = saleInputFromDraft(draft, randomUUID());
  const { totalMs } = await measureStall(() => submitRecoveredSale(token, { draftId, expectedRevision: 1, sale }));
  await acknowledgeCompletedCartRecovery(token, { draftId, expectedRevision: 3 });
  return totalMs;
}

/** The least that a safe submission costs: the intent on disk, a commit of one row, the outcome on disk. */
function flushAlone(): void {
  const file = path.join(getRuntimeRoot(), "flushed.json");
  durableWrite(file, randomUUID().repeat(50));
  getDatabaseClient().update("Register", {}, { name: randomUUID() });
  durableWrite(file, randomUUID().repeat(50));
}
