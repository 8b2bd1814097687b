// Activation codes and the store's devices, end to end against the tests' cloud.
import { expect, test } from "vitest";
import type { TestCloud } from "../cloud/cloud.ts";
import { connectShopForEachTest } from "../cloud/connected-shop.ts";
import { addUserWith, giveRootCredentials } from "../fixtures/users.ts";
import type { TestShop } from "../shop.ts";
import {
  button,
  checkbox,
  dialog,
  field,
  holdReplies,
  openSignedInPage,
  page,
  pressTwice,
  row,
  rows,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";

let shop: TestShop;
let cloud: TestCloud;
connectShopForEachTest([], (ready) => {
  ({ shop, cloud } = ready);
});

/**
 * Counts in the cloud's own store, so a revocation shown on the page but never carried out there
 * wouldn't pass.
 */
const revokedGrants = () => [...cloud.store.grants.values()].filter(({ revokedAt }) => revokedAt).length;

test("a code is shown whole only once, and can be revoked", async () => {
  const { id } = addUserWith("awa", ["sales.read"]);
  await openSignedInPage(shop, { path: "/stores" });
  await waitForText("Aucun code");
  await field("Nom d’utilisateur").selectOption(id);
  // A date in the past is refused. Emptying the field afterwards is accepted, so a code needs no
  // expiry date.
  await field("Expiration").fill("2001-03-01T14:30");
  await button("Générer").click();
  await waitForText("La date d’expiration doit être future.");

  await field("Expiration").fill("");
  await button("Générer").click();
  // Has to be read while this dialog is open, because the code is nowhere on the page once it
  // closes.
  const plainCode = await dialog("Code généré").locator("code").innerText();
  await waitForToast("Code d’activation généré.");
  // The browser lets a page read the clipboard only with this permission, which the comparison
  // below depends on.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  await button("Copier").click();
  await waitForToast("Code copié.");
  expect(await page.evaluate("navigator.clipboard.readText()")).toBe(plainCode);
  await page.keyboard.press("Escape");
  await row("Actif").waitFor();
  // Searches the whole HTML and not just the visible text, so a code left in an attribute or a
  // hidden element would be found too.
  expect(await page.content()).not.toContain(plainCode);

  await button("Révoquer").click();
  await button("Révoquer", dialog()).click();
  await row("Révoqué").waitFor();
  expect(await button("Révoquer").count()).toBe(0);
  expect(revokedGrants()).toBe(1);
});

test("a code that can't be revoked any more, since a new till has used it, is shown as used", async () => {
  const { id: userId } = addUserWith("awa", ["sales.read"]);
  await shop.request("activationCodes:generate", { token: shop.token, input: { userId } });
  await openSignedInPage(shop, { path: "/stores" });
  // These replies stay held to the end of the test, so the page can't learn through them that the
  // code was used before the revocation is confirmed.
  holdReplies("cloudApi:getNewsRevision");
  await button("Révoquer").click();
  // The order is the point: the dialog is already open when the cloud marks the code as used, so
  // the confirmation reaches a code that has changed in between.
  for (const grant of cloud.store.grants.values()) grant.usedAt = new Date().toISOString();
  await button("Révoquer", dialog()).click();
  await waitForText(/^Ce code a déjà été utilisé/);
  await row("Utilisé").waitFor();
});

test("the codes of a record are blocked only once the cloud confirms it", async () => {
  giveRootCredentials();
  const { id: userId } = addUserWith("Aïcha", ["sales.read"]);
  await shop.request("activationCodes:generate", { token: shop.token, input: { userId } });
  await openSignedInPage(shop, { path: "/users" });
  await button("Appareils connectés").click();
  // Holding the device list keeps the loading message on screen long enough to be checked; once
  // released, the records can be searched.
  const release = holdReplies("storeDevices:list");
  await button("Fiches d’activation").click();
  await waitForText("Chargement des appareils...");
  release();
  // Search ignores case and accents, as “aicha” finds “Aïcha”.
  await searchField().fill("aicha");
  await waitForText("Fiches affichées : 1");

  async function block() {
    await button(/^Bloquer l’activation de/).click();
    await button("Bloquer les codes").click();
  }
  cloud.isOffline = true;
  await block();
  // The failed attempt must not show the codes as blocked. Its button has to remain, because the
  // same steps are repeated once the network is back.
  await waitForText("Le serveur Cloud est injoignable ou ne répond pas à temps.");
  cloud.isOffline = false;
  await block();
  await row("Blocage Cloud confirmé").waitFor();
  // After the cloud's confirmation no action is left on the record, and the single code generated
  // above is the one revoked.
  expect(await rows().getByRole("button").count()).toBe(0);
  expect(revokedGrants()).toBe(1);
});

test("a right is taken from another installation, but not over somebody else's change", async () => {
  const other = cloud.store.addDevice({ name: "Entrée", capabilities: ["sync:read", "sync:write:administration"] });
  await openSignedInPage(shop, { path: "/users", touch: true });
  await button("Appareils connectés").click();
  // The till's own rights can't be changed from itself, which is why the test works on a second
  // device.
  expect(await button("Gérer les autorisations", row("Ce poste")).isDisabled()).toBe(true);

  async function takeUsersRight() {
    await button("Gérer les autorisations", row("Entrée")).click();
    await checkbox(/^Envoyer les utilisateurs/).uncheck();
    await field("Motif (facultatif)").fill(" Poste prêté ");
    // A double press on the check must not run on into the confirmation: the summary awaited next
    // is still in the dialog, and confirming takes a click of its own.
    await pressTwice(button("Vérifier les modifications"), button("Confirmer les autorisations"));
    await waitForText("Ancien droit combiné : utilisateurs et configuration", dialog());
    await button("Confirmer les autorisations").click();
  }
  // Changes the rights in the cloud after the page has loaded its list, as another administrator
  // would. The page now works from an outdated copy, so its first attempt is refused.
  other.capabilities = [...other.capabilities, "sync:write:operations"];
  await takeUsersRight();
  await waitForText("Les autorisations ont changé. Actualisez avant de réessayer.", dialog());
  await button("Actualiser les appareils").click();
  await takeUsersRight();
  await waitForText("Les autorisations de « Entrée » ont été confirmées par le Cloud.");
  // The old combined right covered users and configuration. Taking users away turns
  // sync:write:administration into sync:write:configuration, and the operations right added
  // meanwhile survives. Sorting a copy makes the order irrelevant.
  expect(other.capabilities.toSorted()).toEqual(["sync:read", "sync:write:configuration", "sync:write:operations"]);

  await button("Détails de Entrée").click();
  await page.getByText("Dernières modifications des autorisations").click();
  await waitForText("Motif (facultatif) : Poste prêté");
});
