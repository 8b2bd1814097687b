type Codes = readonly (string | null)[];

/**
 * The items whose SKU or barcode a typed or scanned text means: those with exactly this code, or else those whose code
 * differs from it in capitals alone, as after a scan with Caps Lock on. `isUnclear` when these have different codes.
 */
export function findByCode<Item>(items: readonly Item[], text: string, codesOf: (item: Item) => Codes) {
  const wanted = text.trim().toLowerCase();
  const alike = new Set(items.flatMap(codesOf).filter((code) => code !== null && code.toLowerCase() === wanted));
  const codes = alike.has(text.trim()) ? new Set([text.trim()]) : alike;
  return {
    found: wanted === "" ? [] : items.filter((item) => codesOf(item).some((code) => codes.has(code))),
    isUnclear: codes.size > 1,
  };
}
