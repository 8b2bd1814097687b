// The cloud console, end to end against the tests' cloud.
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { syncNowFromScheduler } from "../../main/sync/run/sync-run.ts";
import { stopCloudSyncScheduler, waitForCloudSyncRun } from "../../main/sync/scheduler.ts";
import { parseStoredModules } from "../../shared/cloud/modules.ts";
import type { TestCloud } from "../cloud/cloud.ts";
import { connectShopForEachTest } from "../cloud/connected-shop.ts";
import type { CloudDevice } from "../cloud/store.ts";
import { makeSupplierConflict } from "../cloud/supplier-conflict.ts";
import { insertOutboxRow } from "../fixtures/sync-rows.ts";
import type { TestShop } from "../shop.ts";
import {
  button,
  currentPath,
  dialog,
  download,
  field,
  openSignedInPage,
  page,
  row,
  rows,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * The callback below assigns these again for each test, so helpers must read them when called and
 * not keep a copy.
 */
let shop: TestShop;
let cloud: TestCloud;
let device: CloudDevice;
connectShopForEachTest(["syncSuppliers"], (ready) => {
  // The parentheses are needed: without them the brace would open a block instead of a
  // destructuring assignment.
  ({ shop, cloud, device } = ready);
});

const path = "/api-cloud";
/**
 * Matches only the start of the name, so that a mark or count a tab shows after its label doesn't
 * break the lookup.
 */
const tab = (name: string) =>
  button(new RegExp(`^${name}`), page.getByRole("navigation", { name: "Sections API Cloud" }));
/**
 * Reads the row afresh on each call, so an expectation sees what the last save wrote and not an
 * earlier copy.
 */
const stored = () => getDatabaseClient().get("CloudConnectionSettings", {});

test("the overview leads from a conflict to its decision, and tells a cut network from a fault", async () => {
  const supplierId = await makeSupplierConflict(shop, cloud);
  await openSignedInPage(shop, { path, touch: true });
  await waitForText("Une décision est nécessaire");
  await button("Résoudre les conflits").click();
  await waitForText("Différent sur ce poste et dans le Cloud (1) : Brasserie du Port.");
  await waitForText("« Yao » sur ce poste, « Mariam » dans le Cloud");

  await button("Conserver local").click();
  // The dialog spells out the direction of the change: keeping the local side would overwrite
  // Mariam with Yao in the cloud. Cancelling leaves the conflict open for the opposite choice.
  await waitForText("« Mariam » devient « Yao »", dialog());
  await button("Annuler", dialog()).click();
  // The page's button and the dialog's confirmation share their words, so the second lookup is
  // limited to the dialog.
  async function takeCloudVersion() {
    await button("Utiliser Cloud").click();
    await button("Utiliser Cloud", dialog()).click();
  }
  // Signing in was a local change, which a run must look at first.
  await takeCloudVersion();
  // A refused decision must leave the conflict as it was, since the same two clicks are made again
  // after a run.
  await waitForToast("Synchronisez avant de résoudre ce conflit.");
  await button("Synchroniser maintenant").click();
  // The second locator narrows the first to an enabled button, so the decision is taken again only
  // once the page accepts another run.
  await button("Synchroniser maintenant").and(page.locator(":enabled")).waitFor();
  await takeCloudVersion();
  await waitForToast("Conflit résolu.");
  await waitForText("Aucun conflit ouvert");
  // The local supplier started as Yao, so Mariam here shows that the cloud's value was really
  // written to this till's database.
  expect(getDatabaseClient().get("Supplier", { id: supplierId }).contactName).toBe("Mariam");

  await tab("Vue d’ensemble").click();
  // Cutting the network makes the next run fail for lack of a connection, which the overview must
  // word differently from an error.
  cloud.isOffline = true;
  // The scheduler's runs press no button.
  await syncNowFromScheduler();
  await waitForText("Le Cloud est injoignable");
  cloud.isOffline = false;
  await button("Synchroniser maintenant").click();
  await waitForText("La dernière synchronisation a réussi");
});

test("each tab saves its own changes, and the others outlast it", async () => {
  await openSignedInPage(shop, { path });
  await tab("Modules").click();
  await field("Catégorie").selectOption("all");
  await field("Retours et remboursements").selectOption("Activé");
  await field("Clients").selectOption("Désactivé");
  await waitForText("8 / 18 modules activés");
  // The choice of “Désactivé” for Clients doesn't take: the field still reads as enabled.
  expect(await field("Clients").inputValue()).toBe("enabled");

  // The module changes are left unsaved here on purpose; the rest of the test checks that saving
  // this tab neither stores nor drops them.
  await tab("Connexion").click();
  await field("Synchronisation intelligente").selectOption("Actif");
  // 75 is above the limit of 60. The connection test still passes, as it doesn't judge this field;
  // only saving does. The second try uses 60, the highest value allowed.
  await field("Contrôle de sécurité Cloud (minutes)").fill("75");
  await button("Tester connexion").click();
  await waitForText("Connexion validée");
  await button("Enregistrer").click();
  await waitForText("Saisissez un nombre entier de 1 à 60.");
  await field("Contrôle de sécurité Cloud (minutes)").fill("60");
  await button("Enregistrer").click();
  await waitForToast("Configuration API Cloud enregistrée.");
  expect(stored()).toMatchObject({ autoSyncEnabled: true, autoSyncIntervalMinutes: 60 });
  // Returns were switched on in the Modules tab but are still off in the database: saving the
  // connection stored its own fields only.
  expect(parseStoredModules(stored().modulesJson).syncReturnsRefunds).toBe(false);
  // Its first run, a second later, would refuse the changes that follow.
  stopCloudSyncScheduler();
  // Stopping comes first so that no further run is scheduled, then a run that may already have
  // begun is left to finish.
  await waitForCloudSyncRun();

  const oldToken = device.token;
  await button("Renouveler le token").click();
  // device is the cloud's own record, so the poll sees the renewal from the cloud's side. The old
  // token has to be copied before the click for the comparison to mean anything.
  await expect.poll(() => device.token).not.toBe(oldToken);

  // The unsaved modules make the page ask before it is left. Cancelling keeps the user here with
  // those changes intact.
  await button("Retour aux paramètres").click();
  await button("Annuler", dialog()).click();
  await tab("Modules").click();
  await button("Enregistrer").click();
  // The mark disappears once the save is done, so waiting for it keeps the database from being
  // read too early. With nothing left unsaved, the way back then asks no question.
  await page.getByRole("img", { name: "Modifications non enregistrées" }).waitFor({ state: "detached" });
  expect(parseStoredModules(stored().modulesJson).syncReturnsRefunds).toBe(true);
  await button("Retour aux paramètres").click();
  await expect.poll(currentPath).toBe("/settings");
});

test("a till that replaces another computer is not called connected before it has a new code", async () => {
  // The other computer protected the token.
  shop.desktop.secrets.available = false;
  writeFileSync(`${shop.dataDirectory}/data/named-places.json`, "[]");
  await openSignedInPage(shop, { path });
  await waitForText("La connexion est incomplète");
  await button("Configurer la connexion").click();
  await field("URL API Cloud").fill(cloud.apiUrl);
  await button("Enregistrer").click();
  await waitForText("ce poste n’est pas connecté au Cloud. Saisissez un nouveau code d’activation.");
  // The address is kept even though the till isn't connected, so only the code remains to be
  // entered.
  expect(await field("URL API Cloud").inputValue()).toBe(cloud.apiUrl);

  // Testing the connection checks the address alone, so a wrong code gets through it. The code is
  // judged on saving, and the overview must still call the connection incomplete afterwards.
  await field(/^Code d’activation/).fill("mistyped");
  await button("Tester connexion").click();
  await waitForText("L’adresse répond. Enregistrez pour vérifier le code d’activation.");
  await button("Enregistrer").click();
  await waitForText("Code d’activation invalide ou expiré.");
  await tab("Vue d’ensemble").click();
  await waitForText("La connexion est incomplète");
});

test("a failed event is found, explained and tried again; the list keeps its page, and the audit is exported", async () => {
  // The error text is what finds this row in the list, and the id follows the event through the
  // retry and into the export.
  const { id } = insertOutboxRow({ status: "QUARANTINED", failureClass: "AUTH", lastError: "Droit manquant." });
  // Thirty rows fill one page of 25 and leave 5 on the second, the count checked after coming back
  // from the journal.
  for (let count = 0; count < 30; count++) insertOutboxRow({ status: "SUPERSEDED" });
  await openSignedInPage(shop, { path });
  await button("Voir les envois").click();
  await button("Détails", row("Droit manquant.")).click();
  await waitForText("Vérifiez la connexion et l’autorisation Cloud de cet appareil", dialog("Détails de l’envoi"));
  await page.keyboard.press("Escape");
  // Closing the dialog with the keyboard must give the focus back to the button that opened it.
  await button("Détails").and(page.locator(":focus")).waitFor();
  await button("Réessayer").click();
  // The retried event is pending again, so it drops out of the list of failures, which held
  // nothing else.
  await waitForText("Aucun événement.");
  expect(getDatabaseClient().get("SyncOutbox", { id }).status).toBe("PENDING");

  await button("Remplacé").click();
  await button("Suivant").click();
  await waitForText("Page 2 / 2 · 30 événements");
  await button("Journal").click();
  await field("Rechercher dans le journal").fill("introuvable");
  await button("Appliquer les filtres").click();
  await waitForText("Aucun log.");
  // Typing key by key leaves the date half entered, with only 12 in it. Such a field must be
  // reported as invalid and not treated as an empty, optional one.
  await field("Du (facultatif)").pressSequentially("12");
  await button("Appliquer les filtres").click();
  await waitForText("cette valeur n’est pas valide");
  await button("Sorties").click();
  // Both the “Remplacé” filter and the page number must survive the visit to the journal: a reset
  // filter would change the total of 30, and a reset page the 2.
  await waitForText("Page 2 / 2 · 30 événements");
  expect(await rows().count()).toBe(5);

  await button("Export CSV").click();
  const { content } = await download(button("Exporter l’audit Cloud en CSV"));
  expect(content.toString()).toContain(id);
  // The number of lines is left open, since the audit may hold more than the rows this test
  // inserted.
  await waitForText(/CSV prêt : \d+ lignes/);
});

test("inside the settings, the console keeps what was typed while another section is shown", async () => {
  await openSignedInPage(shop, { path: "/settings" });
  await button("API Cloud").click();
  await page.locator("h1:focus").waitFor();
  await waitForText("La dernière synchronisation a réussi");
  await tab("Connexion").click();
  await field("URL API Cloud").fill("https://cloud.example.com");
  // Refreshing loads the page's data again, which must not overwrite an address that is typed but
  // not saved.
  await button("Rafraîchir").click();
  await button("Retour aux paramètres").click();
  // Inside the settings, leaving the section brings up no question, unlike on the console's own
  // page. The draft is simply still there on return.
  await button("API Cloud").click();
  expect(await field("URL API Cloud").inputValue()).toBe("https://cloud.example.com");
});

test("somebody who may only read can change nothing", async () => {
  await openSignedInPage(shop, { path, permissions: ["cloud_api.read"] });
  // allInnerTexts and count don't wait for anything, so the page has to be loaded before they are
  // used; otherwise they could judge it half drawn.
  await waitForText("La dernière synchronisation a réussi");
  expect(await page.locator(".page-head button:enabled").allInnerTexts()).toEqual(["Rafraîchir"]);
  await tab("Connexion").click();
  expect(await field("URL API Cloud").inputValue()).toBe(cloud.apiUrl);
  // Values stay readable, as the address above shows, but not one control in the form may be
  // enabled.
  expect(await page.locator("form :is(input, select, button):enabled").count()).toBe(0);
});
