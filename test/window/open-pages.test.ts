// What an open page shows while other tills, or this one in the background, change it. `open-forms.test.ts` has its forms.
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { allPermissionKeys, type PermissionKey } from "../../shared/access/permission-catalog.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { announceNews } from "../fixtures/news.ts";
import { insertProduct } from "../fixtures/products.ts";
import { insertOutboxRow } from "../fixtures/sync-rows.ts";
import { addRole, addUserWith, openSession } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  expectCard,
  field,
  goTo,
  link,
  openSignedInPage,
  page,
  rows,
  searchField,
  sidePanel,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * The two tests share this shop. They change data while a page is open, straight in the database,
 * through a fixture or by a request with another session, then call `announceNews()` and wait for
 * the page to show the result. The page itself is never reloaded by a test.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * This is the function and not a client, so `db()` asks for the client only when a test runs,
 * after `beforeAll` has opened the shop.
 */
const db = getDatabaseClient;

test("a last page that others have emptied turns back to the one before", async () => {
  // With "Client 20" there are 11 customers at ten to a page, so one stands alone on page 2.
  // Whichever it is, ten active ones are left after the update below.
  for (let number = 10; number < 20; number++) insertCustomer({ name: `Client ${number}` });
  const { id: customerId } = insertCustomer({ name: "Client 20" });
  await openSignedInPage(shop, { path: "/customers", touch: false });
  await button(/^Filtres/).click();
  // Without this filter the deactivated customer would stay in the list, and the last page would
  // not become empty.
  await field("Statut").selectOption("Actifs");
  await button("Suivant").click();
  await expectCard("Base clients", "11 à 11 sur 11");
  db().update("Customer", { id: customerId }, { active: false });
  announceNews();
  await expectCard("Base clients", "1 à 10 sur 10");

  // 26 failed rows at 25 to a page leave a single one on page 2. Once it is SYNCED it no longer
  // matches "Échec", and a page that did not turn back would show no rows.
  for (let count = 0; count < 25; count++) insertOutboxRow({ status: "FAILED" });
  const { id: eventId } = insertOutboxRow({ status: "FAILED" });
  await goTo("/api-cloud");
  await button(/^Entrées & sorties/).click();
  await button("Échec").click();
  await button("Suivant").click();
  await expect.poll(() => rows().count()).toBe(1);
  db().update("SyncOutbox", { id: eventId }, { status: "SYNCED" });
  announceNews();
  await expect.poll(() => rows().count()).toBe(25);
});

test("what is open stays when another till adds to its list, or takes it from there", async () => {
  // This session is separate from the one the page signs in with, and plays the other till.
  const token = openSession();
  const { id: supplierId } = await shop.request("suppliers:create", { token, supplier: { name: "Grossiste" } });
  function order(name: string) {
    const items = [{ productId: insertProduct({ name }).id, quantityOrdered: 12, unitCostCents: 100 }];
    return shop.request("purchases:create", { token, purchase: { supplierId, items } });
  }
  const sugar = await order("Sucre");
  await openSignedInPage(shop, { path: "/purchases", permissions: allPermissionKeys, touch: false });
  await waitForText("Sucre", sidePanel());
  await order("Farine");
  announceNews();
  // Two rows prove that the list has taken in the new order. Without this wait, the check for
  // "Sucre" could pass on the old content.
  await expect.poll(() => rows().count()).toBe(2);
  await waitForText("Sucre", sidePanel());
  // "Sucre" comes last on purpose: it must be the open purchase when it is received below.
  for (const name of ["Farine", "Sucre"]) {
    await searchField().fill(name);
    await searchField().press("Enter");
    await waitForText(name, sidePanel());
  }
  // All 12 ordered units are received, so nothing is left to receive and the button has to go.
  const items = sugar.items.map(({ id }) => ({ purchaseItemId: id, quantityReceived: 12 }));
  await shop.request("purchases:receive", { token, receipt: { purchaseId: sugar.id, items } });
  announceNews();
  await button("Réceptionner stock").waitFor({ state: "detached" });
  await waitForText("Sucre", sidePanel());

  await goTo("/suppliers");
  await button("Filtres").click();
  await button(/^Actifs/).click();
  await waitForText("Grossiste", sidePanel());
  await shop.request("suppliers:setActive", { token, supplierId, isActive: false });
  announceNews();
  // The supplier has left the filtered list, yet the panel keeps it open and now offers the
  // opposite action.
  await waitForText("Aucun résultat fournisseur");
  await button("Réactiver", sidePanel()).waitFor();

  await goTo("/stores");
  const user = field(/^Nom d’utilisateur/);
  // The options of a closed select do not count as visible, so this waits only until the option
  // exists.
  const offered = (name: string) => page.getByRole("option", { name }).waitFor({ state: "attached" });
  await offered("employee");
  const chosen = await user.inputValue();
  // "aaron" sorts before "employee", so a field that fell back on the first of the sorted names
  // would change its value.
  addUserWith("aaron", ["pos.access"]);
  announceNews();
  await offered("aaron");
  expect(await user.inputValue()).toBe(chosen);

  const role = addRole("Renfort", []);
  await goTo("/users");
  await button("Rôles & permissions").click();
  await page.locator(".record", { hasText: "Renfort" }).click();
  await field("Nom du rôle").fill("Renfort du samedi");
  await shop.request("roles:delete", { token, roleId: role.id });
  announceNews();
  // The message proves that the page knows of the deletion. Only then does it mean something that
  // the typed name is still there.
  await waitForText("Élément introuvable.");
  expect(await field("Nom du rôle").inputValue()).toBe("Renfort du samedi");
});

test("the menu, the pages and the buttons follow the role, and wait for what is being typed", async () => {
  const token = openSession();
  const supplier = await shop.request("suppliers:create", { token, supplier: { name: "Minoterie" } });
  const items = [{ productId: insertProduct({ name: "Maïs" }).id, quantityOrdered: 5, unitCostCents: 100 }];
  await shop.request("purchases:create", { token, purchase: { supplierId: supplier.id, items } });
  const { id: userId, roleId } = addUserWith("afi", ["purchases.read", "purchases.receive"]);
  // The list given replaces the role's permissions and does not add to them, so a permission left
  // out is taken away.
  async function allow(...permissionKeys: PermissionKey[]) {
    await shop.request("roles:updatePermissions", { token, roleId: String(roleId), permissionKeys });
    announceNews();
  }

  await openSignedInPage(shop, { path: "/purchases", username: "afi", touch: false });
  await button("Réceptionner stock").click();
  await field("Quantité à recevoir Maïs").fill("3");
  await allow("purchases.read", "customers.read");
  const warning = page.getByText("Ce que vous avez saisi ici sera peut-être refusé.");
  await warning.waitFor();
  expect(await field("Quantité à recevoir Maïs").inputValue()).toBe("3");
  await button("Annuler la saisie").click();
  // The new menu entry shows that the role has been applied. `count()` below does not wait, so it
  // needs this first.
  await link("Clients").waitFor();
  await warning.waitFor({ state: "detached" });
  expect(await button("Réceptionner stock").count()).toBe(0);

  // The page is still on "/purchases", which the role may no longer read. When the permission
  // returns below, the content must come back without any navigation.
  await allow("customers.read");
  await waitForText("Permission requise");
  await allow("customers.read", "purchases.read");
  await waitForText("Maïs", sidePanel());
  await shop.request("users:disable", { token, userId });
  announceNews();
  await waitForToast("Session expirée ou invalide.");
  await page.locator(".pin input").waitFor();
});
