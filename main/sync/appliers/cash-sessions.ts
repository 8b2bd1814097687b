// A cash session follows its last version, but is never reopened. Its operations can only be cancelled, and its drawer
// events never change.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { optionalDependencyId, requiredIdIfGiven, requiredMappedId } from "../identity/dependencies.ts";
import { awaitedId, optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows } from "./received-event.ts";
import {
  creationTimes,
  date,
  disambiguatedReference,
  fieldsOf,
  localIdOf,
  synced,
  writeRecord,
} from "./row-writing.ts";

/**
 * These are copied from the received row under their own names. Ids are missing here on purpose:
 * writeSession must first turn them into local ones.
 */
const sessionFields = [
  "status",
  "openingAmountCents",
  "openingExpectedCashCents",
  "openingCountedCashCents",
  "openingDifferenceCents",
  "expectedCashCents",
  "countedCashCents",
  "differenceCents",
  "closingExpectedCashCents",
  "closingCountedCashCents",
  "closingDifferenceCents",
  "openingNote",
  "closingNote",
  "openedAt",
  "closedAt",
] as const;

/**
 * The session comes before its operations and drawer events, because both are stored with its
 * local id as their cashSessionId.
 */
export function applyCashSession(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "CASH_SESSION_AGGREGATE_V1");
  for (const row of rows) {
    const id = localIdOf("CashSession", row);
    // Only a session stored here as CLOSED is found. If an OPEN version then arrives, the stored
    // values are written back instead of the received ones. So a closing with countedCashCents
    // 15000 keeps its 15000, whatever the older version says. A version that is itself CLOSED goes
    // through writeSession and replaces the values.
    const closed = getDatabaseClient().one("CashSession", { id, status: "CLOSED" });
    // Its sender had not heard of the closing yet.
    if (closed && row.status === "OPEN") writeRecord("CashSession", row, id, { ...closed, ...synced });
    else writeSession(row, id, storeId);
    // These run for an outdated OPEN version too, since it can still bring operations or drawer
    // events that are not stored here.
    for (const operation of receivedRows(row.cashOperations)) applyCashOperation(operation, id, storeId);
    for (const opening of receivedRows(row.cashDrawerEvents)) applyDrawerEvent(opening, id, storeId);
  }
}

function writeSession(row: ReceivedRow, id: string, storeId: string): void {
  const reference = disambiguatedReference("CashSession", row.reference, id);
  const session = {
    storeId,
    registerId: requiredMappedId("Register", row.registerId, { storeId }),
    openedById: requiredMappedId("User", row.openedById, { storeId }),
    ...optionalLinks("CashSession", id, row, { storeId }),
    ...fieldsOf("CashSession", row, sessionFields),
    ...synced,
  };
  writeRecord("CashSession", row, id, session, { reference });
}

/**
 * Two Date objects are never === to each other, even for the same instant, so dates are compared
 * by their milliseconds. A missing value counts as null.
 */
const comparable = (value: unknown) => (value instanceof Date ? value.getTime() : (value ?? null));

/**
 * Looks only at the names in `values`. Other columns of the stored row, such as its status, may
 * differ without making this false.
 */
const hasValues = <Stored>(stored: Stored, values: Partial<Stored>): boolean =>
  Object.entries(values).every(([name, value]) => comparable(stored[name as keyof Stored]) === comparable(value));

/**
 * An unknown operation is inserted and a known one must agree with what is stored. After that only
 * a cancellation is still written.
 */
