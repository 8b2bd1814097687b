// How the purchase pages read what is typed. Other pages have rules of their own.
import { readCents } from "../../shell/format.ts";

export const normalizeSearch = (text: string | null): string => (text ?? "").trim().toLowerCase();

/** Digits only, above zero; null for anything else. */
export function parsePositiveInteger(text: string): number | null {
  const value = /^\d+$/.test(text.trim()) ? Number(text) : 0;
  return value > 0 && Number.isSafeInteger(value) ? value : null;
}

/** "12,5" gives 1250 cents. Zero is a cost; ".5", "1.234" and "1 000" are none. */
export const parseCostCents = (text: string): number | null => readCents(text.trim());

export const parseOptionalCostCents = (text: string): number | null => (text.trim() === "" ? 0 : parseCostCents(text));
