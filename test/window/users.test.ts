// The users and roles page, end to end.
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { addRole, addUser, addUserWith } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  dialog,
  errorLine,
  field,
  group,
  heading,
  holdReplies,
  isUncovered,
  openSignedInPage,
  page,
  refuseRequests,
  row,
  scan,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * Users and roles stay in this shop from test to test, so each test works with names of its own.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

const savedUser = (username: string) => getDatabaseClient().get("User", { username });
/**
 * The label is found by the permission's key. The exact match keeps a key from finding a label
 * that only contains it.
 */
const box = (key: string) => page.locator("label", { has: page.getByText(key, { exact: true }) }).getByRole("checkbox");
/**
 * Exact, so that "Rayons" does not also find the card of "Rayons (copie)".
 */
const roleCard = (name: string) => page.locator(".record").filter({ has: page.getByText(name, { exact: true }) });
const waitForValue = (label: string, value: string) => expect.poll(() => field(label).inputValue()).toBe(value);

/**
 * The details arrive after the click. Waiting for the username keeps a test from typing into a
 * form that is about to be filled.
 */
async function openUser(username: string) {
  await row(username).click();
  await waitForValue("Username", username);
}

async function openRole(name: string) {
  await roleCard(name).click();
  await waitForValue("Nom du rôle", name);
}

/**
 * The dialog wants the saved name of the user or role typed in before its button can be pressed.
 */
async function confirmWith(text: string) {
  await dialog("Confirmer").getByRole("textbox").fill(text);
  await button("Confirmer").click();
}

test("somebody who may only create users corrects the marked fields and creates one, by touch", async () => {
  addUser("taken");
  // With neither password nor PIN this user cannot sign in, so the row does not say "Actif".
  addUser("awa", { passwordHash: null, pinHash: null });
  await openSignedInPage(shop, { path: "/users", touch: true, permissions: ["users.read", "users.create"] });
  await heading("Fiche utilisateur").waitFor();
  expect(await row("taken").innerText()).toContain("Actif");
  expect(await row("awa").innerText()).not.toContain("Actif");
  await waitForText("Permission(s) manquante(s) : Attribuer un rôle utilisateur, Voir les rôles");
  // The right to create does not include changing a user, assigning a role or resetting a PIN, so
  // these fields of an existing user are locked.
  for (const label of ["Nom complet", "Rôle", "Nouveau PIN"]) expect(await field(label).isDisabled()).toBe(true);
  await button("Nouvel utilisateur").click();
  await waitForText("Sans mot de passe ni PIN, ce compte ne peut pas se connecter.");
  await field("PIN initial").fill("12");
  await field("PIN initial").press("Enter");
  await waitForText("Le PIN doit contenir uniquement 4 à 12 chiffres.");
  // Enter was pressed in the PIN field, but the focus goes to the first field to correct, the
  // empty full name.
  await page.locator("[name=fullName]:focus").waitFor();

  await field("Nom complet").fill("Fatou Sow");
  await field("Username").fill("taken");
  // The spaces are left out when the user is saved: the sign-in at the end of the test uses
  // "2468".
  await field("PIN initial").fill(" 2468 ");
  expect(await errorLine().count()).toBe(0);
  await field("PIN initial").press("Enter");
  await page.locator("[name=username]:focus").waitFor();
  await expect.poll(() => isUncovered(page.getByText("Ce nom utilisateur existe déjà."))).toBe(true);

  // The code goes into the field that has the focus, the username. It replaces "taken" instead of
  // following it, as the later sign-in as "fatou" shows.
  await scan("fatou");
  await field("Username").press("Enter");
  await waitForToast("Utilisateur créé.");
  await row("Fatou Sow").and(page.locator("[aria-selected]")).waitFor();
  expect(await button("Enregistrer").isDisabled()).toBe(true);
  // Signing in by request proves that the PIN was stored and works, beyond what the page shows.
  await shop.request("auth:loginWithPin", { username: "fatou", pin: "2468" });
});

test("a role is assigned only when it was chosen and confirmed", async () => {
  const [before, elsewhere, chosen] = ["Avant", "Ailleurs", "Choisi"].map((name) => addRole(name, []).id);
  const { id } = addUser("koffi", { roleId: before });
  await openSignedInPage(shop, { path: "/users" });
  await openUser("koffi");
  // Changes the role behind the open page, which was loaded with "Avant". Saving only the phone
  // number must not write that old role back.
  getDatabaseClient().update("User", { id }, { roleId: elsewhere });
  await field("Téléphone").fill("97 00 00 00");
  await button("Enregistrer").click();
  await waitForToast("Utilisateur mis à jour.");
  expect(savedUser("koffi")).toMatchObject({ phone: "97 00 00 00", roleId: elsewhere });

  await field("Rôle").selectOption("Choisi");
  // The username changes in the same save, yet the dialog asks for the stored one: "koffi" is
  // typed, not "koffi2".
  await field("Username").fill("koffi2");
  await button("Enregistrer").click();
  // The capital makes the difference: "Koffi" does not confirm "koffi".
  await field("Username", dialog()).fill("Koffi");
  expect(await button("Confirmer").isDisabled()).toBe(true);
  await button("Annuler", dialog()).click();
  // Still found under the old username and with the old role, so cancelling has saved nothing.
  expect(savedUser("koffi").roleId).toBe(elsewhere);
  await button("Enregistrer").click();
  await confirmWith("koffi");
  await row("koffi2").filter({ hasText: "Choisi" }).waitFor();
  expect(savedUser("koffi2").roleId).toBe(chosen);
});

