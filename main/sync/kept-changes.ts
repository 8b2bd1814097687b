// What this till may not send. The cloud refuses such an event. Most changes of a refused type are kept: they are not even
// queued, and reach no other till.
import { capabilityRequiredMessage } from "../../shared/cloud/messages.ts";
import { type ModuleKey, moduleKeys, parseStoredModules } from "../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../database/client.ts";
import {
  bootstrapEventTypeOrder,
  type EventType,
  enabledIncomingEventTypes,
  eventTypes,
  mayPush,
} from "./contract/event-types.ts";
import { noteTypes, readNote, writeNote } from "./outgoing/notes.ts";

const connection = () => getDatabaseClient().one("CloudConnectionSettings", { id: "local" });

/** What the cloud allows this workstation, as every contact with it tells. */
export function noteCapabilities(deviceId: string, capabilities: readonly string[]): void {
  const told = JSON.stringify(capabilities);
  if (readNote(noteTypes.capabilities, deviceId) !== told) writeNote(noteTypes.capabilities, deviceId, told);
}

/** None before the cloud has told what it allows. */
export function refusedEventTypes(): EventType[] {
  const noted = readNote(noteTypes.capabilities, connection()?.deviceId ?? "");
  if (noted === null) return [];
  const capabilities: string[] = JSON.parse(noted);
  return bootstrapEventTypeOrder.filter((type) => !mayPush(type, capabilities));
}

/** The errors of the rows that the cloud has refused. */
export const refusals = ["operations", "master-data", "users", "configuration", "administration"].map((scope) =>
  capabilityRequiredMessage(`sync:write:${scope}`),
);

/**
 * Sales and cash days are refused, but not kept: they are money, which waits in the queue for its right, and which nothing
 * received may overwrite meanwhile.
 */
export const keptEventTypes = (): EventType[] =>
  refusedEventTypes().filter((type) => eventTypes[type].writeScope !== "operations");

/** For a full pass to call once it has looked at all records. `left` are the types that it kept here. */
export const noteLeftOut = (left: readonly EventType[]): void =>
  writeNote(noteTypes.leftOut, "types", JSON.stringify(left));

/**
 * What the last full pass left out is still unsent when the right has just come. Until the next one has looked for it,
 * nothing may take such a record for shared. Before the first one, that goes for all.
 */
export function uncheckedEventTypes(): EventType[] {
  const leftOut = readNote(noteTypes.leftOut, "types");
  const unchecked = leftOut === null ? bootstrapEventTypeOrder : [...keptEventTypes(), ...JSON.parse(leftOut)];
  return bootstrapEventTypeOrder.filter((type) => unchecked.includes(type));
}

/** The modules that are on here and send nothing, for the sentence that says so. */
export function keptModules(): ModuleKey[] {
  const refused = refusedEventTypes();
  const modules = parseStoredModules(connection()?.modulesJson ?? null);
  return moduleKeys.filter((key) => modules[key] && refused.some((type) => eventTypes[type].flag === key));
}

/** True where the cloud refuses the users and roles of this till, or is sent none. */
export function keepsUserChanges(): boolean {
  const { storeId, modulesJson = null } = connection() ?? {};
  const type = "USERS_RBAC_SNAPSHOT_V1";
  return (
    Boolean(storeId) && (!enabledIncomingEventTypes(modulesJson).includes(type) || keptEventTypes().includes(type))
  );
}
