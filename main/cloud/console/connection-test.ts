// Asks the cloud's health endpoint once. A failed test is a result like any other, and is recorded as one.
import type { z } from "zod";
import { recordOrEmpty, stringValue, wholeNumber } from "../../../shared/untrusted.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { buildCloudEndpointUrl, isSameAddress, maskApiUrl, normalizeApiUrl } from "../../sync/connection/api-url.ts";
import { readStoredDeviceToken } from "../../sync/connection/device-token.ts";
import { assertCloudPermission, requireCloudAction } from "../../sync/connection/permissions.ts";
import {
  ensureLocalSettings,
  namedApiUrl,
  nameTypedAddress,
  updateLocalSettings,
} from "../../sync/connection/settings.ts";
import { auditConnection } from "../../sync/log/cloud-audit.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import {
  buildCloudHeaders,
  type CloudLink,
  cloudRequest,
  transportProtocol,
} from "../../sync/transport/cloud-request.ts";
import { NoReplyError } from "../../sync/transport/http.ts";
import { type CloudReply, isUnhealthyRemoteStatus } from "../../sync/transport/reply.ts";
import { healthPath, notConfigured } from "../requests.ts";
import { settingsInputSchema } from "./settings-input.ts";

/**
 * Picked from the settings form, so an address or a code is held to the same rules whether it is
 * tested or saved.
 */
const connectionTestSchema = settingsInputSchema.pick({ apiUrl: true, activationCode: true });

interface Health {
  success: boolean;
  message: string;
  statusCode: number | null;
  remoteStatus: string | null;
  remoteVersion: string | null;
  r2Configured: boolean | null;
  imageStorage: string | null;
}

/**
 * `protocol` travels only from `judge` to the settings update. It is taken out before the result
 * is returned.
 */
interface Judged extends Health {
  /** Absent when no reply came. */
  protocol?: { minimum: number | null; maximum: number | null };
}

export interface CloudConnectionTestResult extends Health {
  latencyMs: number;
  checkedAt: Date;
  apiUrl: string;
  healthUrl: string;
}

/**
 * Chooses an address and a bearer, asks once, then records the outcome and returns it. Missing
 * permission, invalid input or a missing address throws before any request, while a cloud that is
 * down or unhealthy comes back as `success: false`.
 */
export async function testCloudConnection(
  token: string,
  input: z.input<typeof connectionTestSchema>,
): Promise<CloudConnectionTestResult> {
  const session = requireCloudAction(token, "cloud_api.connection.test");
  const typed = connectionTestSchema.parse(input);
  const settings = ensureLocalSettings();
  // Leaving the address out means the one already in use, but an explicit null is kept as null and
  // ends in "not configured".
  const apiUrl = normalizeApiUrl(typed.apiUrl === undefined ? namedApiUrl(settings) : typed.apiUrl);
  if (!apiUrl) throw notConfigured("URL API Cloud requise pour tester la connexion.");
  // Testing the saved connection needs only the test permission. Another address or a typed code
  // is a trial of new settings, so it also needs the right to change them.
  if (apiUrl !== namedApiUrl(settings) || typed.activationCode) {
    assertCloudPermission(session, "cloud_api.connection.update");
  }
  nameTypedAddress(settings, apiUrl);
  // The stored token goes only to the stored address: a mistyped one must not learn it.
  const isStoredAddress = isSameAddress(apiUrl, settings.apiUrl);
  // A typed code takes the place of the stored token. With no code and a different address the
  // bearer is null.
  const bearer = typed.activationCode ?? (isStoredAddress ? await readStoredDeviceToken(settings) : null);

  const checkedAt = now();
  // The duration comes from the monotonic clock, so a change of system time during the request
  // cannot distort it. `checkedAt` is the time shown to people.
  const startedMs = performance.now();
  const { protocol, ...health } = await askHealth({ apiUrl, headers: buildCloudHeaders(settings, bearer) });
  const latencyMs = Math.round(performance.now() - startedMs);
  const result = { ...health, latencyMs, checkedAt, apiUrl, healthUrl: buildCloudEndpointUrl(apiUrl, healthPath) };
  // The request is over by now, so the transaction holds local writes only: protocol range,
  // connection state, log and audit are saved together or not at all.
  transaction(() => {
    // Without a reply both values are undefined, which leaves the known range in place. A reply
    // that names no range passes null instead.
    updateLocalSettings({ serverMinProtocolVersion: protocol?.minimum, serverMaxProtocolVersion: protocol?.maximum });
    recordResult(session, result, bearer !== null);
  });
  return result;
}

