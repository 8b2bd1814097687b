// A new till joins a shop from its first-start screen.
import { afterAll, beforeAll, expect, test } from "vitest";
import { startTestCloud, type TestCloud } from "../cloud/cloud.ts";
import { type IssuingTill, openIssuingTill } from "../cloud/issuing-till.ts";
import type * as products from "../fixtures/products.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import { button, errorLine, field, goTo, isUncovered, openSignedOutPage, row, signIn, waitForText } from "./page.ts";

/**
 * Runs a test cloud, a till that already belongs to a shop and can issue codes, and a second,
 * separate shop that joins with such a code. The product is inserted on the first till only, so
 * its row on the second shows that the data came through the cloud.
 */
let cloud: TestCloud;
let owner: IssuingTill;
let shop: TestShop;
beforeAll(async () => {
  cloud = await startTestCloud();
  // Both need time to start but not each other, so they open together once the cloud runs.
  [owner, shop] = await Promise.all([openIssuingTill(cloud, ["products.read"]), openTestShop()]);
});
afterAll(() => Promise.all([shop.close(), owner.close(), cloud.stop()]));

test("a mistyped code is corrected, and the shop's user signs in to the shop's products", async () => {
  await owner
    .module<typeof products>(new URL("../fixtures/products.ts", import.meta.url))
    .insertProduct({ name: "Thé" });
  const { apiUrl, activationCode, deviceName } = await owner.issueCode();
  await openSignedOutPage(shop, { touch: true, size: { width: 1024, height: 600 } });
  await button("Connecter à un magasin existant").click();
  await field("URL API Cloud").fill(apiUrl);
  // The code without its last character stands for a typing mistake.
  await field("Code d’activation").fill(activationCode.slice(0, -1));
  await field("Nom de ce poste").fill(deviceName);
  await button("Activer et synchroniser").click();
  await waitForText("Code d’activation invalide ou expiré.");
  // On this small touch screen the message must also be visible, not just present.
  await expect.poll(() => isUncovered(errorLine())).toBe(true);

  // Only the code is typed again, so the other fields must have kept their values.
  await field("Code d’activation").fill(activationCode);
  await button("Activer et synchroniser").click();
  await signIn("awa");
  await goTo("/products");
  await row("Thé").waitFor();
});
