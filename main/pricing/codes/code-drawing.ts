// What a promotion code looks like, and how new ones are drawn: SPRING-ABCD-EFGH, or ABCD-EFGH without a prefix.
import { randomBytes } from "node:crypto";
import { hashPromotionCode, normalizePromotionCode } from "./code-lookup.ts";

/** Without I, O, 0 and 1, which are misread on a coupon. Its 32 symbols divide a byte evenly. */
const safeAlphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
const maxPrefixLength = 12;

export interface DrawnCode {
  code: string;
  codeHash: string;
  codeMasked: string;
}

/** `isStored` says whether a lookup key is taken already, in whichever store. */
export function generatePromotionCodes(
  quantity: number,
  typedPrefix: string | null,
  isStored: (codeHash: string) => boolean,
): DrawnCode[] {
  const prefix = sanitizePromotionCodePrefix(typedPrefix ?? "");
  const drawn = new Map<string, DrawnCode>();
  while (drawn.size < quantity) {
    const code = [prefix, randomGroup(), randomGroup()].filter(Boolean).join("-");
    const codeHash = hashPromotionCode(code);
    if (!drawn.has(codeHash) && !isStored(codeHash))
      drawn.set(codeHash, { code, codeHash, codeMasked: maskPromotionCode(code) });
  }
  return [...drawn.values()];
}

const sanitizePromotionCodePrefix = (prefix: string): string =>
  normalizePromotionCode(prefix).slice(0, maxPrefixLength);

const randomGroup = (): string =>
  Array.from(randomBytes(4), (byte) => safeAlphabet[byte % safeAlphabet.length]).join("");

/** Enough to tell codes apart, never enough to use one. */
export function maskPromotionCode(code: string): string {
  const [first, ...others] = code.split("-").filter(Boolean);
  if (first === undefined) return "****";
  if (others.length === 0) return first.length > 4 ? `${first.slice(0, 4)}****` : first;
  // Without a prefix, the first and the last group would be the whole code.
  return others.length === 1 ? `****-${others[0]}` : `${first}-****-${others.at(-1)}`;
}
