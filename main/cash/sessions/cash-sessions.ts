// The cash days of a store as the screens read them.
import type { Row } from "../../../schema/tables.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { assertFound } from "../../runtime/errors.ts";
import { type CashSummary, calculateCashSummary, expectedCashFromSummary } from "./cash-summary.ts";
import { activeRegister, currentOpenCashSession } from "./open-session.ts";

/** The closing count and the differences are null for who may not see them, and the closing figures while it is open. */
export interface CashSessionView extends CashSummary {
  id: string;
  reference: string;
  registerId: string;
  registerName: string;
  status: Row<"CashSession">["status"];
  openingAmountCents: number;
  openingExpectedCashCents: number;
  openingCountedCashCents: number;
  openingDifferenceCents: number | null;
  /** Live while the session is open, final once it is closed. */
  expectedCashCents: number;
  countedCashCents: number | null;
  differenceCents: number | null;
  closingExpectedCashCents: number | null;
  closingCountedCashCents: number | null;
  closingDifferenceCents: number | null;
  openingNote: string | null;
  closingNote: string | null;
  openedByName: string;
  closedByName: string | null;
  openedAt: Date;
  closedAt: Date | null;
}

/** What the drawer should hold at the next opening, and where that amount comes from. */
export interface CashOpeningContext {
  registerId: string;
  registerName: string;
  openingExpectedCashCents: number;
  source: "PREVIOUS_CLOSING" | "NO_PREVIOUS_SESSION";
  previousCashSessionId: string | null;
  previousCashSessionReference: string | null;
  previousClosedAt: Date | null;
  previousClosedByName: string | null;
}

const cashSessionInclude = { register: true, openedBy: true, closedBy: true } as const;
type CashSession = ReturnType<typeof loadCashSession>;

export function currentCashSession(token: string): CashSessionView | null {
  const session = requireAuth(token, "pos.access");
  const open = currentOpenCashSession(session.storeId);
  return open && mapCashSession(loadCashSession(open.id), visibilityFor(session));
}

export function cashOpeningContext(token: string): CashOpeningContext {
  return readOpeningContext(requireAuth(token, "pos.access").storeId);
}

/** Of every register, the newest first. */
export function readCashSessions(
  storeId: string,
  take: number,
  visibility: { revealCashCount: boolean },
): CashSessionView[] {
  return getDatabaseClient()
    .many("CashSession", { storeId }, { with: cashSessionInclude, orderBy: { openedAt: "desc", id: "desc" }, take })
    .map((row) => mapCashSession(row, visibility));
}

export const visibilityFor = (session: SessionContext) => ({
  revealCashCount: can(session, "cash_session.view_difference"),
});

/** A day starts with what was counted at the last closing, not with what was expected then. */
export function readOpeningContext(storeId: string): CashOpeningContext {
  const register = activeRegister(storeId);
  const previous = findLastClosed(storeId, register.id);
  return {
    registerId: register.id,
    registerName: register.name,
    openingExpectedCashCents: (previous && closingCount(previous)) ?? 0,
    source: previous ? "PREVIOUS_CLOSING" : "NO_PREVIOUS_SESSION",
    previousCashSessionId: previous?.id ?? null,
    previousCashSessionReference: previous?.reference ?? null,
    previousClosedAt: previous?.closedAt ?? null,
    previousClosedByName: previous?.closedBy?.fullName ?? null,
  };
}

/** Days of other tills may arrive late, so their dates order them. A wrong clock misleads these dates. */
function findLastClosed(storeId: string, registerId: string) {
  const db = getDatabaseClient();
  const [stored] = db.query<{ id: string }>(sql`
    SELECT id FROM CashSession
    WHERE storeId = ${storeId} AND registerId = ${registerId} AND status = 'CLOSED' AND closedAt IS NOT NULL
    ORDER BY rowid DESC LIMIT 1`);
  const lastStored = stored && db.one("CashSession", stored, { with: { closedBy: true } });
  // A day that was opened here came after all that this till knew.
  if (lastStored?.syncStatus !== "SYNCED") return lastStored;
  const latest = db.one(
    "CashSession",
    { storeId, registerId, status: "CLOSED", closedAt: is({ not: null }) },
    { with: { closedBy: true }, orderBy: { closedAt: "desc", openedAt: "desc", id: "desc" } },
  );
  // It was closed while the clock was ahead. Until then, only the order in which the days were stored is right.
  return latest?.closedAt && latest.closedAt > now() ? lastStored : latest;
}

export const loadCashSession = (id: string) =>
  assertFound(
    getDatabaseClient().one("CashSession", { id }, { with: cashSessionInclude }),
    "Session de caisse introuvable.",
  );

// Sessions closed by older versions hold their closing figures only in the columns without "closing" in their name.
const closingCount = (row: Row<"CashSession">) => row.closingCountedCashCents ?? row.countedCashCents;
const closingDifference = (row: Row<"CashSession">) => row.closingDifferenceCents ?? row.differenceCents;
const closingExpected = (row: Row<"CashSession">) => row.closingExpectedCashCents ?? row.expectedCashCents;

export function mapCashSession(row: CashSession, { revealCashCount = true } = {}): CashSessionView {
  const summary = calculateCashSummary(row.id);
  const closingExpectedCashCents = row.status === "CLOSED" ? closingExpected(row) : null;
  const revealed = (cents: number | null) => (revealCashCount ? cents : null);
  return {
    id: row.id,
    reference: row.reference,
    registerId: row.registerId,
    registerName: row.register.name,
    status: row.status,
    openingAmountCents: row.openingCountedCashCents,
    openingExpectedCashCents: row.openingExpectedCashCents,
    openingCountedCashCents: row.openingCountedCashCents,
    openingDifferenceCents: revealed(row.openingDifferenceCents),
    expectedCashCents: closingExpectedCashCents ?? expectedCashFromSummary(row, summary),
    countedCashCents: revealed(closingCount(row)),
    differenceCents: revealed(closingDifference(row)),
    closingExpectedCashCents,
    closingCountedCashCents: revealed(closingCount(row)),
    closingDifferenceCents: revealed(closingDifference(row)),
    ...summary,
    openingNote: row.openingNote,
    closingNote: row.closingNote,
    openedByName: row.openedBy.fullName,
    closedByName: row.closedBy?.fullName ?? null,
    openedAt: row.openedAt,
    closedAt: row.closedAt,
  };
}
