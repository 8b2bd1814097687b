// The key order must not depend on the locale, so that every workstation computes the same hash.
const { compare } = new Intl.Collator("en");

/**
 * The JSON text of a value with the members of every object in one order, so that equal values have equal texts.
 * A member without a value is left out; null stays.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (typeof value !== "object" || value === null || value instanceof Date) return JSON.stringify(value) ?? "null";
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => compare(one, other))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join(",")}}`;
}
