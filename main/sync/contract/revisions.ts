/** Reads a revision or an aggregate version, which travel as digits of any length. Anything else gives null. */
export const parseRevision = (text: unknown): bigint | null =>
  typeof text === "string" && /^\d+$/.test(text) ? BigInt(text) : null;

/** The same, written again without leading zeros. */
export const canonicalRevision = (text: unknown): string | null => parseRevision(text)?.toString() ?? null;

/** Proofs accept only the usual form of a number: no leading zeros. */
export const strictRevision = (text: unknown): bigint | null =>
  canonicalRevision(text) === text ? parseRevision(text) : null;

/** The same without 0, which stands for "none yet". */
export const positiveRevision = (text: unknown): bigint | null => strictRevision(text) || null;
