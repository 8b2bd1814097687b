// What the cloud lets a device do.

/** The version of the cloud's management of capabilities that keeps users and configuration apart. */
export const capabilityManagementVersion = 2;

/** Those that an administrator can grant. A device always keeps the first. */
export const editableCloudCapabilities = [
  "sync:read",
  "sync:write:operations",
  "sync:write:master-data",
  "sync:write:users",
  "sync:write:configuration",
  "activation:manage",
  "bootstrap:publish",
  "devices:manage",
] as const;
export type CloudCapability = (typeof editableCloudCapabilities)[number];

/** Older devices hold this one for users and configuration together. An edit drops it. */
export const legacyCloudCapability = "sync:write:administration";

/** A device that holds any other capability can't be edited here: the edit would take it away unseen. */
export const isRecognizedCapability = (capability: string): boolean =>
  capability === legacyCloudCapability || editableCloudCapabilities.some((editable) => editable === capability);

/** The order does not count. */
export const areSameCapabilities = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((capability) => b.includes(capability));
