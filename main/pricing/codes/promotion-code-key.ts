// The key that encrypts promotion codes, so that a copy of the database alone does not reveal them.
import path from "node:path";
import { decryptText, encryptText, loadKeyFile } from "../../runtime/encryption.ts";
import { getDataDirectory } from "../../runtime/profile.ts";

let loaded: { key: Buffer; file: string } | null = null;

export const getPromotionCodeCipherKeyPath = (): string =>
  process.env.ORVELA_POS_PROMOTION_CODE_KEY_PATH ?? path.join(getDataDirectory(), "promotion-code-encryption.key");

/** After a restore the file holds another key. */
export function resetPromotionCodeCipherCache(): void {
  loaded = null;
}

/** Creates the key on first use. */
export function loadPromotionCodeKey(): Buffer {
  const file = getPromotionCodeCipherKeyPath();
  if (loaded?.file !== file) loaded = { key: loadKeyFile(file), file };
  return loaded.key;
}

export const encryptPromotionCode = encryptText;

export const decryptPromotionCode = (payload: string, key: Uint8Array): string =>
  decryptText(payload, key, "promotion code");
