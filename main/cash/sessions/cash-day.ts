// A cash day opens and closes with a count of the drawer. A count that differs from the expected cash needs a note.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { cashSessionReference } from "../../catalog/references.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { clearedText, idSchema, moneySchema } from "../../runtime/schemas.ts";
import { assertNoAmbiguousRecoveryForCashSession } from "../../sales/recovery/reconciliation.ts";
import { askForNews } from "../../sync/news.ts";
import { type CashSessionView, loadCashSession, mapCashSession, readOpeningContext } from "./cash-sessions.ts";
import { calculateCashSummary, expectedCashFromSummary } from "./cash-summary.ts";
import { findOpenCashSession } from "./open-session.ts";

/**
 * Both count fields are optional so that a missing count passes the schema and ends in
 * OPENING_CASH_REQUIRED, not in a validation error.
 */
const openSchema = z.object({
  openingCountedCashCents: moneySchema.optional(),
  /** The count under its older name, as the till sends it. */
  openingAmountCents: moneySchema.optional(),
  /** Ignored: the expected amount is always computed. */
  openingExpectedCashCents: moneySchema.optional(),
  openingNote: clearedText(500),
});
export type CashOpeningInput = z.input<typeof openSchema>;

const closeSchema = z.object({
  cashSessionId: idSchema,
  closingCountedCashCents: moneySchema.optional(),
  /** The count under its older name. */
  countedCashCents: moneySchema.optional(),
  closingNote: clearedText(500),
});
export type CashClosingInput = z.input<typeof closeSchema>;

/**
 * Checks the permission and the input first, then waits for news, and writes last. The reply is
 * built from the stored row.
 */
export async function openCashSession(token: string, opening: CashOpeningInput): Promise<CashSessionView> {
  const session = requireAuth(token, "cash_session.open");
  const input = openSchema.parse(opening);
  // Only a missing value falls through to the older field; with || a count of 0 would be lost.
  const countedCents = input.openingCountedCashCents ?? input.openingAmountCents;
  if (countedCents === undefined) {
    throw new AppError("OPENING_CASH_REQUIRED", "Les espèces comptées à l’ouverture sont obligatoires.");
  }
  // Another till may have opened the day while the drawer was counted here.
  await askForNews();
  // The callback has no await, so nothing else in this process can open a day between the check
  // for an open one and the insert. The session and its audit rows belong to one transaction.
  const id = transaction(() => recordOpening(session, countedCents, input.openingNote));
  // Without a visibility argument the mapping reveals everything, so whoever counted sees the
  // difference of that count even without the permission to view differences later.
  return mapCashSession(loadCashSession(id));
}

export async function closeCashSession(token: string, closing: CashClosingInput): Promise<CashSessionView> {
  const session = requireAuth(token, "cash_session.close");
  // What remains in input is just the two count fields.
  const { cashSessionId, closingNote, ...input } = closeSchema.parse(closing);
  const countedCents = input.closingCountedCashCents ?? input.countedCashCents;
  if (countedCents === undefined) {
    throw new AppError("CLOSING_CASH_REQUIRED", "Les espèces comptées sont obligatoires pour clôturer la journée.");
  }
  // Awaited before the transaction, whose callback is synchronous. If it rejects, nothing has been
  // written.
  await assertNoAmbiguousRecoveryForCashSession(session.storeId, cashSessionId);
  // The day is looked up inside the transaction, so one that was closed during the wait above is
  // refused as not found.
  transaction(() => recordClosing(session, cashSessionId, countedCents, closingNote));
  return mapCashSession(loadCashSession(cashSessionId));
}

