// The key that encrypts promotion codes, so that a copy of the database alone does not reveal them.
import { randomBytes, randomUUID } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { durableRename, durableWrite } from "../../runtime/files.ts";
import { ensureRuntimeDirectories, getDataDirectory } from "../../runtime/profile.ts";

const keyBytes = 32;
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
  if (loaded?.file !== file) loaded = { key: readKey(file) ?? makeKey(file), file };
  return loaded.key;
}

function readKey(file: string): Buffer | null {
  if (!existsSync(file)) return null;
  const key = Buffer.from(readFileSync(file, "utf8").trim(), "base64");
  return key.length === keyBytes ? key : null;
}

function makeKey(file: string): Buffer {
  ensureRuntimeDirectories();
  // A damaged file may still be repaired by hand, and nothing else reveals the codes made under it.
  if (existsSync(file)) durableRename(file, `${file}.damaged-${randomUUID()}`);
  const key = randomBytes(keyBytes);
  durableWrite(file, key.toString("base64"), 0o600);
  return key;
}
