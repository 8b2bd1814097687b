/** This order does not depend on the machine's locale, so that every workstation computes the same hash. */
export const compareCollated = new Intl.Collator("en").compare;

/**
 * Writes JSON with the properties of every object sorted, so that equal values give equal texts. Undefined properties
 * are left out; null is kept.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (typeof value !== "object" || value === null || value instanceof Date) return JSON.stringify(value) ?? "null";
  let members = "";
  for (const [key, label] of sortedKeys(Object.keys(value))) {
    const member = (value as Record<string, unknown>)[key];
    if (member !== undefined) members += `${members ? "," : ""}${label}${canonicalJson(member)}`;
  }
  return `{${members}}`;
}

const maxRememberedShapes = 500;
const sortedByShape = new Map<string, [key: string, label: string][]>();

/** Collation is slow, and the rows of a table all have the same keys. */
function sortedKeys(keys: string[]) {
  const shape = JSON.stringify(keys);
  let sorted = sortedByShape.get(shape);
  if (!sorted) {
    if (sortedByShape.size >= maxRememberedShapes) sortedByShape.clear();
    sorted = keys.sort(compareCollated).map((key) => [key, `${JSON.stringify(key)}:`]);
    sortedByShape.set(shape, sorted);
  }
  return sorted;
}
