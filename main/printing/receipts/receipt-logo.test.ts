/*
 * These tests write real files below the data directory and check what `resolveReceiptLogoSrc`
 * makes of them: inline data, or null for a logo that can't be used. They cover the content and
 * size of the file, the ways a setting can point to it, and the rule for paths that look like a
 * shared folder.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { hugeBitmap, hugePng, png } from "../../../test/fixtures/images.ts";
import { nameHere } from "../../runtime/named-places.ts";
import { getDataDirectory, getProductImageDirectory } from "../../runtime/profile.ts";
import { resolveReceiptLogoSrc } from "./receipt-logo.ts";

/**
 * The first bytes of a JPEG file are enough here, because the type is read from the content. In
 * base64 they are `/9j/4A==`, the inline value expected below.
 */
const jpeg = Buffer.from([255, 216, 255, 224]);
const twoMebibytes = 2 * 1024 * 1024;

function logoFile(name: string, bytes: Uint8Array): string {
  const file = path.join(getProductImageDirectory(), name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, bytes);
  return file;
}

// The size limit is inclusive: 2,097,152 bytes pass and one more gives null. The padding follows a
// real PNG, so its header can still be read.
test.each([
  ["content over name.png", jpeg, "image/jpeg"],
  ["largest.png", Buffer.concat([png(""), Buffer.alloc(twoMebibytes - png("").length)]), "image/png"],
  ["too large.png", Buffer.alloc(twoMebibytes + 1), null],
  ["empty.png", Buffer.alloc(0), null],
  ["too many pixels.png", hugePng, null],
  ["another format.png", hugeBitmap, null],
  ["unknown.svg", Buffer.from("<svg/>"), null],
])("the file %s", async (name, bytes, type) => {
  const source = await resolveReceiptLogoSrc(logoFile(name, bytes));
  // When `type` is null, `&&` yields null, which is the expected result for the refused files.
  expect(source).toBe(type && `data:${type};base64,${bytes.toString("base64")}`);
});

test("a logo is found by its address, as inline data, or relative to the data directory when it came from the cloud", async () => {
  const file = logoFile("logo #1.jpg", jpeg);
  const inline = "data:image/jpeg;base64,/9j/4A==";
  // The `#` in the name would start a fragment in a plain URL. `pathToFileURL` escapes it, so the
  // address still leads to the whole name.
  for (const setting of [pathToFileURL(file).href, inline, path.relative(getDataDirectory(), file)]) {
    expect(await resolveReceiptLogoSrc(setting)).toBe(inline);
  }
  // The bare name is refused although such a file exists, because it is neither absolute nor the
  // file's path from the data directory.
  for (const setting of [null, `${file}.missing`, "logo #1.jpg", "https://example.com/logo.png"]) {
    expect(await resolveReceiptLogoSrc(setting)).toBeNull();
  }
});

test("a logo on another computer counts only where it was typed", async () => {
  const file = path.join(getDataDirectory(), "shared.jpg");
  writeFileSync(file, jpeg);
  // It begins as the path of a shared folder does.
  const shared = process.platform === "win32" ? `\\\\?\\${file}` : `/${file}`;
  // This check has to come before `nameHere`, which lifts the refusal for the same path. The file
  // is on this computer, so only the form of the path can be the cause.
  expect(await resolveReceiptLogoSrc(shared)).toBeNull();
  nameHere(shared);
  expect(await resolveReceiptLogoSrc(shared)).not.toBeNull();
});
