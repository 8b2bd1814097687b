// The settings of the shop travel as one record, but each of them is a decision of its own. A received version is merged
// with the unsent changes unless both have changed the same setting.
import { isDeepStrictEqual } from "node:util";
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { defaultReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import { isRecord, type JsonObject, readJson, recordOrEmpty, stringValue } from "../../../shared/untrusted.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import type { LocalSyncEvent } from "../contract/envelope.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { commonRow } from "../outgoing/intentions.ts";
import { storeSettingsEvent, storeSettingsKind } from "../outgoing/kinds/snapshots.ts";
import { queueBuiltEvent } from "../outgoing/queuing.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import type { Resolution } from "./resolvable.ts";
import { type Conflict, endMergedStates } from "./version-conflict.ts";

const eventType = "STORE_SETTINGS_SNAPSHOT_V1";

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginSettingsMerge(row: InboxRow) {
  const { changeType, sourceStoreId, sourceDeviceId } = row;
  const storeId = changeType === eventType && sourceStoreId && boundStoreId(sourceStoreId);
  // Equal settings have one key, whichever till sends them.
  if (!storeId || (sourceDeviceId === ensureLocalSettings().deviceId && isOwnEvent(row))) return null;
  const theirs = recordOrEmpty(readJson(row.payloadJson));
  const [local] = storeSettingsKind.read([storeId], storeId);
  const before = local && commonPayload(storeSettingsEvent(eventType, sourceStoreId, local));
  const merged = before && mergedSettings(before, local.row, theirs, null);
  if (!merged) return null;
  return {
    isOwnReceipt: false,
    event: { ...row, payloadJson: JSON.stringify({ ...theirs, ...merged }) },
    finish() {
      endMergedStates(row, "ROWS_MERGED", decidedMessages.merged);
      queueSettings(sourceStoreId);
    },
  };
}

/**
 * The settings as each answer to an open question about them makes it: the two differ only in what both sides have
 * changed. Null for another conflict, and if the last common version is unknown.
 */
export function settingsByAnswer(
  { eventType: type, aggregateId, localPayloadJson, status }: Conflict,
  cloudPayloadJson: string | null,
): Record<Resolution, string> | null {
  if (type !== eventType || status !== "OPEN" || !cloudPayloadJson) return null;
  const [ours, theirs] = [recordOrEmpty(readJson(localPayloadJson)), recordOrEmpty(readJson(cloudPayloadJson))];
  const before = commonPayload(storeSettingsEvent(eventType, aggregateId, { id: aggregateId, row: ours }));
  if (!before) return null;
  const settingsAfter = (answer: Resolution) =>
    JSON.stringify({ ...theirs, ...mergedSettings(before, ours, theirs, answer) });
  return { KEEP_LOCAL: settingsAfter("KEEP_LOCAL"), USE_REMOTE: settingsAfter("USE_REMOTE") };
}

/**
 * Queues the merged settings, unless the cloud has the same ones. That happens at once: they have to hold back the next
 * version, which knows nothing of this till's changes either.
 */
export function queueSettings(cloudStoreId: string): void {
  const storeId = boundStoreId(cloudStoreId);
  for (const settings of storeId ? storeSettingsKind.read([storeId], storeId) : []) {
    const event = storeSettingsEvent(eventType, cloudStoreId, settings);
    if (stablePayloadHash(commonPayload(event)) !== stablePayloadHash(event.payload)) queueBuiltEvent(event, {});
  }
}

function commonPayload(event: LocalSyncEvent): JsonObject | null {
  const common = commonRow(event);
  return common && recordOrEmpty(readJson(common.payloadJson));
}

/** Null if both sides have changed one setting differently and no answer decides it. */
function mergedSettings(before: JsonObject, ours: JsonObject, theirs: JsonObject, answer: Resolution | null) {
  const store = mergedMembers(answer, before.store, ours.store, theirs.store);
  const opened = openedSettings(before);
  const [oursOpened, theirsOpened] = [ours, theirs].map((side) => openedSettings(side, opened.receiptConfig));
  const settings = mergedMembers(answer, opened, oursOpened, theirsOpened);
  if (!store || !settings) return null;
  return { store, settings: { ...settings, receiptConfig: JSON.stringify(settings.receiptConfig) } };
}

/**
 * What the receipt says and shows travels as one text, but each of these is a decision of its own, too. What an earlier
 * version of the application has left out is as it was before.
 */
function openedSettings(payload: JsonObject, receiptBefore: JsonObject = { ...defaultReceiptConfig }) {
  const settings = recordOrEmpty(payload.settings);
  const receipt = recordOrEmpty(readJson(stringValue(settings.receiptConfig)));
  const sections = Object.keys(defaultReceiptConfig).map((name) => [
    name,
    { ...recordOrEmpty(receiptBefore[name]), ...recordOrEmpty(receipt[name]) },
  ]);
  return { ...settings, receiptConfig: { ...receipt, ...Object.fromEntries(sections) } };
}

/** Null in the same case. */
function mergedMembers(
  answer: Resolution | null,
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
    if (!isContested(name)) merged[name] = ours[name];
    else if (isRecord(ours[name]) && isRecord(theirs[name])) {
      merged[name] = mergedMembers(answer, before[name], ours[name], theirs[name]);
      if (merged[name] === null) return null;
    } else if (answer === null) return null;
    else if (answer === "KEEP_LOCAL") merged[name] = ours[name];
  }
  return merged;
}
