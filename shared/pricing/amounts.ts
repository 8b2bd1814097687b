// Money is whole cents and rates are basis points: 10000 bps is the whole amount.
export const wholeBps = 10000;

export const sumCents = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);

/** Adds up one field of the rows. */
export const sumOf = <Field extends string>(rows: readonly Record<Field, number>[], field: Field): number =>
  rows.reduce((sum, row) => sum + row[field], 0);

/** With a point and two decimals, in every language. It also turns basis points into a percentage. */
export const decimalFromCents = (cents: number): string => (cents / 100).toFixed(2);

export const clamp = (value: number, minimum: number, maximum: number): number =>
  Math.min(Math.max(value, minimum), maximum);

/** The share of an amount, exact and rounded once, halves upward. */
export function applyBps(amountCents: number, rateBps: number): number {
  // Split the amount first, because amount times rate could exceed the safe integers.
  const whole = Math.floor(amountCents / wholeBps);
  const rest = amountCents - whole * wholeBps;
  return whole * rateBps + Math.floor((rest * rateBps + wholeBps / 2) / wholeBps);
}

/**
 * Spreads a total over lines in proportion to their bases; the last line takes what rounding leaves.
 * The division comes first and in floating point (15 / 22 × 11 gives 7). Keep it so: recorded sales were split this way.
 */
export function allocateCents(totalCents: number, bases: readonly number[]): number[] {
  const sum = sumCents(bases);
  if (totalCents <= 0 || sum <= 0) return bases.map(() => 0);
  const shares = bases.slice(0, -1).map((base) => Math.round((base / sum) * totalCents));
  return [...shares, totalCents - sumCents(shares)];
}

/** `allocateCents` for discounts: no line's share is negative or larger than the line. */
export function allocateDiscount(discountCents: number, bases: readonly number[]): number[] {
  const shares = allocateCents(discountCents, bases).map((share, line) => clamp(share, 0, bases[line] ?? 0));
  let missing = Math.max(0, discountCents) - sumCents(shares);
  for (let line = shares.length - 1; line >= 0 && missing !== 0; line--) {
    const share = shares[line] ?? 0;
    const corrected = clamp(share + missing, 0, bases[line] ?? 0);
    shares[line] = corrected;
    missing -= corrected - share;
  }
  return shares;
}
