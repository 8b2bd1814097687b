import { fingerprintSensitiveValue } from "./technical-log.ts";

const requestKeys = new Set(["idempotencykey", "clientrequestid"]);

/**
 * Fingerprints the idempotency key of a request, so that log entries of retries can be matched without logging the key.
 */
export function operationFingerprint(payload: unknown): string | null {
  return search(payload, 0) ?? null;
}

// Returns undefined if no key was found, and null if the key is not a usable text.
function search(value: unknown, depth: number): string | null | undefined {
  if (typeof value !== "object" || value === null || depth > 3) return undefined;
  for (const [key, entry] of Object.entries(value)) {
    if (requestKeys.has(key.replace(/[^A-Za-z0-9]/g, "").toLowerCase())) return fingerprintSensitiveValue(entry);
    const found = search(entry, depth + 1);
    if (found !== undefined) return found;
  }
  return undefined;
}
