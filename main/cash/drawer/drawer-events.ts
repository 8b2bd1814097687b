// The record of each opening of the drawer, whatever the hardware made of it. A row is written once and never changed.
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is, newestFirst } from "../../database/layer/index.ts";
import type { CashDrawerHardwareResult } from "./drawer-hardware.ts";

/**
 * mapCashDrawerEvent takes the reference and the names from these relations, so every read that
 * feeds it must load them.
 */
const cashDrawerEventInclude = { cashSession: true, openedBy: true, approvedBy: true } as const;
const listed = { with: cashDrawerEventInclude, orderBy: newestFirst } as const;

const readEvent = (id: string) => getDatabaseClient().get("CashDrawerEvent", { id }, { with: cashDrawerEventInclude });

export type CashDrawerEventView = ReturnType<typeof mapCashDrawerEvent>;

/**
 * The trigger key itself is not passed on, only whether there is one. Without an approver the name
 * is null.
 */
const mapCashDrawerEvent = (event: ReturnType<typeof readEvent>) => ({
  id: event.id,
  cashSessionId: event.cashSessionId,
  cashSessionReference: event.cashSession.reference,
  reason: event.reason,
  isAutomatic: event.triggerKey !== null,
  note: event.note,
  openedByUserId: event.openedByUserId,
  openedByName: event.openedBy.fullName,
  approvedByUserId: event.approvedByUserId,
  approvedByName: event.approvedBy?.fullName ?? null,
  hardwareStatus: event.hardwareStatus,
  hardwareMessage: event.hardwareMessage,
  createdAt: event.createdAt,
});

/**
 * Rows come in the order of newestFirst, not in that of the ids given.
 */
export const loadDrawerEvents = (ids: readonly string[]): CashDrawerEventView[] =>
  getDatabaseClient()
    .many("CashDrawerEvent", { id: is({ in: ids }) }, listed)
    .map(mapCashDrawerEvent);

export const loadSessionDrawerEvents = (cashSessionId: string): CashDrawerEventView[] =>
  getDatabaseClient().many("CashDrawerEvent", { cashSessionId }, listed).map(mapCashDrawerEvent);

/**
 * Gives null if no opening was recorded for this key.
 */
export function findTriggeredDrawerEvent(triggerKey: string): CashDrawerEventView | null {
  const event = getDatabaseClient().one("CashDrawerEvent", { triggerKey }, { with: cashDrawerEventInclude });
  return event && mapCashDrawerEvent(event);
}

/**
 * The hardware result is an argument, so the attempt is over before anything is written, and a
 * FAILED one is recorded like the others. triggerKey is split off so that it is stored in the row
 * but stays out of the audit facts.
 */
export function recordCashDrawerEvent(
  { storeId, userId }: SessionContext,
  { triggerKey, ...opening }: Pick<Row<"CashDrawerEvent">, "cashSessionId" | "reason" | "note" | "triggerKey">,
  hardware: CashDrawerHardwareResult,
): CashDrawerEventView {
  const fields = {
    ...opening,
    openedByUserId: userId,
    approvedByUserId: null,
    hardwareStatus: hardware.status,
    hardwareMessage: hardware.message,
  };
  // The row and its audit entry are written together or not at all: if the audit throws, the
  // insert is rolled back.
  return transaction(() => {
    const { id } = getDatabaseClient().insert("CashDrawerEvent", { storeId, triggerKey, ...fields });
    const facts = { cashDrawerEventId: id, ...fields };
    writeAuditLog({
      storeId,
      userId,
      action: "cash_drawer.opened",
      entityType: "CashDrawerEvent",
      entityId: id,
      after: facts,
      metadata: facts,
    });
    // Read again because the view needs the related session and users, not just the inserted
    // columns.
    return mapCashDrawerEvent(readEvent(id));
  });
}
