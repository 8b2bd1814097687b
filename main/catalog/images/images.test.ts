/*
 * Runs saving, replacing and reconciling against real files, with a small callback in place of the
 * database write. Before each test the leftovers are aged and reconciled against an empty list of
 * references, which is why tests can compare the whole folder with the files they made. The helper
 * stored goes through withCatalogImageChanges itself, so its files have the names that
 * reconciliation recognises.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, expect, test } from "vitest";
import { hugePng, png, pngDataUrl } from "../../../test/fixtures/images.ts";
import { getDataDirectory, getProductImageDirectory } from "../../runtime/profile.ts";
import { type CatalogImageChange, decodeImage, withCatalogImageChanges } from "./image-changes.ts";
import { isManagedCatalogImagePath, reconcileCatalogImages } from "./image-files.ts";

/**
 * Replaces the first match, the one in the media type, so each image stored here also shows that
 * capitals are accepted.
 */
const image = pngDataUrl("picture").replace("png", "PNG");
const folder = () => getProductImageDirectory();
const names = () => readdirSync(folder());

beforeEach(() => {
  mkdirSync(folder(), { recursive: true });
  // A modification time of 0 puts files past the one-day grace period. Without it, reconciliation
  // would keep the images of the test before.
  for (const name of names()) utimesSync(path.join(folder(), name), 0, 0);
  return reconcileCatalogImages([]);
});

/** An image that the database already has. */
async function stored(scope: CatalogImageChange["scope"] = "product"): Promise<string> {
  // The callback returns the paths it receives, so they become the result. A data URL gives a
  // string, hence the cast below.
  const [imagePath] = await withCatalogImageChanges([{ imageData: image, scope }], (paths) => paths);
  return imagePath as string;
}
const fileOf = (storedPath: string) => path.join(getDataDirectory(), storedPath);

test("a new image becomes a file of the managed folder", async () => {
  const imagePath = await stored("variant");
  expect(imagePath).toMatch(/^product-images\/variant-\d+-[0-9a-f-]{36}\.png$/);
  expect(readFileSync(fileOf(imagePath))).toEqual(png("picture"));
  expect(isManagedCatalogImagePath(imagePath)).toBe(true);
  // Starts with the image folder but resolves to a file beside it, so comparing the text alone
  // would not do.
  expect(isManagedCatalogImagePath("product-images/../orvela.db")).toBe(false);
});

test("which images are taken", () => {
  // Each \0 adds one byte to the size of an image without text, which brings the file to exactly
  // the wanted count.
  const ofBytes = (count: number) => pngDataUrl("\0".repeat(count - png("").length));
  // The content is still a PNG: the extension follows the declared type.
  expect(decodeImage(ofBytes(100).replace("png", "JPEG")).extension).toBe("jpg");
  // 5 × 1024 × 1024 bytes is the last accepted size; one byte more is refused below.
  expect(decodeImage(ofBytes(5_242_880)).buffer).toHaveLength(5_242_880);
  expect(() => decodeImage(ofBytes(5_242_881))).toThrow("Image trop lourde. Limite: 5 Mo.");
  const huge = `data:image/png;base64,${hugePng.toString("base64")}`;
  expect(() => decodeImage(huge)).toThrow("Image trop grande. Limite: 52 millions de pixels.");
  // In turn: a type that is not listed, a line break in the payload, a listed type with
  // unrecognised content, and two texts that are no data URLs.
  for (const text of [
    "data:image/svg+xml;base64,AAAA",
    "data:image/png;base64,AA\nAA",
    "data:image/png;base64,Qk0=",
    "/etc/passwd",
    "",
  ]) {
    expect(() => decodeImage(text)).toThrow("Format image invalide.");
  }
});

test("absent keeps, null removes, a new image replaces; old files go after the write", async () => {
  const [kept, removed, replaced] = [await stored(), await stored(), await stored()];
  const changes: CatalogImageChange[] = [
    { scope: "product", currentPath: kept },
    { imageData: null, scope: "variant", currentPath: removed },
    { imageData: image, scope: "variant", currentPath: replaced },
  ];
  const next = await withCatalogImageChanges(changes, (paths) => {
    // Runs during the write, when the old files must still exist in case it fails.
    expect(existsSync(fileOf(removed)) && existsSync(fileOf(replaced))).toBe(true);
    return paths;
  });
  expect(next).toEqual([undefined, null, expect.stringContaining("variant-")]);
  expect(names().sort()).toEqual([kept, next[2] as string].map((stored) => path.basename(stored)).sort());
});

test("a failed write or image leaves everything as it was", async () => {
  const current = await stored();
  const change: CatalogImageChange = { imageData: image, scope: "product", currentPath: current };
  const refuse = () => {
    throw new Error("refused");
  };
  await expect(withCatalogImageChanges([change], refuse)).rejects.toThrow("refused");
  // The first image is already published when the second is refused, so this covers the cleanup in
  // stageAll. The message shows that refuse was not reached.
  await expect(withCatalogImageChanges([change, { ...change, imageData: "text" }], refuse)).rejects.toThrow("Format");
  expect(names()).toEqual([path.basename(current)]);
});

test("a file outside the folder is never deleted", async () => {
  const foreign = path.join(getDataDirectory(), "photo.png");
  writeFileSync(foreign, "mine");
  await withCatalogImageChanges([{ imageData: null, scope: "product", currentPath: foreign }], () => null);
  expect(existsSync(foreign)).toBe(true);
});

test("old files that nothing refers to go at the next start", async () => {
  const [used, orphan, young] = [await stored(), await stored(), await stored()];
  writeFileSync(path.join(folder(), ".catalog-image-12ab.tmp"), "");
  // Fits neither file name pattern, so the cleanup before each test would leave it too. Tests that
  // compare the whole folder therefore stand above this one.
  writeFileSync(path.join(folder(), "readme.txt"), "");
  for (const name of names()) {
    // One hour on either side of the grace period of a day.
    const hours = name === path.basename(young) ? 23 : 25;
    const time = Date.now() / 1000 - hours * 3600;
    utimesSync(path.join(folder(), name), time, time);
  }
  // As a shop restored from Windows may have stored it.
  const storedPath = `product-images\\${path.basename(used).toUpperCase()}`;
  // The four scanned are the three images and the temporary file. The orphan and the temporary
  // file go; the used image stays despite its backslash and capitals, and the young one because of
  // its age.
  const counts = await reconcileCatalogImages([storedPath, null]);
  expect(counts).toEqual({ scanned: 4, removed: 2, retained: 2 });
  expect(existsSync(fileOf(orphan))).toBe(false);
  expect(names()).toContain("readme.txt");
});