test("a reset keeps what else is typed, a refusal closes its dialog, and the log shows what was done", async () => {
  addUser("hélène");
  await openSignedInPage(shop, { path: "/users" });
  await openUser("hélène");
  // Three digits are one short of the minimum of four, so the reset stays locked.
  await field("Nouveau PIN").fill("975");
  expect(await button("Réinitialiser PIN").isDisabled()).toBe(true);
  await field("Nouveau mot de passe").fill("Un autre secret");
  await field("Téléphone").fill("96 11");
  // A typed password is not saved with the other fields. The page stops the save and points to the
  // reset button, so the phone number is not stored either.
  await button("Enregistrer").click();
  await waitForText("Appuyez sur « Réinitialiser mot de passe » pour l’enregistrer, ou videz ce champ.");
  await button("Réinitialiser mot de passe").click();
  // The accents may be left out: "helene" confirms "hélène", although a wrong capital is refused.
  await confirmWith("helene");
  await waitForToast("Mot de passe réinitialisé.");
  // Only the field that was reset is emptied; the unfinished PIN stays.
  expect([await field("Nouveau mot de passe").inputValue(), await field("Nouveau PIN").inputValue()]).toEqual([
    "",
    "975",
  ]);
  await shop.request("auth:loginWithPassword", { username: "hélène", password: "Un autre secret" });

  // The service refuses after the dialog was confirmed. The error has to appear on the page and
  // the dialog has to go, so that the same action can be tried again once refusing stops.
  const stopRefusing = refuseRequests("users:disable", "FORBIDDEN: Non.");
  await button("Désactiver").click();
  await confirmWith("hélène");
  await waitForText("Permission insuffisante.");
  await dialog().waitFor({ state: "detached" });
  stopRefusing();
  await button("Désactiver").click();
  await confirmWith("hélène");
  await button("Réactiver").waitFor();
  // The phone number is still in the form after a reset, a refusal and a disabling, and none of
  // them has written it to the database.
  expect([await field("Téléphone").inputValue(), savedUser("hélène").phone]).toEqual(["96 11", null]);
  await button("Journal sécurité").click();
  await row("USER_DISABLED").waitFor();
});

test("a refresh keeps a new user and a new role that are being typed", async () => {
  await openSignedInPage(shop, { path: "/users" });
  await heading("Fiche utilisateur").waitFor();
  await button("Nouvel utilisateur").click();
  await field("Nom complet").fill("En cours");
  await button("Rôles & permissions").click();
  await waitForText("Ce rôle protégé est en lecture seule.");
  await button("Nouveau rôle").first().click();
  await box("sales.read").check();

  // The role is added first because the user needs its id. Both are written behind the page, so
  // seeing them later proves that the refresh has loaded new data and not just left everything
  // alone.
  addUser("arrivant", { roleId: addRole("Arrivé", []).id });
  await button("Rafraîchir").click();
  await roleCard("Arrivé").waitFor();
  await heading("Nouveau rôle").waitFor();
  expect(await box("sales.read").isChecked()).toBe(true);
  await button("Utilisateurs").click();
  await row("arrivant").waitFor();
  await heading("Nouveau compte").waitFor();
  expect(await field("Nom complet").inputValue()).toBe("En cours");
});

test("a late user detail is dropped, and a failed one leaves the shown user selected", async () => {
  for (const username of ["slow", "quick", "broken"]) addUser(username);
  await openSignedInPage(shop, { path: "/users" });
  await openUser("quick");
  // Holds back the details of "slow" until a new user is being typed. Applied late, they would
  // overwrite the name "En cours".
  const release = holdReplies("users:getById");
  await row("slow").click();
  await button("Nouvel utilisateur").click();
  await field("Nom complet").fill("En cours");
  release();
  // Going to another tab and back gives the released reply time to do its damage before the name
  // is checked.
  await button("Journal sécurité").click();
  await button("Utilisateurs").click();
  expect(await field("Nom complet").inputValue()).toBe("En cours");

  await row("quick").click();
  await button("Quitter sans enregistrer").click();
  await waitForValue("Username", "quick");
  // Set only after "quick" is loaded, because showing that user needs the same request.
  refuseRequests("users:getById", "NOT_FOUND: Utilisateur introuvable.");
  await row("broken").click();
  await waitForText("Élément introuvable.");
  expect(await page.locator("tr[aria-selected]").innerText()).toContain("quick");
});

