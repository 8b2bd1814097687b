// The same record can have another id on the workstation that sent an event. Its aliases are kept per device.
let sourceDeviceId: string | null = null;

/** The device whose operational event is being applied, or null. */
export const syncSourceDevice = (): string | null => sourceDeviceId;

/** The task must be synchronous, so that no other request sees its device. */
export function withSyncSourceDevice<T>(
  deviceId: string | null,
  task: () => T extends PromiseLike<unknown> ? never : T,
): T {
  const outer = sourceDeviceId;
  sourceDeviceId = deviceId;
  try {
    return task();
  } finally {
    sourceDeviceId = outer;
  }
}

/** The `entityType` under which `CloudEntityMap` keeps the aliases of one device. */
export const referenceAliasEntityType = (deviceId: string, entityType: string): string =>
  `ReferenceAlias:${deviceId}:${entityType}`;
