import { isRecord } from "../../shared/untrusted.ts";

/**
 * Whether two JSON values are equal. It runs at every key press in the settings, so it compares by identity first and
 * never builds JSON text: they can hold a hundred images of half a megabyte.
 */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => isSameValue(item, b[index]));
  }
  return isRecord(a) && isRecord(b) && Object.keys({ ...a, ...b }).every((key) => isSameValue(a[key], b[key]));
}
