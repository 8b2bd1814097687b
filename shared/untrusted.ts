// Readers for values that may have any form: stored documents, received events, the cloud's replies. None of them throws.
export type JsonObject = Record<string, unknown>;

export function isRecord(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export const recordOrEmpty = (value: unknown): JsonObject => (isRecord(value) ? value : {});

/** The value of a stored JSON text, or undefined when it can't be read. */
export function readJson(text: string | null | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function safeJsonObject(text: string | null): JsonObject | null {
  const value = readJson(text);
  return isRecord(value) ? value : null;
}

// For a field that may be missing: any other value gives null.

export const stringValue = (value: unknown): string | null => (typeof value === "string" && value.trim()) || null;

/** The text trimmed and cut to its limit; null when nothing is left of it. */
export function nullableText(value: unknown, maxLength: number): string | null {
  if (typeof value !== "string") return null;
  return value.trim().slice(0, maxLength) || null;
}

export const wholeNumber = (value: unknown): number | null =>
  typeof value === "number" && Number.isInteger(value) ? value : null;

/** A SHA-256 digest in lower case. */
export const hashValue = (value: unknown): string | null =>
  stringValue(value)
    ?.toLowerCase()
    .match(/^[0-9a-f]{64}$/)?.[0] ?? null;

// For a setting, which always has a value: any other value gives the fallback.

export function enumValue<const T extends string | number>(value: unknown, allowed: readonly T[], fallback: T): T {
  return allowed.find((one) => one === value) ?? fallback;
}

export function booleanValue(value: unknown, fallback: boolean): boolean {
  return typeof value === "boolean" ? value : fallback;
}

/** A whole number, clamped to the range. */
export function integerValue(value: unknown, fallback: number, { min, max }: { min: number; max: number }): number {
  if (typeof value !== "number" || !Number.isInteger(value)) return fallback;
  return Math.min(Math.max(value, min), max);
}
