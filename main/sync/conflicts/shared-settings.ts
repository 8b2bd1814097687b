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
import { type Conflict, endMergedStates } from "./version-conflict.ts";

const eventType = "STORE_SETTINGS_SNAPSHOT_V1";
export const mergedSettingsMessage = "Paramètres réunis avec ceux d’un autre poste, et envoyés de nouveau.";

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginSettingsMerge(row: InboxRow) {
  const { changeType, sourceStoreId } = row;
  const storeId = changeType === eventType && sourceStoreId && boundStoreId(sourceStoreId);
  if (!storeId || isOwnEvent(row)) return null;
  const theirs = recordOrEmpty(readJson(row.payloadJson));
  const [local] = storeSettingsKind.read([storeId], storeId);
  const merged = local && mergedSettings(sourceStoreId, local.row, theirs);
  if (!merged) return null;
  return {
    isOwnReceipt: false,
    event: { ...row, payloadJson: JSON.stringify({ ...theirs, ...merged }) },
    finish() {
      endMergedStates(row, "ROWS_MERGED", mergedSettingsMessage);
      queueSettings(sourceStoreId);
    },
  };
}

/**
 * This till's side of an open question about the settings: its own changes, with what only others have changed. Null for
 * another conflict, and if the last common version is unknown.
 */
export function settingsToKeep(
  { eventType: type, aggregateId, localPayloadJson, status }: Conflict,
  cloudPayloadJson: string | null,
): string | null {
  if (type !== eventType || status !== "OPEN" || !cloudPayloadJson) return null;
  const ours = recordOrEmpty(readJson(localPayloadJson));
  const merged = mergedSettings(aggregateId, ours, recordOrEmpty(readJson(cloudPayloadJson)), { oursWin: true });
  return merged && JSON.stringify({ ...ours, ...merged });
}

/** Queued at once: it has to hold back the next version, which knows nothing of these changes either. */
export function queueSettings(cloudStoreId: string): void {
  const storeId = boundStoreId(cloudStoreId);
  for (const settings of storeId ? storeSettingsKind.read([storeId], storeId) : []) {
    queueBuiltEvent(storeSettingsEvent(eventType, cloudStoreId, settings), {});
  }
}

/** Null if the last common version is unknown, or if both sides have changed one setting and ours don't win. */
function mergedSettings(cloudStoreId: string, ours: JsonObject, theirs: JsonObject, { oursWin = false } = {}) {
  const event = storeSettingsEvent(eventType, cloudStoreId, { id: cloudStoreId, row: ours });
  const checkpoint = findCheckpoint({ aggregateType: String(event.aggregateType), aggregateId: cloudStoreId });
  const common = checkpoint && (confirmedRow(event, checkpoint) ?? appliedRow(event, checkpoint));
  if (!common) return null;
  const before = recordOrEmpty(readJson(common.payloadJson));
  const store = mergedMembers(oursWin, before.store, ours.store, theirs.store);
  const settings = mergedMembers(oursWin, openedSettings(before), openedSettings(ours), openedSettings(theirs));
  if (!store || !settings) return null;
  return { store, settings: { ...settings, receiptConfig: JSON.stringify(settings.receiptConfig) } };
}

/** What the receipt says and shows travels as one text, but each of these is a decision of its own, too. */
function openedSettings(payload: JsonObject): JsonObject {
  const settings = recordOrEmpty(payload.settings);
  return { ...settings, receiptConfig: readJson(stringValue(settings.receiptConfig)) };
}

/** Null if both sides have changed one member differently, unless ours win. */
function mergedMembers(
  oursWin: boolean,
  ...sides: [before: unknown, ours: unknown, theirs: unknown]
): JsonObject | null {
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
    if (isRecord(ours[name]) && isRecord(theirs[name])) {
      merged[name] = mergedMembers(oursWin, before[name], ours[name], theirs[name]);
      if (merged[name] === null) return null;
    } else if (!oursWin) return null;
  }
  return merged;
}
