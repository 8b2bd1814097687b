/** This order does not depend on the machine's locale, so that every workstation computes the same hash. */
export const compareCollated = new Intl.Collator("en").compare;

/**
 * Writes JSON with the properties of every object sorted, so that equal values give equal texts. Undefined properties
 * are left out; null is kept.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (typeof value !== "object" || value === null || value instanceof Date) return JSON.stringify(value) ?? "null";
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => compareCollated(one, other))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join(",")}}`;
}
