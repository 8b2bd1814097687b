import { fingerprintSensitiveValue } from "./technical-log.ts";

const requestKeys = new Set(["idempotencykey", "clientrequestid"]);

/** Ties a log entry to the request that the till repeats, without writing its key down. */
export function operationFingerprint(payload: unknown): string | null {
  return search(payload, 0) ?? null;
}

// undefined: not found, go on; null: found, but no usable text.
function search(value: unknown, depth: number): string | null | undefined {
  if (typeof value !== "object" || value === null || depth > 3) return undefined;
  for (const [key, entry] of Object.entries(value)) {
    if (requestKeys.has(key.replace(/[^A-Za-z0-9]/g, "").toLowerCase())) return fingerprintSensitiveValue(entry);
    const found = search(entry, depth + 1);
    if (found !== undefined) return found;
  }
  return undefined;
}
