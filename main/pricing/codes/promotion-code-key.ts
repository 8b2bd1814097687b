// The key under which promotion codes are kept, so that a copy of the database alone doesn't give them away.
import { randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { getDataDirectory } from "../../runtime/profile.ts";

const keyBytes = 32;
let loaded: { key: Buffer; file: string } | null = null;

export const getPromotionCodeCipherKeyPath = (): string =>
  process.env.ORVELA_POS_PROMOTION_CODE_KEY_PATH ?? path.join(getDataDirectory(), "promotion-code-encryption.key");

/** After a restore the file holds another key. */
export function resetPromotionCodeCipherCache(): void {
  loaded = null;
}

/** The workstation makes its key at the first use. */
export function loadPromotionCodeKey(): Buffer {
  const file = getPromotionCodeCipherKeyPath();
  if (loaded?.file !== file) loaded = { key: readKey(file) ?? makeKey(file), file };
  return loaded.key;
}

function readKey(file: string): Buffer | null {
  if (!existsSync(file)) return null;
  const key = Buffer.from(readFileSync(file, "utf8").trim(), "base64");
  return key.length === keyBytes ? key : null;
}

function makeKey(file: string): Buffer {
  const key = randomBytes(keyBytes);
  writeFileSync(file, key.toString("base64"), { mode: 0o600, flush: true });
  return key;
}
