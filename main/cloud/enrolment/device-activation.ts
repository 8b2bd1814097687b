// The two requests that turn a typed code into an identity. The workstation proposes its own token, and takes the
// identity only if the cloud sends that token back.
import { randomBytes } from "node:crypto";
import { type JsonObject, stringValue } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { readStoredDeviceToken } from "../../sync/connection/device-token.ts";
import type { CloudSettings } from "../../sync/connection/settings.ts";
import { cloudRequest, identityHeaders } from "../../sync/transport/cloud-request.ts";
import { isConfirmed } from "../../sync/transport/reply.ts";

/** What a workstation says about itself. */
export interface DeviceProposal {
  installationId: string;
  deviceName: string;
  deviceToken: string;
}

export interface DeviceIdentity {
  organizationId: string;
  storeId: string;
  deviceId: string;
}

export const createCloudDeviceToken = (): string => `opos_${randomBytes(32).toString("base64url")}`;

/** A retry proposes the token of the first attempt, but no server learns the token that is meant for another. */
export async function proposeDeviceToken(stored: CloudSettings, apiUrl: string): Promise<string> {
  // The token in a backup of another computer can't be read here.
  const token = stored.apiUrl === apiUrl ? await readStoredDeviceToken(stored).catch(() => null) : null;
  return token ?? createCloudDeviceToken();
}

export async function exchangeCloudActivationCode(
  apiUrl: string,
  code: string,
  proposal: DeviceProposal,
): Promise<DeviceIdentity & { bootstrapSnapshotId: string }> {
  const reply = await cloudRequest({ apiUrl, headers: {} }, "/activation/exchange", { body: { code, ...proposal } });
  if (!isConfirmed(reply)) {
    throw new AppError("CLOUD_ACTIVATION_FAILED", reply.message ?? `Activation refusée (HTTP ${reply.status}).`);
  }
  const identity = readIdentity(reply.body);
  const token = stringValue(reply.body.deviceToken);
  const bootstrapSnapshotId = stringValue(reply.body.bootstrapSnapshotId);
  if (!identity || !token || !bootstrapSnapshotId) {
    throw new AppError(
      "CLOUD_BOOTSTRAP_UNAVAILABLE",
      "Ce code ne contient pas de snapshot du magasin. Mettez à jour le poste principal et générez un nouveau code.",
    );
  }
  if (token !== proposal.deviceToken) {
    throw new AppError("CLOUD_ACTIVATION_RESPONSE_INVALID", "Le Cloud n’a pas confirmé le token proposé par ce poste.");
  }
  return { ...identity, bootstrapSnapshotId };
}

/** Enrols the first workstation of a store. Returns null if the cloud does not know the text as a bootstrap token. */
export async function bootstrapCloudDevice(
  apiUrl: string,
  bootstrapToken: string,
  store: Omit<DeviceIdentity, "deviceId">,
  proposal: DeviceProposal,
): Promise<DeviceIdentity | null> {
  const headers = identityHeaders({ ...store, deviceId: proposal.installationId }, bootstrapToken);
  const reply = await cloudRequest({ apiUrl, headers }, "/devices/bootstrap", { body: { ...store, ...proposal } });
  if ([401, 403, 404].includes(reply.status)) return null;
  if (!isConfirmed(reply)) {
    throw new AppError("CLOUD_BOOTSTRAP_FAILED", reply.message ?? `Amorçage Cloud refusé (HTTP ${reply.status}).`);
  }
  const identity = readIdentity(reply.body);
  if (!identity || stringValue(reply.body.deviceToken) !== proposal.deviceToken) {
    throw new AppError("CLOUD_BOOTSTRAP_RESPONSE_INVALID", "Réponse d’amorçage Cloud incomplète ou incohérente.");
  }
  return identity;
}

function readIdentity(body: JsonObject): DeviceIdentity | null {
  const [organizationId, storeId, deviceId] = [body.organizationId, body.storeId, body.deviceId].map(stringValue);
  return organizationId && storeId && deviceId ? { organizationId, storeId, deviceId } : null;
}
