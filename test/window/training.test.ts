// The training profile: its six missions as a trainee does them, and the actions of its page.
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { trainingAccounts } from "../../shared/training/accounts.ts";
import { openTrainingShop, type TestShop } from "../shop.ts";
import {
  approveAs,
  button,
  currentPath,
  dialog,
  field,
  heading,
  isUncovered,
  link,
  openSignedOutPage,
  page,
  pressKeys,
  refuseRequests,
  signOut,
  waitForText,
  waitForToast,
} from "./page.ts";
import { chargeCustomer, pay, scanAll, startNewSale, takeCash } from "./till.ts";

/**
 * The tests share this shop and its progress, which is why the last one clears the progress before
 * it begins.
 */
let shop: TestShop;
beforeAll(async () => {
  shop = await openTrainingShop();
});
afterAll(() => shop.close());

/**
 * Found by its French label, so it works only while the page is in French; in English the link
 * reads "TRAINING MODE".
 */
const openTrainingPage = () => link("MODE FORMATION").click();
/**
 * The missions have buttons with the same labels, so each button is looked up inside the article
 * of its mission.
 */
const mission = (title: string) => page.getByRole("article", { name: title });
const progress = () => page.getByRole("progressbar").getAttribute("aria-valuenow");

/**
 * No PIN is typed: Enter alone signs in with what the sign-in page has put in the field. The role
 * is matched at the start of the label, so more text may follow it.
 */
async function signInAs(role: "Caissier" | "Superviseur") {
  await button(new RegExp(`^${role}`)).click();
  await page.locator(".pin input").press("Enter");
  await openTrainingPage();
}

/**
 * The work of a mission ends on another page, so the training page has to be opened again first.
 */
async function validate(title: string) {
  await openTrainingPage();
  await button("Valider la mission", mission(title)).click();
}

/**
 * The mission must not have been started yet, since a started one offers "Continuer" in place of
 * "Commencer". "Recommencer" appears once the mission counts as done, so waiting for it proves the
 * validation.
 */
async function accomplish(title: string, work: () => Promise<void>) {
  await button("Commencer", mission(title)).click();
  await work();
  await validate(title);
  await button("Recommencer", mission(title)).waitFor();
}

async function finishSale() {
  await pay();
  await startNewSale();
}

// One long test, because the missions build on each other: the day opened by the first is the one
// that the last closes. Five are done as cashier, the last as supervisor.
test("a trainee accomplishes the six missions", { timeout: 180_000 }, async () => {
  await openSignedOutPage(shop, { touch: true });
  await signInAs("Caissier");

  await accomplish("Ouvrir la caisse sans écart", async () => {
    await field("Espèces comptées").fill("100");
    await button("Confirmer l’ouverture").click();
    await waitForToast(/Journée de caisse ouverte/);
  });
  await accomplish("Vendre et rendre la monnaie", async () => {
    await scanAll("200000000001");
    await takeCash(5);
    await pay();
    // The preview is opened from the dialog of the completed sale, so it has to come before
    // startNewSale, which closes that dialog.
    await button("Aperçu du reçu").click();
    await expect.poll(() => shop.desktop.previewWindows.at(-1)?.options.html).toContain("MODE FORMATION");
    await startNewSale();
  });
  await accomplish("Encaisser un paiement mixte", async () => {
    await scanAll("200000000003");
    // Part of the sale in cash, the rest from Awa's points. The amount is typed as "2.5", with a
    // point, although the page writes amounts with a comma.
    await takeCash(2.5);
    await chargeCustomer("Points fidélité", "Awa", 5);
    await finishSale();
  });
  await accomplish("Vendre à crédit", async () => {
    await scanAll("200000000004");
    await chargeCustomer("Crédit client", "Awa", 25);
    await finishSale();
  });
  // Four of six missions are 66.7 percent, shown rounded.
  expect(await progress()).toBe("67");

  const { username, pin } = trainingAccounts.supervisor;
  // The cashier needs a supervisor's approval for the return, and the card itself says which
  // account to use. Name and PIN come from the shared accounts, so the text and the approval below
  // cannot differ.
  await waitForText(`« ${username} » (PIN ${pin})`, mission("Faire un retour partiel"));
  await accomplish("Faire un retour partiel", async () => {
    await field("Scanner facture, S-... ou paiement").fill("FORM-RETURN-001");
    await button("Trouver facture").click();
    // The last button of the stepper adds a unit, and the amount follows to 2,00.
    await page.locator(".stepper button").last().click();
    await expect.poll(() => field("Montant").inputValue()).toBe("2,00");
    await field("Raison du retour").fill("Bouteille en trop");
    await approveAs({ username, pin });
    await pressKeys("✓");
    await button("Enregistrer retour").click();
    await button("Voir détail retour").waitFor();
  });
  await signOut();
  await signInAs("Superviseur");
  await accomplish("Clôturer avec un écart", async () => {
    await waitForText("Clôturer la journée");
    // The day began with 100. Even with the return of 2,00 taken off and no sale added, 98 would
    // be expected, so 90 is sure to leave a difference.
    await field("Espèces comptées").fill("90");
    await field("Note de clôture").fill("Monnaie rendue en trop");
    await button("Confirmer la clôture").click();
    // The dialog repeats the label of the button that opened it, so the second click is limited to
    // the dialog.
    await button("Confirmer la clôture", dialog()).click();
    await waitForToast(/Journée clôturée avec écart/);
  });
  await waitForText("6/6 missions terminées");
  expect(await progress()).toBe("100");
});