function applyCashOperation(row: ReceivedRow, cashSessionId: string, storeId: string): void {
  const db = getDatabaseClient();
  const { id, status } = row;
  // The part that may not change once stored. User ids are mapped before the comparison, because
  // the stored row holds local ids.
  const fixed = {
    cashSessionId,
    ...fieldsOf("CashOperation", row, ["type", "direction", "amountCents", "reason", "note"]),
    createdByUserId: requiredMappedId("User", row.createdByUserId, { storeId }),
    approvedByUserId: requiredIdIfGiven("User", row.approvedByUserId, { storeId }),
  };
  const cancellation = {
    ...fieldsOf("CashOperation", row, ["cancelledAt", "cancellationReason"]),
    cancelledByUserId: requiredIdIfGiven("User", row.cancelledByUserId, { storeId }),
  };
  // Accepts ACTIVE, or CANCELLED with its date, person and reason. A cancellation with an empty
  // reason is refused here, before the operation is looked up or written.
  if (status !== "ACTIVE" && !(status === "CANCELLED" && isComplete(cancellation))) {
    throw new AppError("SYNC_CASH_OPERATION_INVALID", `État ou annulation incomplet pour l’opération de caisse ${id}.`);
  }

  // Operations keep the id they were sent with, whereas the session's id goes through localIdOf.
  const local = db.one("CashOperation", { id });
  if (!local) {
    const times = creationTimes("CashOperation", row);
    db.insert("CashOperation", { id, status, ...fixed, ...cancellation, ...times, ...synced });
    return;
  }
  if (!hasValues(local, fixed) || !["ACTIVE", "CANCELLED"].includes(local.status)) {
    throw new AppError(
      "SYNC_CASH_OPERATION_MISMATCH",
      `L’opération de caisse ${id} contredit les données locales conservées.`,
    );
  }
  // Two workstations can cancel the same operation. All of them then keep the cancellation that the cloud has.
  if (status === "CANCELLED") {
    // Reached only for a received CANCELLED. An ACTIVE version that arrives after the cancellation
    // writes nothing, so it cannot undo it.
    db.update("CashOperation", { id }, { status, ...cancellation, updatedAt: date(row.updatedAt), ...synced });
  }
}

type Cancellation = Pick<Row<"CashOperation">, "cancelledAt" | "cancelledByUserId" | "cancellationReason">;

/**
 * The time of an invalid date is NaN and that of a missing one undefined. Number.isFinite is false
 * for both.
 */
const isComplete = ({ cancelledAt, cancelledByUserId, cancellationReason }: Cancellation): boolean =>
  Number.isFinite(cancelledAt?.getTime()) && Boolean(cancelledByUserId && cancellationReason);

function applyDrawerEvent(row: ReceivedRow, cashSessionId: string, storeId: string): void {
  const db = getDatabaseClient();
  const { id } = row;
  const triggerKey = triggerKeyOf(row);
  const local = db.one("CashDrawerEvent", { id });
  // Without a key, a known event has nothing to add, so it is left as it is and not compared.
  if (local && !triggerKey) return;
  const fixed = {
    storeId,
    cashSessionId,
    ...fieldsOf("CashDrawerEvent", row, ["reason", "note", "hardwareStatus", "hardwareMessage", "createdAt"]),
    openedByUserId: requiredMappedId("User", row.openedByUserId, { storeId }),
  };
  // A trigger key belongs to one event. If an event with another id already holds it, the received
  // one is refused.
  const holder = triggerKey ? db.one("CashDrawerEvent", { triggerKey }) : null;
  // A stored event without a key can still take the received one: null ?? "k1" equals "k1". A
  // stored "k1" against a received "k2" is a contradiction.
  const contradicts =
    local &&
    ((local.triggerKey ?? triggerKey) !== triggerKey || !hasValues(local, fixed) || !hasSameApprover(local, row));
  if (contradicts || (holder && holder.id !== id)) {
    throw new AppError(
      "SYNC_CASH_DRAWER_EVENT_MISMATCH",
      "Le déclenchement du tiroir reçu contredit un événement déjà conservé.",
    );
  }
  if (!local) {
    const links = optionalLinks("CashDrawerEvent", id, row, { storeId });
    db.insert("CashDrawerEvent", { id, ...fixed, ...links, triggerKey, ...synced });
  } else if (!local.triggerKey) db.update("CashDrawerEvent", { id }, { triggerKey });
}

/**
 * An absent key becomes null through the default. A blank string such as "  " or a value that is
 * not text throws, and a valid key is returned untrimmed.
 */
function triggerKeyOf({ triggerKey = null }: ReceivedRow): string | null {
  if (triggerKey === null || (typeof triggerKey === "string" && triggerKey.trim())) return triggerKey;
  throw new AppError("SYNC_CASH_DRAWER_EVENT_INVALID", "L’identité du déclenchement du tiroir reçu est invalide.");
}

/** The approver may have arrived since the event was stored without one. */
function hasSameApprover(local: Row<"CashDrawerEvent">, { approvedByUserId }: ReceivedRow): boolean {
  if (local.approvedByUserId === optionalDependencyId("User", approvedByUserId, { storeId: local.storeId })) {
    return true;
  }
  // The ids differ, which is still accepted if the stored event is waiting for exactly the
  // approver that was received.
  return Boolean(approvedByUserId) && awaitedId("CashDrawerEvent", "approvedByUserId", local.id) === approvedByUserId;
}