/** Returns the id of the new session. */
function recordOpening({ storeId, userId }: SessionContext, countedCents: number, openingNote: string | null): string {
  // Throws when the store has no active register, before anything else is checked.
  const context = readOpeningContext(storeId);
  const { registerId, previousCashSessionId, previousCashSessionReference } = context;
  // Comes before the note check: a second opening is refused as such, whatever its count.
  if (findOpenCashSession(storeId, registerId)) {
    throw new AppError("CASH_SESSION_OPEN", "Une journée de caisse est déjà ouverte.");
  }
  // Without an earlier closing there is nothing that the count could differ from.
  const openingExpectedCashCents = previousCashSessionId === null ? countedCents : context.openingExpectedCashCents;
  // Positive when the drawer holds more than expected: 600 counted against 500 gives 100, while 0
  // against 500 gives -500.
  const differenceCents = countedCents - openingExpectedCashCents;
  if (differenceCents !== 0 && !openingNote) {
    throw new AppError("OPENING_NOTE_REQUIRED", "La note d’ouverture est obligatoire en cas d’écart d’ouverture.");
  }
  const opening = {
    reference: unusedReference(),
    registerId,
    openingExpectedCashCents,
    openingCountedCashCents: countedCents,
    openingDifferenceCents: differenceCents,
    openingNote,
  };
  // openingAmountCents repeats the count under its older name. expectedCashCents starts at the
  // count and is overwritten at closing; until then the view computes the live amount.
  const { id } = getDatabaseClient().insert("CashSession", {
    ...opening,
    storeId,
    openedById: userId,
    openingAmountCents: countedCents,
    expectedCashCents: countedCents,
  });

  const entry = { storeId, userId, entityType: "CashSession", entityId: id };
  const after = { ...opening, previousCashSessionId, previousCashSessionReference };
  writeAuditLog({ ...entry, action: "cash.opened", after });
  // A difference gets an audit row of its own next to the opening, with the same figures and a
  // direction.
  if (differenceCents !== 0) {
    const metadata = { ...after, direction: directionOf(differenceCents) };
    writeAuditLog({ ...entry, action: "cash.opening_difference_detected", metadata });
  }
  return id;
}

function recordClosing(
  { storeId, userId }: SessionContext,
  id: string,
  countedCents: number,
  closingNote: string | null,
): void {
  const db = getDatabaseClient();
  // Matching on store and status as well as id makes a closed day, or one of another store, end in
  // the same NOT_FOUND.
  const open = assertFound(
    db.one("CashSession", { id, storeId, status: "OPEN" }),
    "Aucune session de caisse ouverte à fermer.",
  );
  // Added up now, inside the transaction, so the stored figures match the payments and operations
  // at the moment of closing.
  const summary = calculateCashSummary(id);
  const expectedCents = expectedCashFromSummary(open, summary);
  const differenceCents = countedCents - expectedCents;
  if (differenceCents !== 0 && !closingNote) {
    throw new AppError("CLOSING_NOTE_REQUIRED", "La note de clôture est obligatoire en cas d’écart de clôture.");
  }
  // From here on these figures are final. A sale cancelled later changes the recomputed totals but
  // not the stored expected cash or difference.
  const figures = {
    expectedCashCents: expectedCents,
    closingExpectedCashCents: expectedCents,
    closingCountedCashCents: countedCents,
    closingDifferenceCents: differenceCents,
  };
  const closed = { status: "CLOSED", closingNote, closedById: userId, closedAt: now() } as const;
  // The older columns get the same values as the "closing" ones, so a reader of either set sees
  // the same closing.
  db.updateOne("CashSession", { id }, { ...closed, ...figures, countedCashCents: countedCents, differenceCents });

  const entry = { storeId, userId, entityType: "CashSession", entityId: id };
  // The summary is not stored on the session, so this audit row is what keeps the totals as they
  // stood at closing.
  const after = { status: "CLOSED", ...figures, ...summary, closingNote };
  writeAuditLog({ ...entry, action: "cash.closed", before: { status: "OPEN" }, after });
  if (differenceCents !== 0) {
    // Takes sales and refunds out of the difference row's metadata; the cash.closed row above
    // still has them.
    const { cashSalesCents: _sales, cashRefundsCents: _refunds, ...operations } = summary;
    const direction = directionOf(differenceCents);
    const metadata = { reference: open.reference, ...figures, ...operations, closingNote, direction };
    writeAuditLog({ ...entry, action: "cash.closing_difference_detected", metadata });
  }
}

/**
 * Call it with a nonzero difference: 0 would come out as SHORT.
 */
const directionOf = (differenceCents: number) => (differenceCents > 0 ? "OVER" : "SHORT");

/** Two openings in one second can draw the same random digits. */
function unusedReference(): string {
  const reference = cashSessionReference();
  // Draws again until no session has the reference. This runs in the opening's transaction, just
  // before the insert that uses it.
  return getDatabaseClient().one("CashSession", { reference }) ? unusedReference() : reference;
}
