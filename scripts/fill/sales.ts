/*
 * Fills the shop with cash sessions and sales, day by day up to today. cashDays divides the
 * requested sales over the days and marks how many of each day are older ones. writeOlderSales
 * writes those first and opens their sessions; the loop then passes through all days again, sells
 * the rest and closes each session but today's. Mobile money has to be accepted before Tickets is
 * built, because its constructor reads that setting. One Shelves object carries the stock through
 * both phases.
 */
import { calculateCashSummary, expectedCashFromSummary } from "../../main/cash/sessions/cash-summary.ts";
import { cashSessionReference, saleReferenceScope, saleReferenceV2 } from "../../main/catalog/references.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { now } from "../../main/runtime/clock.ts";
import type { Row } from "../../schema/tables.ts";
import { addDays, dayOf, startOfDay } from "../../shared/days.ts";
import { clamp } from "../../shared/pricing/amounts.ts";
import { stringifyMobileMoneyConfig } from "../../shared/settings/mobile-money-config.ts";
import { fillAfterSales } from "./after-sales.ts";
import { suspendIndexes } from "./bulk.ts";
import { type Filling, spread } from "./filling.ts";
import { Shelves } from "./shelves.ts";
import { Tickets } from "./tickets.ts";

const floatCents = 2_000_000;
const hour = 3_600_000;
/** So many of the latest sales go through the sale transaction. The older ones are written directly, which is quicker. */
const realSales = 1000;

/** Day after day of sales, each day with its cash session. Today's is still open. */
export function fillSales(filling: Filling): void {
  if (filling.size.sales === 0) return;
  acceptMobileMoney(filling);
  const shelves = new Shelves(filling);
  const tickets = new Tickets(filling, shelves);
  const days = cashDays(filling);
  const sessions = filling.size.sales > realSales ? writeOlderSales(filling, days, tickets) : [];
  // The older sales changed the stock only in memory. The sale transaction works on the stock in
  // the database, so the counts must be there before the first sell.
  shelves.writeCounts();
  for (const [index, { opensAt, closesAt, count, olderCount, at, isToday }] of days.entries()) {
    const session = sessions[index] ?? openSession(filling, opensAt);
    for (let sequence = olderCount + 1; sequence <= count; sequence++) tickets.sell(at(sequence));
    // The half step lies past the last sequence and still below the count + 1 steps given to
    // spread. It runs before closeSession, whose cash summary is read from the database.
    if (count > olderCount) fillAfterSales(filling, session.id, at(count + 0.5));
    if (!isToday) closeSession(session, closesAt);
  }
}

/** Returns the cash sessions that it opened, one for each of the first days. */
function writeOlderSales(filling: Filling, days: ReturnType<typeof cashDays>, tickets: Tickets): Row<"CashSession">[] {
  const codes = { storeCode: filling.store.code, registerCode: filling.register.code };
  const restoreIndexes = suspendIndexes([
    "Sale",
    "SaleItem",
    "SaleItemTaxLine",
    "SaleTaxLine",
    "Payment",
    "StockMovement",
  ]);
  // Ends at the last day that has older sales but keeps days without them in between, so that
  // sessions[index] in fillSales still belongs to days[index].
  const olderDays = days.slice(0, days.findLastIndex((day) => day.olderCount > 0) + 1);
  const sessions = olderDays.map(({ opensAt, olderCount, at }) => {
    const session = openSession(filling, opensAt);
    for (let sequence = 1; sequence <= olderCount; sequence++) {
      tickets.write(saleReferenceV2({ ...codes, sequence }, opensAt), session.id, at(sequence));
    }
    // The scope comes from opensAt, as the references do, so the counter row belongs to the same
    // numbering. It stands at olderCount, and the day's remaining sales start at olderCount + 1.
    const scope = saleReferenceScope(codes, opensAt);
    getDatabaseClient().insert("SaleReferenceSequence", { ...scope, lastSequence: olderCount });
    return session;
  });
  restoreIndexes();
  return sessions;
}

function cashDays({ size: { days, sales } }: Filling) {
  // Rounding the running total instead of each day's share makes the counts add up to exactly the
  // requested sales. With 2500 sales in 3 days the totals are 0, 833, 1666 and 2500, so the days
  // get 833, 833 and 834.
  const soldBefore = (index: number) => Math.floor((index * sales) / days);
  return Array.from({ length: days }, (_, index) => {
    const isToday = index === days - 1;
    const midnight = startOfDay(addDays(dayOf(now()), index + 1 - days));
    const morning = new Date(midnight.getTime() + 8 * hour);
    const closesAt = isToday ? now() : new Date(midnight.getTime() + 19 * hour);
    // Before eight in the morning today's session opens at midnight instead, because its end is
    // the present moment and would otherwise come before its start.
    const opensAt = morning < closesAt ? morning : midnight;
    const count = soldBefore(index + 1) - soldBefore(index);
    // With 2500 sales in 3 days, 1500 are older: the first day gets 833 of them, the second 1500 -
    // 833 = 667, and the third is clamped to 0. That leaves 166 + 834 = 1000 real sales.
    const olderCount = clamp(sales - realSales - soldBefore(index), 0, count);
    return { opensAt, closesAt, count, olderCount, at: spread(opensAt, closesAt, count + 1), isToday };
  });
}

function acceptMobileMoney({ store }: Filling): void {
  const accounts = { "mtn-momo": { merchantNumber: "412 880", merchantPhone: store.phone } };
  const mobileMoneyConfig = stringifyMobileMoneyConfig({ accounts });
  getDatabaseClient().update("CompanySettings", { storeId: store.id }, { mobileMoneyConfig });
}

function openSession({ store, register, user }: Filling, openedAt: Date): Row<"CashSession"> {
  return getDatabaseClient().insert("CashSession", {
    reference: cashSessionReference(openedAt),
    storeId: store.id,
    registerId: register.id,
    openedById: user.id,
    openingAmountCents: floatCents,
    openingExpectedCashCents: floatCents,
    openingCountedCashCents: floatCents,
    expectedCashCents: floatCents,
    openedAt,
    createdAt: openedAt,
  });
}

/** Closes the day without a cash difference and takes the day's takings out of the drawer. */
function closeSession(session: Row<"CashSession">, closedAt: Date): void {
  const { id, openedById } = session;
  const db = getDatabaseClient();
  // What exceeds the opening float is the day's takings. If 3,450,000 is expected, 1,450,000 is
  // withdrawn and the float of 2,000,000 remains, which is why expected and counted cash are both
  // written as the float below.
  const cashCents = expectedCashFromSummary(session, calculateCashSummary(id)) - floatCents;
  if (cashCents > 0) {
    db.insert("CashOperation", {
      cashSessionId: id,
      type: "WITHDRAWAL",
      amountCents: cashCents,
      reason: "Dépôt à la banque",
      createdByUserId: openedById,
      createdAt: closedAt,
    });
  }
  db.update(
    "CashSession",
    { id },
    {
      status: "CLOSED",
      closedAt,
      closedById: openedById,
      expectedCashCents: floatCents,
      countedCashCents: floatCents,
      differenceCents: 0,
      closingExpectedCashCents: floatCents,
      closingCountedCashCents: floatCents,
      closingDifferenceCents: 0,
    },
  );
}
