// How every request to the cloud's API is addressed, signed and read.
import { safeJsonObject, stringValue } from "../../../shared/untrusted.ts";
import { appVersion } from "../../runtime/build-settings.ts";
import { AppError } from "../../runtime/errors.ts";
import { buildCloudEndpointUrl, normalizeApiUrl } from "../connection/api-url.ts";
import { readStoredDeviceToken } from "../connection/device-token.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { exchange, readBoundedText, type Timeout } from "./http.ts";
import type { CloudReply } from "./reply.ts";

/** The versions of the HTTP exchange that this workstation speaks. */
export const transportProtocol = { minimum: 1, maximum: 2 } as const;

/** In characters. */
const maxReplyLengths = { small: 4096, bulk: 8 * 1024 * 1024 };
/** A refusal's text is stored with every event that it concerns. */
const maxMessageLength = 300;

/** Where requests go, and the headers that say who sends them. */
export interface CloudLink {
  apiUrl: string;
  headers: Record<string, string>;
}

export interface CloudRequest {
  /** Null and undefined values are left out. */
  query?: Record<string, string | number | boolean | null | undefined>;
  /** With a body the request is a POST, else a GET. */
  body?: object;
  headers?: Record<string, string>;
  timeout?: Timeout;
  replySize?: keyof typeof maxReplyLengths;
  /** A reply over its bound counts as no body. Without this, its beginning is parsed. */
  wholeOrNothing?: boolean;
}

type CloudIdentity = Pick<CloudSettings, "organizationId" | "storeId" | "deviceId">;

export const buildCloudHeaders = (identity: CloudIdentity, token: string | null): Record<string, string> => ({
  "X-OrvelaPOS-Client-Version": appVersion,
  "X-OrvelaPOS-Protocol-Min": String(transportProtocol.minimum),
  "X-OrvelaPOS-Protocol-Max": String(transportProtocol.maximum),
  ...identityHeaders(identity, token),
});

export function identityHeaders(identity: CloudIdentity, token: string | null): Record<string, string> {
  const headers = {
    Authorization: token && `Bearer ${token}`,
    "X-OrvelaPOS-Organization-Id": identity.organizationId,
    "X-OrvelaPOS-Store-Id": identity.storeId,
    "X-OrvelaPOS-Device-Id": identity.deviceId,
  };
  return Object.fromEntries(Object.entries(headers).filter((header): header is [string, string] => Boolean(header[1])));
}

/** The link of the stored connection. A restored database may hold any address, so it is checked like a typed one. */
export async function storedLink(settings: CloudSettings): Promise<CloudLink> {
  const apiUrl = normalizeApiUrl(settings.apiUrl);
  if (!apiUrl) throw new Error("The cloud connection has no address");
  const token = await readStoredDeviceToken(settings);
  if (!token) throw new AppError("CLOUD_API_TOKEN_REQUIRED", "Token Cloud absent. Saisissez un code d’activation.");
  return { apiUrl, headers: buildCloudHeaders(settings, token) };
}

/** Resolves for every HTTP status, and rejects with a `NoReplyError` when no reply came. */
export async function cloudRequest(link: CloudLink, path: string, request: CloudRequest = {}): Promise<CloudReply> {
  const { query = {}, timeout = "small", replySize = "small" } = request;
  const url = new URL(buildCloudEndpointUrl(link.apiUrl, path));
  for (const [name, value] of Object.entries(query)) {
    if (value !== null && value !== undefined) url.searchParams.set(name, String(value));
  }
  const headers = { Accept: "application/json", ...link.headers, ...request.headers };
  const sent: RequestInit = request.body
    ? {
        method: "POST",
        headers: { ...headers, "Content-Type": "application/json" },
        body: JSON.stringify(request.body),
      }
    : { headers };
  return exchange(url, sent, timeout, async (response, onPiece) => {
    const { text, isCut } = await readBoundedText(response, maxReplyLengths[replySize], onPiece);
    const body = isCut && request.wholeOrNothing ? null : safeJsonObject(text);
    const message = stringValue(body?.message)?.slice(0, maxMessageLength) ?? null;
    return { status: response.status, isSuccess: response.ok, body, message };
  });
}
