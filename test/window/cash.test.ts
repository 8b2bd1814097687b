// The cash day, the till's cash panels and the cash control page.
import { beforeAll, beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { settlementDepositReason } from "../../shared/sales/settlement-reason.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { addUserWith, pin } from "../fixtures/users.ts";
import {
  approveAs,
  button,
  dialog,
  field,
  goTo,
  heading,
  holdReplies,
  intercept,
  isUncovered,
  link,
  openSignedInPage,
  page,
  pressKeys,
  refuseRequests,
  row,
  rows,
  scan,
  searchField,
  touchKeyboard,
  waitForText,
  waitForToast,
} from "./page.ts";
import { cashOperations, fillCashOperation, openTill, scanField, setUpTillShop, shop } from "./till.ts";

setUpTillShop();
// The approvals in this file are given as koffi, who holds the right to approve along with those
// to withdraw and to cancel.
beforeAll(() => {
  addUserWith("koffi", ["security.manager_approve", "cash_operations.create_withdrawal", "cash_operations.cancel"]);
});
// Each test has a day of its own, with 10 000 F in the drawer.
beforeEach(async () => {
  // A test may end with the day open or already closed, so closeCashDay has to cope with both.
  // Amounts are in hundredths: 1,000,000 is 10,000 F.
  await closeCashDay(shop);
  await openCashDay(shop, 1_000_000);
});

/**
 * The tests share one database, so a reason that only one test uses picks out its operations.
 * Matching the result against a list of one element also proves that nothing was recorded twice.
 */
const operationsFor = (reason: string) => getDatabaseClient().many("CashOperation", { reason });
/**
 * Records 500 F past the page, which therefore doesn't know of it until it asks the service again.
 * With another user's token the deposit comes from a second till.
 */
const deposit = (reason: string, token = shop.token) =>
  shop.request("cashOperations:create", {
    token,
    operation: { type: "DEPOSIT", amountCents: 50_000, reason },
  });

const confirmation = () => dialog("Confirmer le retrait");

/**
 * The confirmation can lie over the cash operations panel, so the button is looked for in the last
 * dialog. Both fields are filled in on each call, as a refused PIN is cleared.
 */
async function approve(managerPin: string, action: string) {
  await approveAs({ username: "koffi", pin: managerPin });
  await button(action, dialog().last()).click();
}

/**
 * Stops at the confirmation for 4,000 F, before a manager has approved anything.
 */
async function prepareWithdrawal(reason: string) {
  await openTill();
  await fillCashOperation("Retrait", 4000, reason);
  await button("Vérifier le retrait").click();
}

test("the day is closed with an explained difference, and the next opens on that count", async () => {
  await openSignedInPage(shop, { touch: true });
  // While the history is held back, the page can't offer a count yet, and the field must be absent
  // until the reply is released.
  const release = holdReplies("cashSessions:list");
  await goTo("/cash");
  await waitForText("Historique des journées");
  expect(await field("Espèces comptées").count()).toBe(0);
  release();
  await waitForText("Clôturer la journée");
  // A movement of nothing must not be printed as a negative zero.
  expect(await page.locator(".ledger").innerText()).not.toMatch(/-0/);
  await field("Espèces comptées").fill("9 500");
  // 10,000 F expected less 9,500 F counted leaves 500 F missing. The \s also matches the no-break
  // spaces used in French amounts.
  await waitForText(/Manquant 500\sF\sCFA/);
  // A difference can't be confirmed until a note explains it.
  expect(await button("Confirmer la clôture").isDisabled()).toBe(true);
  await field("Note de clôture").fill("Monnaie rendue en trop");
  // Enter in the count has to open the question just as the button does, and the touch keyboard
  // must then leave the screen.
  await field("Espèces comptées").press("Enter");
  await dialog("Confirmer la clôture").waitFor();
  await touchKeyboard().waitFor({ state: "detached" });

  // A refusal by the service must leave the dialog open with its reason, so that the same button
  // works once the refusal is lifted.
  const stopRefusing = refuseRequests("cashSessions:close", "RECOVERY_SUBMISSION_PENDING: Vente en cours.");
  await button("Confirmer la clôture", dialog()).click();
  await waitForText("Une vente en attente de confirmation", dialog());
  stopRefusing();
  await button("Confirmer la clôture", dialog()).click();
  await waitForToast(/Journée clôturée avec écart -500/);
  await waitForText("Monnaie rendue en trop", page.locator("table"));

  // The opening is compared with the 9,500 F counted at the closing and not with the 10,000 F
  // expected then, hence no difference.
  await field("Espèces comptées").fill("9500");
  await waitForText("Aucun écart");
  await button("Confirmer l’ouverture").click();
  await waitForToast(/Journée de caisse ouverte Z-/);
  // The closing form has a field of the same name, and the count for the opening must not turn up
  // in it.
  expect(await field("Espèces comptées").inputValue()).toBe("");
});

test("cash that moves while the drawer is counted shows before the day is closed, also without its history", async () => {
  await openSignedInPage(shop);
  const otherTill = shop.signInWith(["cash_operations.create_deposit", "cash_session.open"]);
  // The refusal stays in force for the rest of the test: the day has to be closable without its
  // history.
  refuseRequests("cashSessions:list", "INTERNAL_ERROR: Erreur interne.");
  await goTo("/cash");
  await waitForText("Clôturer la journée");
  await field("Espèces comptées").fill("10000");
  await waitForText("Aucun écart");
  // The drawer should now hold 10,500 F, but the page still says that there is no difference. The
  // click reads the day again, finds 500 F missing for a count of 10,000 F, and must not go on to
  // the question.
  await deposit("Autre caisse", otherTill);
  await button("Confirmer la clôture").click();
  await waitForText(/Manquant 500\sF\sCFA/);
  expect(await dialog().count()).toBe(0);

  await field("Espèces comptées").fill("10500");
  // The question follows a request, during which its button is disabled and loses the focus.
  const release = holdReplies("cashSessions:current");
  await button("Confirmer la clôture").press("Enter");
  // Waits until the disabled button has lost the focus. Otherwise the later check that Escape
  // gives the focus back could pass without it ever having moved.
  await expect.poll(() => page.locator(":focus").count()).toBe(0);
  release();
  await waitForText("Aucun écart détecté.", dialog());
  await page.keyboard.press("Escape");
  await expect.poll(() => page.locator(":focus").innerText()).toBe("Confirmer la clôture");
  // An earlier Enter was still meant for the dialog.
  await page.waitForTimeout(700);
  await page.keyboard.press("Enter");
  await waitForText("Aucun écart détecté.", dialog());
  // This deposit arrives while the question is already open, bringing the drawer to 11,000 F.
  // Confirming the old count of 10,500 F must be turned down and lead back to the count.
  await deposit("Autre caisse", otherTill);
  await button("Confirmer la clôture", dialog()).click();
  await waitForText("La caisse a bougé pendant le comptage.");
  await field("Espèces comptées").fill("11000");
  await button("Confirmer la clôture").click();
  await button("Confirmer la clôture", dialog()).click();
  await waitForToast("Journée clôturée sans écart.");

  const answerAgain = refuseRequests("cashSessions:openingContext", "INTERNAL_ERROR: Erreur interne.");
  await button("Rafraîchir").click();
  await waitForText("La dernière clôture de cette caisse n’a pas pu être lue.");
  await field("Espèces comptées").fill("11000");
  // Without the last closing there is nothing to compare with, so the page may not claim that the
  // count agrees.
  expect(await page.getByText("Aucun écart").count()).toBe(0);
  // The count isn't typed again: it has to survive the refresh and be compared as soon as the last
  // closing can be read.
  answerAgain();
  await button("Rafraîchir").click();
  await waitForText("Aucun écart");

  // A count for an opening that another till has made is gone, and nobody is asked about it.
  await openCashDay({ ...shop, token: otherTill }, 1_100_000);
  await button("Rafraîchir").click();
  await waitForText("Clôturer la journée");
  await link("Stock").click();
  await heading("Stock").first().waitFor();
});

test("a cashier without the permissions sees no differences and can't close the day", async () => {
  await openSignedInPage(shop, { path: "/cash", permissions: ["cash_session.read"] });
  await waitForText("Permission insuffisante pour clôturer la journée.");
  // The s flag lets the dots cross the line breaks between the cells, so three masked amounts are
  // required in the row of one closed day.
  expect(await row("Fermé").first().innerText()).toMatch(/Masqué.*Masqué.*Masqué/s);
});

test("whoever may not read the last closing counts without a word about the difference", async () => {
  // Only a closed day brings up the opening form, and beforeEach has just opened one.
  await closeCashDay(shop);
  await openSignedInPage(shop, { path: "/cash", permissions: ["cash_session.read", "cash_session.open"] });
  await waitForText("Permission(s) manquante(s) : Accéder à la caisse");
  await field("Espèces comptées").fill("8000");
  // Another till has made this opening, and its whole day.
  await openCashDay(shop, 800_000);
  await button("Rafraîchir").click();
  await waitForText("Clôturer la journée");
  await closeCashDay(shop);
  await button("Rafraîchir").click();
  await heading("Commencer la journée").waitFor();
  // The form is again one for an opening, but the 8,000 F were counted for an earlier one and must
  // be gone.
  expect(await field("Espèces comptées").inputValue()).toBe("");

  await field("Espèces comptées").fill("9000");
  await button("Confirmer l’ouverture").click();
  await waitForText("La note d’ouverture est obligatoire");
  // This user can't be told whether the count agrees. Only the demand for a note, after the click,
  // shows that something differs.
  expect(await page.getByText("Aucun écart").count()).toBe(0);
});

test("a deposit is recorded and cancelled at the till, and Escape gives the scanner its field back", async () => {
  await openTill();
  await fillCashOperation("Dépôt", 2500, "Monnaie");
  await button("Enregistrer").click();
  await waitForToast("Caisse rafraîchie.");

  await button("Annuler l’opération").click();
  await field("Raison d’annulation").fill("Erreur de saisie");
  await approve("0000", "Confirmer l’annulation");
  await waitForText("Identifiant ou PIN manager invalide.", dialog().last());
  // The refused PIN is cleared and has to be typed again.
  expect(await field("PIN manager").inputValue()).toBe("");
  await approve(pin, "Confirmer l’annulation");
  await waitForText("Annulation : Erreur de saisie");
  // A cancelled deposit stays on record with its amount, 2,500 F as 250,000, and only its status
  // changes.
  expect(operationsFor("Monnaie")).toMatchObject([{ amountCents: 250_000, status: "CANCELLED" }]);

  // The key is pressed on the closing button, so the focus has to travel from inside the panel
  // back to the scan field.
  await button("Fermer", cashOperations()).press("Escape");
  await expect.poll(() => scanField().evaluate((input) => input.matches(":focus"))).toBe(true);
});

test("an expense that is filled in is neither closed nor replaced without a question", async () => {
  await openTill();
  await fillCashOperation("Dépense", 2500, "Taxi");
  await field("Note", cashOperations()).fill("Reçu ");
  // The note still has the focus, so the scanned characters must be added to it: "Reçu " becomes
  // "Reçu 0012-88".
  await scan("0012-88");
  // The four ways to lose the form are its button, Escape, a click near the corner of the window,
  // outside the panel, and a switch to another type of operation.
  for (const leave of [
    () => button("Fermer", cashOperations()).click(),
    () => page.keyboard.press("Escape"),
    () => page.mouse.click(3, 3),
    () => cashOperations().getByTitle("Dépôt", { exact: true }).click(),
  ]) {
    await leave();
    // Cancelling the question keeps the form filled in, which the next way out needs in order to
    // be asked about too.
    await button("Annuler", dialog("Modifications non enregistrées")).click();
  }
  await button("Enregistrer").click();
  await waitForToast("Opération caisse enregistrée.");
  expect(operationsFor("Taxi")).toMatchObject([{ type: "EXPENSE", amountCents: 250_000, note: "Reçu 0012-88" }]);
  // Once the expense is saved there is nothing left to lose, and the panel must close without a
  // question.
  await button("Fermer", cashOperations()).click();
  await cashOperations().waitFor({ state: "detached" });
});

test("by touch, the keypad leaves the whole form in sight, and no toast lies on a control", async () => {
  await openTill({ touch: true });
  await button("Opérations caisse").tap();
  await cashOperations().getByTitle("Correction", { exact: true }).tap();
  await field("Raison", cashOperations()).fill("Comptage");
  await field("Montant", cashOperations()).fill("500");
  await field("PIN manager").tap();
  await button("7", touchKeyboard()).waitFor();
  // Checked while the keypad is up: both the amount above and the button that saves must stay
  // uncovered.
  for (const control of [field("Montant", cashOperations()), button("Enregistrer")])
    expect(await isUncovered(control)).toBe(true);
  await pressKeys("✓");
  await button("Fermer", cashOperations()).tap();
  await button("Quitter sans enregistrer").tap();

  // From the second one on, their usual place is over the scan field.
  for (const _ of [1, 2, 3]) await page.evaluate("dispatchEvent(new Event('orvela-pos-refresh'))");
  await expect.poll(() => page.locator(".toast").count()).toBe(3);
  const [toasts, scanBox] = [await page.locator(".toasts").boundingBox(), await scanField().boundingBox()];
  // Vertical positions grow downwards, so the toasts must begin below the lower edge of the scan
  // field, which is its top plus its height.
  expect(toasts?.y).toBeGreaterThan((scanBox?.y ?? 0) + (scanBox?.height ?? 0));
});

test("a correction whose amount changes has to be approved anew", async () => {
  await openTill();
  await fillCashOperation("Correction", 5, "Comptage");
  await approveAs({ username: "koffi", pin });
  // The approval was given for 5 F. If the PIN stayed, it would also approve 5,000 F.
  await field("Montant", cashOperations()).fill("5000");
  expect(await field("PIN manager").inputValue()).toBe("");
});

test("a withdrawal whose reply is lost holds the panel open, and its retry records nothing twice", async () => {
  await prepareWithdrawal("Banque");
  // The manager types on the cashier's screen.
  expect(await button("Afficher le mot de passe").count()).toBe(0);
  await approve("0000", "Confirmer le retrait");
  await waitForText("Identifiant ou PIN manager invalide.", confirmation());
  // After the refusal the focus must be back in the PIN field, so that the manager can type at
  // once.
  await field("PIN manager").and(page.locator(":focus")).waitFor();
  // The service does record the withdrawal, and only its reply is replaced by an error. The page
  // therefore can't know whether the money was booked.
  const stopLosing = intercept("cashOperations:create", async (askService) => {
    await askService();
    return { refusal: "INTERNAL_ERROR: Réponse perdue." };
  });
  await approve(pin, "Confirmer le retrait");
  await waitForText("Le résultat de la demande est incertain.", confirmation());
  stopLosing();

  // Escape must not drop the uncertain request. The history can be consulted meanwhile, and the
  // way back to the request has to remain.
  await page.keyboard.press("Escape");
  await button("Voir l’historique").click();
  await waitForText("1 ligne(s)");
  await page.keyboard.press("Escape");
  await button("Revenir à la demande").click();
  // The request comes back with the manager's name still filled in, so the retry needs no new
  // approval.
  expect(await field("Identifiant manager").inputValue()).toBe("koffi");
  await button("Vérifier et réessayer").click();
  await waitForToast("Opération caisse enregistrée.");
  // The first try had already been recorded, so the retry must be recognised as the same request
  // and leave one active withdrawal of 4,000 F.
  expect(operationsFor("Banque")).toMatchObject([{ amountCents: 400_000, status: "ACTIVE" }]);
});

test("a withdrawal that can't be traced lets the cashier go, without its form", async () => {
  await prepareWithdrawal("Coffre");
  // With this refusal a retry can't settle the matter, so unlike a lost reply it must not hold the
  // cashier back.
  refuseRequests("cashOperations:create", "CASH_OPERATION_REPLAY_UNAVAILABLE: Existe déjà.");
  await approve(pin, "Confirmer le retrait");
  await waitForText("ne peut pas être retrouvé automatiquement");
  await button("Fermer", confirmation()).click();
  // The form goes together with the confirmation. If it stayed, the same withdrawal could be sent
  // again, and closing the panel would raise the question about unsaved changes.
  await button("Vérifier le retrait").waitFor({ state: "detached" });
  await button("Fermer", cashOperations()).click();
  await cashOperations().waitFor({ state: "detached" });
});

test("the drawer asks for the user's PIN, and its late reply closes no other panel", async () => {
  await openTill();
  await button("Ouvrir tiroir-caisse").click();
  await field("PIN utilisateur").fill("0000");
  await button("Ouvrir tiroir").click();
  await waitForText("PIN utilisateur invalide.");

  // The reply is held until the PIN panel is closed and another one is open. A page that closes
  // whatever is open on success would then close the wrong panel.
  const release = holdReplies("cashDrawer:open");
  await field("PIN utilisateur").fill(pin);
  await button("Ouvrir tiroir").click();
  await button("Fermer cette fenêtre").click();
  await button("Opérations caisse").click();
  await cashOperations().waitFor();
  release();
  await waitForToast("Ouverture enregistrée. Tiroir non configuré.");
  // Looked at only after the toast, which shows that the late reply has been handled.
  expect(await cashOperations().isVisible()).toBe(true);
});

test("cash control pages through the applied filters, and a late cancellation closes no other detail", async () => {
  // A page holds 24 operations, so 25 deposits leave a single one for the second page.
  for (let number = 1; number <= 25; number++) await deposit(`Apport ${number}`);
  await deposit(settlementDepositReason("CLI-1"));
  await openSignedInPage(shop, { path: "/cash-control", touch: false });
  await button("Filtrer").click();
  await field("Date").selectOption("ALL");
  await searchField().fill("Apport");
  await button("Rechercher").click();
  await waitForText("1-24 sur 25");
  // Chosen but not applied: if paging used it, the deposits would drop out and "25-25 sur 25"
  // would not appear.
  await field("Type").selectOption("EXPENSE");
  await button("Suivant").click();
  await waitForText("25-25 sur 25");
  await button("Précédent").click();

  await row("Apport 25").click();
  // The cancellation of Apport 25 is answered only once the detail of Apport 24 is open. The row
  // of the first must change, and the detail of the second must stay.
  const release = holdReplies("cashOperations:cancel");
  await field("Raison annulation").fill("Compté deux fois");
  await approve(pin, "Annuler l’opération");
  await button("Fermer le détail opération caisse").click();
  await row("Apport 24").click();
  release();
  await waitForToast("Opération caisse annulée.");
  await waitForText("Annulée", row("Apport 25"));
  await waitForText("Apport 24", dialog());
  await button("Fermer le détail opération caisse").click();

  // The search below applies the type as well, and EXPENSE would hide the settlement, which is a
  // deposit.
  await field("Type").selectOption("ALL");
  await searchField().fill("Règlement");
  await button("Rechercher").click();
  await row("Règlement crédit client").click();
  // Cancelling this deposit doesn't bring back the customer's debt, and the detail has to say so
  // beforehand.
  await waitForText("La dette du client restera réglée.", dialog());
  await button("Fermer le détail opération caisse").click();

  // Index 1 is the first entry after ALL. The search finds nothing for that user, yet the choice
  // must remain selected although no row names the user.
  await field("Utilisateur").selectOption({ index: 1 });
  await button("Rechercher").click();
  await waitForText("Aucune opération caisse trouvée", rows());
  expect(await field("Utilisateur").inputValue()).not.toBe("ALL");
});
