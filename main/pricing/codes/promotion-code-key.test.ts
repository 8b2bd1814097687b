/*
 * Checks the encryption of promotion codes and the life of the key file behind it. The first test
 * works with random keys in memory and alters a payload part by part. The second writes to the
 * real key path and clears the cached key before each reload, then looks at what is left in the
 * folder.
 */
import { randomBytes } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { hasModes, modeOf } from "../../../test/fixtures/file-system.ts";
import {
  decryptPromotionCode,
  encryptPromotionCode,
  getPromotionCodeCipherKeyPath,
  loadPromotionCodeKey,
  resetPromotionCodeCipherCache,
} from "./promotion-code-key.ts";

test("a code comes back only under its key and unchanged", () => {
  const key = randomBytes(32);
  const payload = encryptPromotionCode("ÉTÉ-ABCD-EFGH", key);
  expect(decryptPromotionCode(payload, key)).toBe("ÉTÉ-ABCD-EFGH");
  // The same text and key must give another payload each time, so payloads can't be compared to
  // find equal codes.
  expect(encryptPromotionCode("ÉTÉ-ABCD-EFGH", key)).not.toBe(payload);
  expect(() => decryptPromotionCode(payload, randomBytes(32))).toThrow();

  const [version, vector, tag = "", text] = payload.split(":");
  // A shortened tag must be refused, even though its remaining characters are right.
  expect(() => decryptPromotionCode([version, vector, tag.slice(0, 16), text].join(":"), key)).toThrow();
  for (const parts of [
    ["v2", vector, tag, text],
    [version, vector, tag],
  ]) {
    expect(() => decryptPromotionCode(parts.join(":"), key)).toThrow("Unsupported promotion code cipher payload.");
  }
});

test("the key is made once, and a damaged file is set aside", () => {
  const file = getPromotionCodeCipherKeyPath();
  // The reset is needed because the loaded key is kept while the path stays the same, and new file
  // content would go unread.
  const reload = (content: string) => {
    writeFileSync(file, content);
    resetPromotionCodeCipherCache();
    return loadPromotionCodeKey();
  };
  const key = loadPromotionCodeKey().toString("base64");
  expect(readFileSync(file, "utf8")).toBe(key);
  if (hasModes) expect(modeOf(file)).toBe(0o600);
  expect(reload(`${key}\n`).toString("base64")).toBe(key);

  const damaged = key.slice(0, 24);
  const replacement = reload(damaged).toString("base64");
  const folder = path.dirname(file);
  const files = readdirSync(folder).filter((name) => name.startsWith(path.basename(file)));
  // The key file's name begins the name of the file set aside, so it sorts first: the replacement,
  // then the damaged content.
  expect(files.sort().map((name) => readFileSync(path.join(folder, name), "utf8"))).toEqual([replacement, damaged]);
});
