// The settings of the shop travel as one record, but each of them is a decision of its own. A received version is merged
// with the unsent changes unless both have changed the same setting.
import { isDeepStrictEqual } from "node:util";
import { isRecord, type JsonObject, readJson, recordOrEmpty, stringValue } from "../../../shared/untrusted.ts";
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
  const settings = mergedMembers(openedSettings(before), openedSettings(local.row), openedSettings(theirs));
  if (!store || !settings) return null;
  return { store, settings: { ...settings, receiptConfig: JSON.stringify(settings.receiptConfig) } };
}

/** What the receipt says and shows travels as one text, but each of these is a decision of its own, too. */
function openedSettings(payload: JsonObject): JsonObject {
  const settings = recordOrEmpty(payload.settings);
  return { ...settings, receiptConfig: readJson(stringValue(settings.receiptConfig)) };
}

/** Null if both sides have changed one member differently. */
function mergedMembers(...sides: [before: unknown, ours: unknown, theirs: unknown]): JsonObject | null {
  const [before, ours, theirs] = sides.map(recordOrEmpty) as [JsonObject, JsonObject, JsonObject];
  const isChanged = (side: JsonObject) => (name: string) => !isDeepStrictEqual(side[name], before[name]);
  const changedHere = Object.keys(ours).filter(isChanged(ours));
  // An earlier version of the application leaves out what it doesn't know.
  const isContested = (name: string) =>
    name in theirs && isChanged(theirs)(name) && !isDeepStrictEqual(ours[name], theirs[name]);
  const merged = { ...theirs };
  for (const name of changedHere) {
    merged[name] = ours[name];
    if (!isContested(name)) continue;
    if (!isRecord(ours[name]) || !isRecord(theirs[name])) return null;
    merged[name] = mergedMembers(before[name], ours[name], theirs[name]);
    if (merged[name] === null) return null;
  }
  return merged;
}
