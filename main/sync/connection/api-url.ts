import { AppError } from "../../runtime/errors.ts";

const localHosts = ["localhost", "127.0.0.1", "[::1]"];

/** Checks a typed address and returns it without trailing slashes. A blank one is null. */
export function normalizeApiUrl(typed: string | null): string | null {
  const text = typed?.trim();
  if (!text) return null;
  const url = parseHttpUrl(text);
  if (!url) throw new AppError("CLOUD_API_URL_INVALID", "URL API Cloud invalide.");
  if (url.protocol === "http:" && !isLocal(url)) {
    throw new AppError("CLOUD_API_URL_INSECURE", "HTTPS est obligatoire pour une API Cloud distante.");
  }
  return text.replace(/\/+$/, "");
}

/** Typed again, the same address may begin with a capital letter. */
export const isSameAddress = (one: string | null, other: string | null): boolean =>
  one !== null && other !== null && URL.parse(one)?.href === URL.parse(other)?.href;

const isLocal = ({ hostname }: URL) => localHosts.includes(hostname);

/** Reads where the cloud wants a file put or fetched. Only a cloud on this computer may name an address without https. */
export function readStorageUrl(apiUrl: string, named: unknown): string | null {
  const url = typeof named === "string" ? parseHttpUrl(named) : null;
  return url && (url.protocol === "https:" || isLocal(new URL(apiUrl))) ? url.href : null;
}

export function parseHttpUrl(text: string): URL | null {
  const url = URL.parse(text);
  return url?.protocol === "http:" || url?.protocol === "https:" ? url : null;
}

/** The form for logs: an address may carry credentials before its host or in its path. */
export function maskApiUrl(apiUrl: string | null): string | null {
  if (!apiUrl) return null;
  const url = URL.parse(apiUrl);
  return url ? `${url.protocol}//${url.host}` : "[URL_INVALID]";
}

/** The path of the address stays in front, but is not repeated: "/api" and "/api/health" give "/api/health". */
export function buildCloudEndpointUrl(apiUrl: string, endpoint: string): string {
  const url = new URL(apiUrl);
  const base = url.pathname.replace(/\/+$/, "");
  const path = endpoint.replace(/^\/*/, "/");
  url.pathname = `${path}/`.startsWith(`${base}/`) ? path : base + path;
  url.search = "";
  url.hash = "";
  return url.href;
}
