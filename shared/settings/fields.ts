// Readers for untrusted documents. Each returns a valid value for any input.
export type JsonObject = Record<string, unknown>;

export function isRecord(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export const recordOrEmpty = (value: unknown): JsonObject => (isRecord(value) ? value : {});

export function enumValue<const T extends string | number>(value: unknown, allowed: readonly T[], fallback: T): T {
  return allowed.find((one) => one === value) ?? fallback;
}

export function booleanValue(value: unknown, fallback: boolean): boolean {
  return typeof value === "boolean" ? value : fallback;
}

/** Clamps a whole number to the range. Any other value gives the fallback. */
export function integerValue(value: unknown, fallback: number, { min, max }: { min: number; max: number }): number {
  if (typeof value !== "number" || !Number.isInteger(value)) return fallback;
  return Math.min(Math.max(value, min), max);
}

/** The text trimmed and cut to its limit; null when nothing is left of it. */
export function nullableText(value: unknown, maxLength: number): string | null {
  if (typeof value !== "string") return null;
  return value.trim().slice(0, maxLength) || null;
}

/** The value of a stored JSON text, or undefined when it can't be read. */
export function readJson(text: string | null | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
