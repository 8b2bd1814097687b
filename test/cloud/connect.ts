// Connects a till to the tests' cloud without an activation code.
import { encryptCloudDeviceToken } from "../../main/sync/connection/device-token.ts";
import { type CloudSettings, updateLocalSettings } from "../../main/sync/connection/settings.ts";
import { type ModuleKey, normalizeModules } from "../../shared/cloud/modules.ts";
import type { OtherTill } from "../other-till.ts";
import type { TestCloud } from "./cloud.ts";
import type { CloudDevice } from "./store.ts";

/** Connects the shop of this process, or the other till, as a new device that may do everything. */
export async function connectTill(
  { apiUrl, store }: TestCloud,
  modules: readonly ModuleKey[],
  otherTill?: OtherTill,
): Promise<CloudDevice> {
  const device = store.addDevice();
  const settings = {
    enabled: true,
    apiUrl,
    organizationId: store.organizationId,
    storeId: store.id,
    deviceId: device.id,
    modulesJson: modulesJsonOf(modules),
  };
  const till = otherTill?.module<{ storeConnection: typeof storeConnection }>(new URL(import.meta.url));
  await (till?.storeConnection ?? storeConnection)(settings, device.token);
  return device;
}

/** With the modules that these require. */
export const modulesJsonOf = (modules: readonly ModuleKey[]): string =>
  JSON.stringify(normalizeModules(Object.fromEntries(modules.map((key) => [key, true]))));

/** Exported so that the process of another till can call it. */
export async function storeConnection(settings: Partial<CloudSettings>, token: string): Promise<void> {
  updateLocalSettings({ ...settings, encryptedDeviceToken: await encryptCloudDeviceToken(token) });
}
