/*
 * Asks for images through the fake desktop of a test shop, as the page would, and checks which
 * files the image scheme gives out. The files are written straight into the shop's data directory,
 * and the tests share one shop, so a logo setting saved by one remains for the next.
 */
import { writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { storeLogoAddress } from "../../shared/printing/receipt-logo.ts";
import { hugeBitmap, hugePng, png } from "../../test/fixtures/images.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { registerCatalogImageProtocol } from "./image-scheme.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  registerCatalogImageProtocol();
});
afterAll(() => shop.close());

test("shows the shop's images and nothing else", async () => {
  const folder = path.join(shop.dataDirectory, "data", "product-images");
  // The accent, the space and the capital extension test the decoding of the address and the
  // choice of the type: ".JPG" must give image/jpeg.
  writeFileSync(path.join(folder, "café 1.JPG"), png("picture"));
  const address = (file: string) => `orvela-pos-image://local/${encodeURIComponent(file)}`;
  const shown = await shop.desktop.image(address("product-images/café 1.JPG"));
  expect(shown).toMatchObject({ status: 200, headers: { "content-type": "image/jpeg" } });
  expect(shown.body).toEqual(png("picture"));
  writeFileSync(path.join(folder, "huge.png"), hugePng);
  writeFileSync(path.join(folder, "bitmap.png"), hugeBitmap);
  // The first two files exist but hold pictures too large to draw. The rest leave the folder, name
  // a folder, name nothing or don't exist.
  const refused = [
    "product-images/huge.png",
    "product-images/bitmap.png",
    "product-images/../orvela-pos.db",
    "/etc/hostname",
    "product-images",
    "",
    "product-images/no.png",
  ];
  for (const file of refused) expect(await shop.desktop.image(address(file)), file).toMatchObject({ status: 404 });
  // The last escape is cut short, so decoding throws, which must end in the ordinary refusal.
  expect(await shop.desktop.image("orvela-pos-image://local/%E0%A4%A")).toMatchObject({
    body: "Image catalogue introuvable.",
  });
});

test("shows the saved logo of the store, if it is an image", async () => {
  const file = path.join(shop.dataDirectory, "logo");
  const askForLogo = async (content: string) => {
    writeFileSync(file, content);
    return shop.desktop.image(storeLogoAddress);
  };
  // The file is already a picture, but the settings don't name it yet.
  expect(await askForLogo("GIF89a picture")).toMatchObject({ status: 404 });

  await shop.request("settings:update", { token: shop.token, settings: { logoPath: file } });
  const shown = await askForLogo("GIF89a picture");
  expect(shown).toMatchObject({ status: 200, headers: { "content-type": "image/gif" } });
  expect(String(shown.body)).toBe("GIF89a picture");
  // The path is still the saved one; the content is checked anew at each request.
  expect(await askForLogo("a secret")).toMatchObject({ status: 404 });
  // The address still begins as the logo's, so the added path is ignored and the saved file, now
  // no image, is refused.
  expect(await shop.desktop.image(storeLogoAddress + encodeURIComponent(file))).toMatchObject({ status: 404 });
});

test("a logo on another computer, which a restored backup names, is shown once the same path is typed", async () => {
  const file = path.join(shop.dataDirectory, "shared.png");
  writeFileSync(file, png("shared"));
  // It begins as the path of a shared folder does.
  const logoPath = process.platform === "win32" ? `\\\\?\\${file}` : `/${file}`;
  // Written past the settings operation, as a restored backup would bring it. Until a user saves
  // the path here, the settings show null and the logo is refused.
  getDatabaseClient().update("CompanySettings", {}, { logoPath });
  const settings = () => shop.request("settings:get", { token: shop.token });
  expect([(await settings()).logoPath, (await shop.desktop.image(storeLogoAddress)).status]).toEqual([null, 404]);
  await shop.request("settings:update", { token: shop.token, settings: { logoPath } });
  expect([(await settings()).logoPath, (await shop.desktop.image(storeLogoAddress)).status]).toEqual([logoPath, 200]);
});
