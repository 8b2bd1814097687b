// Replaces this workstation's device token. The new one is stored only once the cloud is known to accept it.
import { noReplyMessages } from "../../../shared/cloud/messages.ts";
import { stringValue } from "../../../shared/untrusted.ts";
import { transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { encryptCloudDeviceToken } from "../../sync/connection/device-token.ts";
import { requireCloudAction } from "../../sync/connection/permissions.ts";
import { type CloudSettings, ensureLocalSettings, updateLocalSettings } from "../../sync/connection/settings.ts";
import { auditConnection } from "../../sync/log/cloud-audit.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import { type CloudLink, cloudRequest, storedLink } from "../../sync/transport/cloud-request.ts";
import { NoReplyError } from "../../sync/transport/http.ts";
import { isConfirmed } from "../../sync/transport/reply.ts";
import { createCloudDeviceToken } from "../enrolment/device-activation.ts";
import { notConfigured, requireSignedLink } from "../requests.ts";

const failed = (message: string) => new AppError("CLOUD_TOKEN_ROTATION_FAILED", message);

/**
 * The request is signed with the present token and proposes a new one. Until the cloud has
 * confirmed it, or has accepted it in a trial request, the stored settings stay as they are.
 */
export async function rotateCloudDeviceToken(token: string) {
  const session = requireCloudAction(token, "cloud_api.token.rotate");
  const settings = ensureLocalSettings();
  if (!settings.apiUrl) throw notConfigured("URL API Cloud absente.");
  const link = await requireSignedLink(settings, "Token Cloud actuel absent.");
  const deviceToken = createCloudDeviceToken();
  // Encrypted first: once the cloud has taken the token, failing to store it would lock this workstation out.
  const encryptedDeviceToken = await encryptCloudDeviceToken(deviceToken);
  try {
    // An answer from the cloud that refuses the rotation is final. Without a reply the rotation
    // may still have happened, so the new token is tried with a copy of the settings that holds
    // it.
    const rotatedAt = await requestRotation(link, deviceToken).catch(async (error) => {
      const isDone = error instanceof NoReplyError && (await isAccepted({ ...settings, encryptedDeviceToken }));
      if (!isDone) throw error;
      // The reply with the cloud's time was lost, so this workstation's clock has to stand in for
      // it.
      return now().toISOString();
    });
    // The new token, the log line and the audit entry are written together.
    transaction(() => {
      updateLocalSettings({ encryptedDeviceToken, lastConnectedAt: new Date(rotatedAt), offlineSince: null });
      createSyncLog("INFO", "Token du poste Cloud renouvelé.", { rotatedAt });
      auditConnection(session, "cloud_api.device_token_rotated", { metadata: { rotatedAt } });
    });
    return { rotatedAt, message: "Le token Cloud de ce poste a été renouvelé." };
  } catch (error) {
    // A refusal already has its code and message. A missing reply keeps its own message under the
    // rotation's code, and anything else is reported as an unreachable cloud.
    if (error instanceof AppError) throw error;
    throw failed(error instanceof NoReplyError ? error.message : noReplyMessages.unreachable);
  }
}

/** Returns the cloud's time of the rotation. */
async function requestRotation(link: CloudLink, deviceToken: string): Promise<string> {
  const reply = await cloudRequest(link, "/devices/self/token/rotate", { body: { deviceToken } });
  const rotatedAt = stringValue(reply.body?.rotatedAt) ?? "";
  // A successful status is not enough: the cloud must send back the very token that was proposed.
  // The time must also be a valid date, because the caller stores it as the last connection.
  const isEchoed = isConfirmed(reply) && stringValue(reply.body.deviceToken) === deviceToken;
  if (isEchoed && !Number.isNaN(Date.parse(rotatedAt))) return rotatedAt;
  throw failed(reply.message ?? `Rotation du token refusée (HTTP ${reply.status}).`);
}

/** After a lost reply, only trying the new token tells whether the cloud has taken it. */
async function isAccepted(settings: CloudSettings): Promise<boolean> {
  // This link is built from the settings it is given, so the request carries the new token. A
  // request that fails counts as not accepted, and the caller then reports the first error.
  return cloudRequest(await storedLink(settings), "/sync/head").then(isConfirmed, () => false);
}