/**
 * Only the absence of a reply becomes a failed result, with null for everything the cloud would
 * have told. Other errors are thrown on, so a programming error is not recorded as an outage.
 */
async function askHealth(link: CloudLink): Promise<Judged> {
  try {
    return judge(await withoutBlockingRestore(() => cloudRequest(link, healthPath)));
  } catch (error) {
    if (!(error instanceof NoReplyError)) throw error;
    const unknown = {
      statusCode: null,
      remoteStatus: null,
      remoteVersion: null,
      r2Configured: null,
      imageStorage: null,
    };
    return { success: false, message: error.message, ...unknown };
  }
}

/**
 * The first failure found gives the message: protocol, then health, then HTTP status. An
 * incompatible server that answers 503 is thus reported as incompatible, which is the more useful
 * cause.
 */
function judge({ status, isSuccess, body }: CloudReply): Judged {
  const remoteStatus = stringValue(body?.status) ?? (body?.ok === true ? "ok" : null);
  const { r2Configured, imageAssets } = recordOrEmpty(body?.storage);
  const range = recordOrEmpty(body?.syncProtocol);
  const minimum = wholeNumber(range.minimum);
  const maximum = wholeNumber(range.maximum);
  const own = transportProtocol;

  let failure: string | null = null;
  // Two ranges are incompatible when they do not overlap: server 3-4 against own 1-2 fails because
  // 3 > 2, while 2-4 would pass. If either bound is missing nothing is concluded.
  if (minimum !== null && maximum !== null && (minimum > own.maximum || maximum < own.minimum)) {
    failure = `Version de synchronisation incompatible. Serveur ${minimum}-${maximum}, poste ${own.minimum}-${own.maximum}.`;
  } else if (body?.ok === false || isUnhealthyRemoteStatus(remoteStatus)) {
    failure = "API Cloud joignable, mais son health check signale une erreur.";
  } else if (!isSuccess) {
    failure = `API Cloud joignable, mais réponse HTTP ${status}.`;
  }
  return {
    success: failure === null,
    message: failure ?? "Connexion API Cloud réussie.",
    statusCode: status,
    remoteStatus,
    remoteVersion: stringValue(body?.version),
    r2Configured: typeof r2Configured === "boolean" ? r2Configured : null,
    imageStorage: stringValue(imageAssets),
    protocol: { minimum, maximum },
  };
}

function recordResult(session: SessionContext, result: CloudConnectionTestResult, hasDeviceToken: boolean): void {
  const { success, message, checkedAt, apiUrl, healthUrl, ...measured } = result;
  // `offlineSince` keeps the first failure of an outage. Later failures replace only `lastError`,
  // and a success clears both.
  updateLocalSettings(
    success
      ? { lastError: null, lastConnectedAt: checkedAt, offlineSince: null }
      : { lastError: message, offlineSince: ensureLocalSettings().offlineSince ?? checkedAt },
  );
  // The address is masked for log and audit. `hasDeviceToken` tells whether a bearer was chosen
  // for the request, and a typed code counts too.
  const metadata = { apiUrl: maskApiUrl(apiUrl), ...measured, hasDeviceToken };
  createSyncLog(success ? "INFO" : "ERROR", message, { ...metadata, healthUrl });
  auditConnection(session, "cloud_api.connection_tested", { metadata: { success, ...metadata } });
}
