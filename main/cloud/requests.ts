// What the requests about codes, devices and snapshots have in common. Each has its own words for a refusal.
import { z } from "zod";
import { AppError } from "../runtime/errors.ts";
import type { CloudSettings } from "../sync/connection/settings.ts";
import { type CloudLink, storedLink } from "../sync/transport/cloud-request.ts";
import { NoReplyError } from "../sync/transport/http.ts";

export const healthPath = "/api/health";

export const cloudTimeSchema = z.iso.datetime({ offset: true });

export const notConfigured = (message: string) => new AppError("CLOUD_API_NOT_CONFIGURED", message);

/** The link of the stored connection, whose address the caller has checked. */
export async function requireSignedLink(settings: CloudSettings, missingTokenMessage: string): Promise<CloudLink> {
  if (!settings.encryptedDeviceToken) throw new AppError("CLOUD_API_TOKEN_REQUIRED", missingTokenMessage);
  return storedLink(settings);
}

/** For `.catch`: turns a missing reply into a refusal. Without a message it says why the reply is missing. */
export const refuseNoReply =
  (code: string, message?: string) =>
  (error: unknown): never => {
    throw error instanceof NoReplyError ? new AppError(code, message ?? error.message) : error;
  };