test("a role gets a sensitive permission under its new name, is copied, and is deleted only when unused", async () => {
  // The role starts with one permission and has a user, which later keeps it from being deleted.
  const { id: roleId } = addRole("Rayon", ["stores.read"]);
  addUser("ines", { roleId });
  await openSignedInPage(shop, { path: "/users", touch: false });
  await button("Rôles & permissions").click();
  await openRole("Rayon");
  // The spaces around the name are dropped: the dialog is confirmed with "Rayons".
  await field("Nom du rôle").fill(" Rayons ");
  await searchField().fill("logo du reçu");
  await box("settings.receipt.logo.update").check();
  await button("Enregistrer").click();
  await confirmWith("Rayons");
  await waitForToast("Rôle sauvegardé.");
  const token = await shop.signInWith(["roles.read"]);
  const { permissions } = await shop.request("roles:getById", { token, roleId });
  // One box was ticked, but two more rights came with it: the logo right brings settings.read and
  // settings.receipt.read. With stores.read from the start that makes four.
  expect(permissions.map(({ key }) => key).sort()).toEqual([
    "settings.read",
    "settings.receipt.logo.update",
    "settings.receipt.read",
    "stores.read",
  ]);

  await field("Nom du rôle").fill("Pas enregistré");
  await button("Supprimer").click();
  // The name in the form is not saved, so the deletion is confirmed with the stored one.
  await confirmWith("Rayons");
  await waitForText("Ce rôle est attribué à des utilisateurs", dialog());
  await button("Annuler", dialog()).click();
  // The refusal was shown inside the dialog and leaves no error line on the page once that is
  // closed.
  expect(await errorLine().count()).toBe(0);

  // The copy is shown from the write's own reply, whatever else fails.
  refuseRequests("roles:getById", "NOT_FOUND: Rôle introuvable.");
  refuseRequests("roles:list", "INTERNAL_ERROR: Panne.");
  await button("Dupliquer").click();
  await button("Quitter sans enregistrer").click();
  await waitForText("certaines données n’ont pas pu être actualisées");
  await roleCard("Rayons (copie)").waitFor();
  await button("Supprimer").click();
  await confirmWith("Rayons (copie)");
  await waitForToast("Rôle supprimé.");
  // Once the copy is deleted, the editor is empty and no longer holds the name of a role that is
  // gone.
  expect([await roleCard("Rayons (copie)").count(), await field("Nom du rôle").inputValue()]).toEqual([0, ""]);
});

test("a manager grants nothing sensitive, and loses the editor by giving up the right to read roles", async () => {
  // The manager holds sales.cancel but not sales.override_price, and may not rename roles. The
  // controls checked below depend on these differences.
  const rights = ["roles.read", "audit.read", "permissions.read", "roles.assign_permissions", "sales.cancel"] as const;
  await openSignedInPage(shop, { path: "/users", username: addUserWith("gérant", rights).username });
  await waitForText("Ce rôle protégé est en lecture seule.");
  const stopRefusing = refuseRequests("roles:getById", "NOT_FOUND: Rôle introuvable.");
  await roleCard("gérant").click();
  await waitForText("Élément introuvable.");
  // The role's details failed to load, so its boxes stay locked until "Réessayer" has fetched
  // them.
  expect(await box("sales.read").isDisabled()).toBe(true);
  stopRefusing();
  await button("Réessayer").click();
  await waitForValue("Nom du rôle", "gérant");

  // The name and sales.override_price are locked. sales.cancel, which the manager holds, can be
  // changed, and so can sales.read, which the manager does not hold.
  const controls = [field("Nom du rôle"), box("sales.override_price"), box("sales.cancel"), box("sales.read")];
  expect(await Promise.all(controls.map((control) => control.isEnabled()))).toEqual([false, false, true, true]);
  // The manager takes this right from the role they have themselves. It takes effect with the
  // save, so the page loses the list and the editor falls back to an empty new role.
  await box("roles.read").uncheck();
  await button("Enregistrer").click();
  await waitForText("Accès limité");
  await waitForText("La permission roles.read est nécessaire");
  await heading("Nouveau rôle").waitFor();
});

test("a role is not shown without permissions to somebody who may not see them", async () => {
  // Reading roles is not enough: without permissions.read the page names the missing right.
  await openSignedInPage(shop, { path: "/users", permissions: ["roles.read"] });
  await waitForText("La permission permissions.read est nécessaire");
});

// Each case gives the only permission held, the tab that opens by itself and the tabs expected
// after the first four.
test.each([
  ["audit.read", "Journal sécurité", []],
  ["activation_codes.read", "Activation", ["Activation", "Appareils connectés"]],
  ["devices.manage", "Appareils connectés", ["Appareils connectés"]],
] as const)("with %s alone the page opens on %s", async (permission, opened, cloudTabs) => {
  await openSignedInPage(shop, { path: "/users", permissions: [permission] });
  const tabs = group("Sections accès et sécurité");
  expect(await tabs.getByRole("button", { pressed: true }).innerText()).toBe(opened);
  // The first four tabs are skipped, as only the ones after them change with the permission. With
  // audit.read there are none.
  expect((await tabs.getByRole("button").allInnerTexts()).slice(4)).toEqual(cloudTabs);
  await button("Utilisateurs", tabs).click();
  await waitForText("La permission users.read est nécessaire");
  // A tab without its right explains what is missing; it does not count as an error.
  expect(await errorLine().count()).toBe(0);
});
