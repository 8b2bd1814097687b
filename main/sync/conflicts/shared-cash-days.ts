// Several workstations add to one cash day. A received version of it need not wait for changes that are still unsent:
// applying keeps the operations and drawer events of both sides, and a closed day stays closed. The merged day is then
// sent in place of the waiting rows. Only two different closings need a person.
import { getDatabaseClient } from "../../database/client.ts";
import { payloadRows } from "../contract/envelope.ts";
import { aggregateEvent } from "../outgoing/aggregates.ts";
import { cashSessionKind } from "../outgoing/kinds/operations.ts";
import { setOwed } from "../outgoing/owed.ts";
import { queueBuiltEvent } from "../outgoing/queuing.ts";
import type { InboxRow } from "../queue/rows.ts";
import { endMergedStates } from "./version-conflict.ts";

const eventType = "CASH_SESSION_AGGREGATE_V1";

/**
 * For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. `finish` is called
 * once the row is applied and the checkpoint holds its version.
 */
export function beginCashDayMerge(row: InboxRow) {
  if (row.changeType !== eventType || bringsAnotherClosing(row)) return null;
  return { isOwnReceipt: false, finish: () => sendMergedDay(row) };
}

/** Two people who closed the day alike have nothing to choose between. */
function bringsAnotherClosing({ aggregateId, payloadJson }: InboxRow): boolean {
  const local = getDatabaseClient().one("CashSession", { id: aggregateId ?? "", status: "CLOSED" });
  const [received] = payloadRows(payloadJson);
  if (!local || received?.status !== "CLOSED") return false;
  return (["countedCashCents", "differenceCents", "closingNote"] as const).some(
    (name) => received[name] !== local[name],
  );
}

function sendMergedDay(row: InboxRow): void {
  endMergedStates(row, "CASH_DAY_MERGED", "Journée de caisse complétée par un autre poste.");
  const { aggregateId, sourceStoreId } = row;
  if (!aggregateId || !sourceStoreId) return;
  // Queued at once: it has to hold back the next version, should that bring another closing.
  const { storeId } = getDatabaseClient().get("CashSession", { id: aggregateId });
  for (const day of cashSessionKind.read([aggregateId], storeId)) {
    queueBuiltEvent(aggregateEvent(eventType, sourceStoreId, day), {});
  }
  setOwed(cashSessionKind, aggregateId, false);
}
