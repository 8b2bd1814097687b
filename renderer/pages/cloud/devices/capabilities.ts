// The rules by which an administrator changes what another installation may exchange with the cloud.
import {
  type CloudCapability,
  capabilityManagementVersion,
  editableCloudCapabilities,
  isRecognizedCapability,
  legacyCloudCapability,
} from "../../../../shared/cloud/capabilities.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import type { ActivatedDevices, Installation } from "../records.ts";

/** Absent where the cloud does not report them. */
type Held = readonly string[] | null | undefined;

/**
 * A capability added to CloudCapability without wording here fails to compile, because of the
 * satisfies clause. The literal keys become part of translation keys, and isSensitive puts a
 * warning badge beside the name.
 */
const wording = {
  "sync:read": { key: "read", isSensitive: false },
  "sync:write:operations": { key: "operations", isSensitive: false },
  "sync:write:master-data": { key: "masterData", isSensitive: false },
  "sync:write:users": { key: "users", isSensitive: true },
  "sync:write:configuration": { key: "configuration", isSensitive: true },
  "activation:manage": { key: "activation", isSensitive: true },
  "bootstrap:publish": { key: "bootstrap", isSensitive: true },
  "devices:manage": { key: "devices", isSensitive: true },
} as const satisfies Record<CloudCapability, object>;

/**
 * This list sets the order on screen and also bounds what an edit can add, since capabilityChanges
 * looks for additions nowhere else.
 */
export const cloudCapabilityChoices = editableCloudCapabilities.map((value) => ({ value, ...wording[value] }));
export type CapabilityChoice = (typeof cloudCapabilityChoices)[number];

/** The two capabilities into which the legacy one is split. */
export const legacySuccessors: readonly string[] = ["sync:write:users", "sync:write:configuration"];

/**
 * The legacy capability is handled apart because it has no choice of its own. An unknown value is
 * returned as it is, so "reports:read" still shows up under its raw name.
 */
export function capabilityLabel(value: string, t: Translate): string {
  const key =
    value === legacyCloudCapability
      ? "administration"
      : cloudCapabilityChoices.find((choice) => choice.value === value)?.key;
  return key ? t(`users.cloudDevices.permissions.items.${key}.label`) : value;
}

/** Null where that is unknown. */
export function cloudCapabilityAllowed(held: Held, value: string): boolean | null {
  // Only a missing list is unknown. An empty one is truthy and goes on to yield false for each
  // value.
  if (!held) return null;
  // The legacy capability implies its two successors and nothing else, so it allows
  // "sync:write:users" but not "sync:write:operations".
  const isInherited = legacySuccessors.includes(value) && held.includes(legacyCloudCapability);
  return held.includes("*") || held.includes(value) || isInherited;
}

/** What is ticked when an edit begins: always the right to read, and the legacy capability as its two successors. */
export function initialSelection(held: Held): string[] {
  const selection = new Set([...(held ?? []), "sync:read"]);
  // delete returns true only if the value was there, so the successors are added just where the
  // legacy capability was held. The second set drops one already held: the legacy capability with
  // "sync:write:users" becomes users, read and configuration, in that order.
  const successors = selection.delete(legacyCloudCapability) ? legacySuccessors : [];
  return [...new Set([...selection, ...successors])];
}

/**
 * Additions are choices, while removals are plain strings, since a held value may have no choice.
 * With just the legacy capability held, the initial selection already counts as three additions
 * and one removal, so changes exist before anything is ticked. Without a held list, nothing can be
 * removed.
 */
export function capabilityChanges(held: Held, selection: readonly string[]) {
  const added = cloudCapabilityChoices.filter(({ value }) => selection.includes(value) && !held?.includes(value));
  const removed = held?.filter((value) => !selection.includes(value)) ?? [];
  return { added, removed, exist: added.length + removed.length > 0 };
}

interface ManagementContext extends Pick<ActivatedDevices, "capabilityManagementVersion" | "canManageCapabilities"> {
  canManageLocally: boolean;
}

/**
 * Each reason also ends a translation key in the capability section, so renaming one means
 * renaming its text.
 */
export type Restriction = ReturnType<typeof cloudDeviceManagementRestriction>;

/** The first reason why an installation is read only, or null. */
export function cloudDeviceManagementRestriction(
  device: Pick<Installation, "isCurrentDevice" | "status" | "activationMethod" | "capabilities">,
  context: ManagementContext,
) {
  // The order of the checks decides which reason is shown: first the user's rights and the server,
  // then the installation itself.
  if (!context.canManageLocally) return "localAccessRequired";
  // The version must match exactly, so a higher one restricts just as an absent one does.
  if (context.capabilityManagementVersion !== capabilityManagementVersion) return "serverUpdateRequired";
  if (!context.canManageCapabilities) return "cloudAccessRequired";
  if (device.isCurrentDevice) return "currentReadOnly";
  if (device.status !== "ACTIVE") return "inactiveReadOnly";
  if (device.activationMethod === "LEGACY_SYNC" || !device.capabilities) return "unavailable";
  // This and the next check come before the last one so that these broad rights get a reason of
  // their own.
  if (device.capabilities.includes("*")) return "broadReadOnly";
  if (device.capabilities.includes("sync:write")) return "legacyReadOnly";
  // every is true for an empty list, so an installation that holds nothing can be edited, while a
  // single unrecognized value makes it read only.
  return device.capabilities.every(isRecognizedCapability) ? null : "unknownReadOnly";
}
