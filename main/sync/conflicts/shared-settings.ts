// The settings of the shop travel as one record, but each of them is a decision of its own. A received version is merged
// with the unsent changes unless both have changed the same setting.
import { isDeepStrictEqual } from "node:util";
import { type JsonObject, readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { appliedRow, confirmedRow } from "../outgoing/intentions.ts";
import { storeSettingsEvent, storeSettingsKind } from "../outgoing/kinds/snapshots.ts";
import { queueBuiltEvent } from "../outgoing/queuing.ts";
import { findCheckpoint } from "../queue/checkpoints.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { endMergedStates } from "./version-conflict.ts";

const eventType = "STORE_SETTINGS_SNAPSHOT_V1";

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginSettingsMerge(row: InboxRow) {
  const { changeType, sourceStoreId } = row;
  const storeId = changeType === eventType && sourceStoreId && boundStoreId(sourceStoreId);
  if (!storeId || isOwnEvent(row)) return null;
  const theirs = recordOrEmpty(readJson(row.payloadJson));
  const merged = mergedSettings(sourceStoreId, storeId, theirs);
  if (!merged) return null;
  return {
    isOwnReceipt: false,
    event: { ...row, payloadJson: JSON.stringify({ ...theirs, ...merged }) },
    finish() {
      endMergedStates(row, "ROWS_MERGED", "Paramètres réunis avec ceux d’un autre poste, et envoyés de nouveau.");
      // Queued at once: it has to hold back the next version, which knows nothing of these changes either.
      for (const settings of storeSettingsKind.read([storeId], storeId)) {
        queueBuiltEvent(storeSettingsEvent(eventType, sourceStoreId, settings), {});
      }
    },
  };
}

/** Null if the last common version is unknown, or if both sides have changed one setting. */
function mergedSettings(cloudStoreId: string, storeId: string, theirs: JsonObject) {
  const [local] = storeSettingsKind.read([storeId], storeId);
  const event = local && storeSettingsEvent(eventType, cloudStoreId, local);
  const checkpoint = event && findCheckpoint({ aggregateType: String(event.aggregateType), aggregateId: cloudStoreId });
  const common = checkpoint && (confirmedRow(event, checkpoint) ?? appliedRow(event, checkpoint));
  if (!common) return null;
  const before = recordOrEmpty(readJson(common.payloadJson));
  const store = mergedMembers(before.store, local.row.store, theirs.store);
  const settings = mergedMembers(before.settings, local.row.settings, theirs.settings);
  return store && settings && { store, settings };
}

function mergedMembers(...sides: [before: unknown, ours: unknown, theirs: unknown]): JsonObject | null {
  const [before, ours, theirs] = sides.map(recordOrEmpty) as [JsonObject, JsonObject, JsonObject];
  const isChanged = (side: JsonObject) => (name: string) => !isDeepStrictEqual(side[name], before[name]);
  const changedHere = Object.keys(ours).filter(isChanged(ours));
  // An earlier version of the application leaves out what it doesn't know.
  const isContested = (name: string) =>
    name in theirs && isChanged(theirs)(name) && !isDeepStrictEqual(ours[name], theirs[name]);
  if (changedHere.some(isContested)) return null;
  return { ...theirs, ...Object.fromEntries(changedHere.map((name) => [name, ours[name]])) };
}
