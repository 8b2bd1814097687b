/** Reads a revision or an aggregate version, which travel as digits of any length. Anything else gives null. */
export const parseRevision = (text: unknown): bigint | null =>
  typeof text === "string" && /^\d+$/.test(text) ? BigInt(text) : null;

/** The same, written again without leading zeros. */
export const canonicalRevision = (text: unknown): string | null => parseRevision(text)?.toString() ?? null;