test("the language that a trainee works in does not stay on the sign-in page of the real shop", async () => {
  getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "en" });
  // Runs even when the test fails. The next test looks for French labels and would find none in
  // English.
  onTestFinished(() => void getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "fr" }));
  await openSignedOutPage(shop, { touch: true });
  await button(/^Caissier/).click();
  await page.locator(".pin input").press("Enter");
  await link("TRAINING MODE").waitFor();
  // The setting is still "en" after the reload, yet the sign-in page has to greet in French.
  await page.reload();
  await button(/^Caissier/).waitFor();
});

test("an unfinished mission shows what is missing and goes on without a new attempt, until progress is cleared", async () => {
  await shop.request("training:resetProgress", { token: shop.token });
  await openSignedOutPage(shop, { touch: true, size: { width: 1024, height: 600 } });
  await signInAs("Caissier");
  expect(await isUncovered(heading("Centre de formation"))).toBe(true);
  const title = "Ouvrir la caisse sans écart";
  // While the start is refused, the page has to stay where it is and offer another try. The
  // returned function ends the refusal.
  const allow = refuseRequests("training:startScenario", "INTERNAL_ERROR: Disque plein.");
  await button("Commencer", mission(title)).click();
  await button("Réessayer").click();
  expect(await currentPath()).toBe("/training");
  allow();

  await button("Commencer", mission(title)).click();
  await expect.poll(currentPath).toBe("/cash");
  await validate(title);
  await waitForToast("Mission pas encore terminée.");
  // Nothing was done on the cash page, so both conditions of the mission are still open.
  expect(await mission(title).getByRole("img", { name: "À faire" }).count()).toBe(2);
  await button("Continuer", mission(title)).click();
  await expect.poll(currentPath).toBe("/cash");
  await openTrainingPage();
  // Neither the refused starts nor "Continuer" count as attempts; only the one start that
  // succeeded does.
  await waitForText("1 essai(s)", mission(title));

  const sales = getDatabaseClient().count("Sale");
  await button("Effacer la progression").click();
  await button("Réinitialiser", dialog("Effacer la progression ?")).click();
  await waitForToast("La progression a été effacée.");
  await waitForText("0 essai(s)", mission(title));
  // Clearing the progress resets the missions and leaves the sales in the database.
  expect(getDatabaseClient().count("Sale")).toBe(sales);
});
