// A workstation that is already set up joins the cloud with a code typed into the console's form.
import { randomUUID } from "node:crypto";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { normalizeApiUrl } from "../../sync/connection/api-url.ts";
import { encryptCloudDeviceToken } from "../../sync/connection/device-token.ts";
import { type CloudSettings, namedApiUrl, updateLocalSettings } from "../../sync/connection/settings.ts";
import {
  bootstrapCloudDevice,
  type DeviceIdentity,
  exchangeCloudActivationCode,
  proposeDeviceToken,
} from "../enrolment/device-activation.ts";
import { notConfigured, refuseNoReply } from "../requests.ts";
import type { IdentityChange } from "./identity-guard.ts";

export type Activation = DeviceIdentity & { apiUrl: string; encryptedDeviceToken: string };

/** Asks the cloud for an identity and returns the columns that store it. */
export async function activateWithCode(
  stored: CloudSettings,
  typed: IdentityChange,
  code: string,
): Promise<Activation> {
  const apiUrl = normalizeApiUrl(typed.apiUrl === undefined ? namedApiUrl(stored) : typed.apiUrl);
  if (!apiUrl) throw notConfigured("URL API Cloud requise pour activer ce poste.");
  const installationId = typed.deviceId ?? stored.deviceId ?? randomUUID();
  const deviceToken = await proposeDeviceToken(stored, apiUrl);
  const encryptedDeviceToken = await encryptCloudDeviceToken(deviceToken);
  // Stored before the cloud learns it, so that a retry after a lost reply proposes the same token.
  // The token of an enrolled workstation is replaced only once the cloud has accepted the new one.
  if (!stored.deviceId || !stored.encryptedDeviceToken || !stored.organizationId) {
    updateLocalSettings({ apiUrl, deviceId: installationId, encryptedDeviceToken });
  }
  const proposal = { installationId, deviceName: `Orvela POS ${installationId.slice(0, 8)}`, deviceToken };
  const { organizationId, storeId, deviceId } = await withoutBlockingRestore(async () => {
    const { organizationId, storeId } = typed;
    const first =
      organizationId && storeId && (await bootstrapCloudDevice(apiUrl, code, { organizationId, storeId }, proposal));
    return first || exchangeCloudActivationCode(apiUrl, code, proposal);
  }).catch(refuseNoReply("CLOUD_ACTIVATION_FAILED"));
  return { apiUrl, organizationId, storeId, deviceId, encryptedDeviceToken };
}
