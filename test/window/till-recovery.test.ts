// No ticket is lost and none is sold twice, whatever interrupts the till.
import { expect, test, vi } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { defaultStore } from "../../main/sales/recovery/record-store.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { resetPrinters } from "../fixtures/printers.ts";
import { draftOf } from "../fixtures/sales.ts";
import { savedTickets } from "../fixtures/till.ts";
import { addUserWith, pin } from "../fixtures/users.ts";
import {
  button,
  currentPath,
  dialog,
  field,
  fillIn,
  goTo,
  holdReplies,
  intercept,
  link,
  openSignedInPage,
  page,
  refuseRequests,
  scan,
  waitForText,
  waitForToast,
} from "./page.ts";
import {
  addProduct,
  completedSale,
  countSales,
  expectAmount,
  expectTicket,
  lastSale,
  openTill,
  pay,
  recoveredTicket,
  resumeRecoveredTicket,
  scanAll,
  scannerIs,
  setUpTillShop,
  shop,
  startNewSale,
  takeCash,
  tool,
} from "./till.ts";

setUpTillShop();

const failure = "INTERNAL_ERROR: Erreur interne.";

/**
 * Leaves the ticket paid but not sold, so a test that wants the sale calls pay() itself. The total
 * has to read 1000 before cash is taken, so the code must stand for one article at that price,
 * such as RIZ or MIEL. With 2000 received, 1000 is to be given back.
 */
async function paidTicket(code = "RIZ") {
  await scanAll(code);
  await expectAmount("Total", 1000);
  await takeCash(2000);
}

/** Not before the other page has taken the place of the till, or what follows would still meet the old one. */
async function comeBack() {
  await page.getByRole("toolbar").waitFor({ state: "detached" });
  await goTo("/sales");
}

test("a lock leaves the ticket on the screen, and the last change before leaving the page is found again", async () => {
  await openTill();
  // The page's clock has to be installed before it can be paused further down. Until then time
  // runs on as usual, so the saves of this first half keep their normal pace.
  await page.clock.install();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  // Saves are refused only from here on, after the first article is on the ticket. The second
  // article must stay on the screen although the service answers its save as a locked session
  // would.
  const acceptSaves = refuseRequests("recovery:saveDraft", "SESSION_LOCKED: Session verrouillée.");
  await scanAll("HUILE");
  await expectTicket("1 Riz", "1 Huile");
  await button("Verrouiller la caisse").click();
  await dialog("Caisse verrouillée").locator("input").fill(pin);
  // Saves get through again before the till is unlocked, so the scan that follows the unlock can
  // reach the disk.
  acceptSaves();
  await button("Déverrouiller").click();
  await dialog("Caisse verrouillée").waitFor({ state: "detached" });
  await scanAll("HUILE");
  await expectTicket("1 Riz", "2 Huile");
  // The screen runs ahead of the disk, so the saved files are polled. On this ticket only the
  // second HUILE gives a quantity of 2.
  await expect.poll(() => savedTickets(shop.dataDirectory).some((text) => /"quantity":\s*2/.test(text))).toBe(true);
  expect(await dialog().count()).toBe(0);

  await tool("Note").click();
  // With the page's clock stopped, only leaving can save the note.
  await page.clock.pauseAt(Date.now() + 3_600_000);
  // The pause jumps an hour ahead, and timers that are due fire on the way. A save still pending
  // from the scans is therefore over before this text is typed, and the text itself starts a timer
  // that can't run out.
  await field("Note").fill("À livrer");
  await goTo("/products");
  await page.getByRole("toolbar").waitFor({ state: "detached" });
  // Time runs again only once the till has gone from the page. Resumed any earlier, an autosave
  // could store the note and the test would no longer show that leaving does it.
  await page.clock.resume();
  await goTo("/sales");
  await recoveredTicket().waitFor();
  // Escape must not cost the cashier the offered ticket: the next line still has to find it there
  // to resume.
  await page.keyboard.press("Escape");
  await resumeRecoveredTicket();
  await tool("Note").click();
  expect(await field("Note").inputValue()).toBe("À livrer");
});

test("a scan that comes before the saved ticket is reported, since that ticket takes its place", async () => {
  await openTill();
  await scanAll("RIZ");
  await expectTicket("1 Riz");
  await goTo("/products");
  await page.getByRole("toolbar").waitFor({ state: "detached" });
  // The list of saved tickets is held back, so the till is on screen without knowing yet that a
  // ticket is waiting. The scan has to fall into that gap, which is why the replies are released
  // only after it.
  const release = holdReplies("recovery:getAvailable");
  await goTo("/sales");
  await scannerIs("en pause");
  await scan("HUILE");
  release();
  await waitForToast("Lecture non ajoutée");
  await resumeRecoveredTicket();
  // HUILE is missing here on purpose: the toast has told the cashier to scan it again, and the
  // saved ticket comes back exactly as it was.
  await expectTicket("1 Riz");
});

test("tickets are suspended, exchanged and given up, and a return waits for an empty till", async () => {
  await openTill();
  await paidTicket();
  await tool("Suspendre").click();
  await page.locator("#pos-suspend-cart-button").click();
  await waitForText("Ce panier a un paiement : il reste en attente", dialog());
  await button("Suspendre le panier").click();
  await scanAll("HUILE");
  await expectTicket("1 Huile");

  // Looks a card up by its text at each use, because the dialog comes to hold both tickets and
  // each card has its own buttons.
  const card = (text: string) => dialog().getByRole("listitem").filter({ hasText: text });
  await tool("En attente (1)").click();
  // A ticket with HUILE is already on the till, so the waiting one can't simply be taken back. The
  // current one has to be suspended first, which the dialog offers below.
  expect(await button("Reprendre").isDisabled()).toBe(true);
  await waitForText("Versements reçus : 2 000 F CFA", card("1 × Riz"));
  await button("Suspendre le panier en cours").click();
  await page.getByLabel("Personnalisée").check();
  // 721 is one hour above the longest duration allowed, so the form answers with its bounds, 1 to
  // 720. The 2 that follows is accepted.
  await field("Durée en heures").fill("721");
  await waitForText("entre 1 et 720");
  await field("Durée en heures").fill("2");
  await button("Suspendre le panier").click();
  await button("Abandonner", card("1 × Huile")).click();
  await button("Abandonner", dialog("Abandonner")).last().click();
  // Giving up the HUILE ticket brings the count from two to one, and the paid ticket is the one
  // left.
  await dialog("Paniers en attente (1)").waitFor();
  await button("Reprendre", card("1 × Riz")).click();
  await expectTicket("1 Riz");
  // The button that removes the 2000 in cash shows that the payment came back together with the
  // article.
  await button(/^Confirmer le retrait de Cash 2.000/).waitFor();

  await page.keyboard.press("F6");
  // The first attempt to clear is refused as if the ticket had changed elsewhere. The dialog must
  // stay open with the reason, so that the same button works once the refusal is lifted.
  const acceptDiscards = refuseRequests("recovery:discard", "RECOVERY_REVISION_CONFLICT: Conflit.");
  await button("Vider panier", dialog()).click();
  await waitForText("Ce panier a été modifié ailleurs.", dialog());
  acceptDiscards();
  await button("Vider panier", dialog()).click();
  // All 2000 is owed here, not the 1000 of change, since no sale was made. Only after that does
  // the till go on to the return that F6 asked for.
  await waitForToast("Panier vidé. À rendre au client : 2 000 F CFA");
  await expect.poll(currentPath).toBe("/returns/new?source=pos");
  await comeBack();
  await paidTicket();
  // The suspended ticket was resumed and cleared, the other given up, so neither is still on hold
  // when the next customer is served.
  await tool("En attente (0)").waitFor();
});

test("a ticket on hold names its customer, and once it has expired the till says what was on it until that is read", async () => {
  const { id: customerId } = insertCustomer({ name: "Afi Mensah" });
  // Goes through the service instead of the screen, so that the test can choose the hour of the
  // suspension. The suspension needs the id and the revision returned by the save, so the save
  // comes first. The price of 16 000 francs and the total of 1 600 000 cents are the same amount.
  async function suspend(note: string) {
    const { token } = shop;
    const draft = draftOf(addProduct(note, 16_000), 1, {
      note,
      customerId,
      payments: [],
      observedTotalCents: 1_600_000,
    });
    const saved = await shop.request("recovery:saveDraft", { token, input: { draft } });
    const input = { draftId: saved?.draftId ?? "", expectedRevision: saved?.revision ?? 0, durationMinutes: 60 };
    await shop.request("recovery:suspend", { token, input });
  }
  await suspend("Robe");
  // The second ticket is put on hold two hours ago for 60 minutes, so it has been expired for an
  // hour once the time is set right again. The first was suspended at the present time and is
  // still valid.
  shop.setTime(new Date(Date.now() - 2 * 60 * 60 * 1000));
  await suspend("Veste");
  shop.setTime(null);

  const expired = () => page.getByRole("alert").filter({ hasText: "Des paniers en attente ont expiré" });
  // Opening the till twice shows that seeing the message is not enough to make it go away. Only
  // closing it, after the loop, counts as having read it.
  for (const _ of ["unread", "read"]) {
    await openTill();
    await waitForText("Veste · Afi Mensah · 1 × Veste · 16 000 F CFA", expired());
  }
  await button("Fermer", expired()).click();
  await expired().waitFor({ state: "detached" });
  await openTill();
  // One ticket is left on hold, the one that has not expired. Waiting for its card also gives the
  // reopened till time to load before the absence of the message is checked without waiting.
  await tool("En attente (1)").click();
  await waitForText(/· Afi Mensah ·/, dialog().getByRole("listitem").filter({ hasText: "Robe" }));
  expect(await expired().count()).toBe(0);
});

test("money on a ticket without articles is asked about, and never pays for the next customer unseen", async () => {
  await openTill();
  await paidTicket();
  await button("Ajuster Riz").click();
  // With its only article gone, the ticket has no total left but still holds the 2000 received.
  await button("Retirer du panier").click();
  const advice = "2 000 F CFA reçus pour un panier sans article";
  await waitForText(advice, page.getByRole("complementary"));

  await button("Afficher le menu").click();
  await link("Produits").click();
  await waitForText(advice, dialog("Un panier est en cours"));
  await button("Annuler").click();
  expect(await currentPath()).toBe("/sales");
  // The article may belong to the next customer, so the till points out the earlier payment when
  // the scan comes in.
  await scanAll("HUILE");
  await waitForToast("Ce panier a déjà un paiement de 2 000 F CFA.");
  await button("Ajuster Huile").click();
  await button("Retirer du panier").click();

  await page.keyboard.press("F6");
  await waitForText(advice, dialog());
  await button("Vider panier", dialog()).click();
  await expect.poll(currentPath).toBe("/returns/new?source=pos");
  await comeBack();
  await scanAll("HUILE");
  await expectAmount("Total", 500);
  // HUILE costs 500, which the 2000 from before would have covered. That Pay is off proves that
  // the money went away with the cleared ticket.
  expect(await button(/^Payer/).isDisabled()).toBe(true);
});

test("clearing waits for a first save that is under way, and leaves no ticket behind", async () => {
  await openTill();
  // The service gets the save and writes it, but the page never hears so until the release.
  // Clearing therefore meets a ticket that is on disk while the page still takes its save to be
  // under way.
  const release = holdReplies("recovery:saveDraft");
  await scanAll("RIZ", "RIZ");
  await expectTicket("2 Riz");
  // Without this wait the clearing could come before anything was written, and the empty directory
  // at the end would prove nothing.
  await expect.poll(() => savedTickets(shop.dataDirectory)).not.toEqual([]);
  await tool("Vider").click();
  await waitForText("1 article(s) et 0 paiement(s)", dialog());
  await button("Vider", dialog()).click();
  // Released only after the clearing was confirmed, so the clearing has to wait for this reply
  // before it can remove the saved ticket.
  release();
  await scannerIs("prêt");
  await expectTicket();
  expect(savedTickets(shop.dataDirectory)).toEqual([]);
});

test("payments are off while the ticket can't be listed or saved, and the retry mends both", async () => {
  // The till is not opened with openTill here, because the refusal has to be in place before the
  // till asks for its saved tickets.
  await openSignedInPage(shop);
  const acceptListings = refuseRequests("recovery:getAvailable", failure);
  await goTo("/sales");
  await dialog("Protection de récupération").waitFor();
  acceptListings();
  await button("Réessayer la sauvegarde").click();
  await paidTicket();

  // Only the save that the button starts gets through, so that no autosave can mend it first.
  const retrying = page.locator("button:disabled", { hasText: "Réessayer la sauvegarde" });
  // The retry button is disabled while its retry runs, and this is how the handler tells that save
  // from an autosave. One passes on to the service, the other gets the refusal.
  const acceptSaves = intercept("recovery:saveDraft", async (askService) =>
    (await retrying.isVisible()) ? askService() : { refusal: failure },
  );
  await tool("Note").click();
  await field("Note").fill("Fragile");
  await button("Détails").click();
  // The 2000 taken covers the total of 1000, so it is the failed save alone that keeps Pay off.
  expect(await button(/^Payer/).isDisabled()).toBe(true);
  await button("Réessayer la sauvegarde").click();
  acceptSaves();
  await scannerIs("prêt");

  // The refusal is set after the till has its products, so it strikes what is loaded around the
  // sale. The sale must still be recorded, with the failure shown beside it as an alert.
  refuseRequests("products:list", "FORBIDDEN: Accès refusé.");
  await pay();
  await waitForToast(/^Vente .* enregistrée\./);
  await completedSale().getByRole("alert").waitFor();
});

test("a refused sale comes back for editing; a sale whose reply is lost is not made again", async () => {
  const { id } = addProduct("Miel", 1000);
  // Writes to the database behind the till's back, so the page goes on showing the stock it knew
  // when the article was scanned.
  const setStock = (stockQuantity: number) => getDatabaseClient().updateOne("Product", { id }, { stockQuantity });
  const before = countSales();
  await openTill();
  await paidTicket("MIEL");
  setStock(0);
  await pay();
  const refusedSale = dialog("Vente non enregistrée");
  await waitForText("Reprenez le panier pour le corriger", refusedSale);
  await waitForText("Miel · 0 en stock", refusedSale);
  setStock(5);
  // The resumed ticket still has its payment, which is why pay() follows below without new cash.
  await resumeRecoveredTicket();

  // The service does its work to the end and the sale is recorded, but the page is told that it
  // failed. The till has to find the recorded sale instead of submitting a second one.
  intercept("recovery:submit", async (askService) => {
    await askService();
    return { refusal: failure };
  });
  await pay();
  await expectAmount("À rendre au client", 1000);
  await startNewSale();
  await scannerIs("prêt");
  await expectTicket();
  // One sale in all: the attempt without stock recorded nothing, and the lost reply caused no
  // repetition.
  expect(countSales()).toBe(before + 1);
  resetPrinters(shop.desktop);
  await tool("Imprimer").click();
  await waitForToast(`Reçu ${lastSale().reference} envoyé à l’impression.`);
});

test("a sale is refused once for the discounts that the role has lost, and resumed without them", async () => {
  const rights = ["pos.access", "sales.create", "products.read", "payments.cash", "payments.create"] as const;
  const cashier = addUserWith("lina", [...rights, "sales.apply_global_discount", "sales.apply_line_discount"]);
  await openTill({ username: "lina" });
  await scanAll("RIZ");
  await button("Ajuster Riz").click();
  await field("Remise", dialog()).fill("100");
  await button("Appliquer la remise ligne").click();
  await tool("Remises & promos").click();
  await field("Remise globale").fill("200");
  await field("Remise globale").press("Enter");
  // 1000 less 100 on the line and 200 on the whole ticket.
  await expectAmount("Total", 700);
  await takeCash(2000);
  // The role is replaced while the ticket is on the screen, by that of a second user created only
  // to get a role without the discount rights.
  getDatabaseClient().updateOne("User", { id: cashier.id }, { roleId: addUserWith("without", rights).roleId });
  await pay();
  await waitForText("Vous n’avez pas la permission", dialog("Vente non enregistrée"));
  await resumeRecoveredTicket();
  // Both discounts are gone, so the total is back at 1000. The 2000 received before still covers
  // it, and the sale can go through at once.
  await expectAmount("Total", 1000);
  await pay();
  await completedSale().waitFor();
});

test("an unpaid ticket goes on when its cash day is closed and the next one opened", async () => {
  await openTill({
    permissions: ["pos.access", "sales.create", "products.read", "cash_session.open", "payments.cash"],
  });
  // Other tests of this file share the data directory and may have left tickets there, so those
  // present beforehand are set aside.
  const ticketsOfOthers = savedTickets(shop.dataDirectory);
  await paidTicket();
  const savedPayment = expect.stringMatching(/"payments":\s*\[\s*\{/);
  const ownTickets = () => savedTickets(shop.dataDirectory).filter((text) => !ticketsOfOthers.includes(text));
  // The payment must be on disk before the day is closed and the page left, or the resumed ticket
  // might come back without it.
  await expect.poll(ownTickets).toContainEqual(savedPayment);
  await closeCashDay(shop);
  await scanAll("HUILE");
  await waitForText("SESSION REQUISE");
  // Articles can still be scanned without an open day, but money can't be taken.
  await button("Cash").click();
  await waitForText("Une session de caisse ouverte est requise.", page.getByRole("complementary"));
  await goTo("/products");
  await comeBack();
  await resumeRecoveredTicket();
  await fillIn({ Note: "Fonds de caisse" });
  await button("Ouvrir la journée").click();
  await waitForText("SESSION ACTIVE");

  // The day is closed and the next opened through the fixtures, not the screen. The ticket is
  // still paid, since 2000 covers the 1500 that it comes to with HUILE.
  await closeCashDay(shop);
  const { openedAt } = await openCashDay(shop);
  await pay();
  await completedSale().waitFor();
  // The sale must belong to the day that is open when it is made, not to the one in which its cash
  // was taken. The opening time identifies that day.
  expect(getDatabaseClient().get("CashSession", { id: lastSale().cashSessionId ?? "" }).openedAt).toEqual(
    new Date(openedAt),
  );
});

test("no tile can join a ticket that is being sold, and the change stays in sight across a lock", async () => {
  await openTill();
  await paidTicket();
  // With the reply held back, the sale stays under way for as long as the test needs to try the
  // product cards.
  const releaseSale = holdReplies("recovery:submit");
  await pay();
  await button("Cartes produits").click();
  expect(await dialog("Cartes produits").count()).toBe(0);
  releaseSale();
  await completedSale().waitFor();

  // The completed sale is still open over the page, and a real click would wait for the button to
  // be uncovered. The event is sent straight to it instead.
  await button("Verrouiller la caisse").dispatchEvent("click");
  await dialog("Caisse verrouillée").locator("input").fill(pin);
  // The till lists its saved tickets again after the unlock. The change has to show before that
  // answer arrives, so the answer is held back until it has been seen.
  const releaseListing = holdReplies("recovery:getAvailable");
  await button("Déverrouiller").click();
  await dialog("Caisse verrouillée").waitFor({ state: "detached" });
  await expectAmount("À rendre au client", 1000);
  releaseListing();
  await startNewSale();
  await scannerIs("prêt");
});

// Each case has the name of the way out and the action that takes it. The retry sends the same
// submission again, while the copy is a new ticket that must be paid for with pay().
test.each([
  ["retried as it was", () => button("Réessayer à l’identique").click()],
  ["copied for editing", () => button("Créer une copie modifiable").click().then(pay)],
])("a submission that was cut off before its sale is %s", async (_, finish) => {
  const before = countSales();
  await openTill();
  await paidTicket();
  // Keeps the real method, bound to its store, because the replacement below has to call it after
  // the spy has taken its place.
  const update = defaultStore.update.bind(defaultStore);
  // The record is stored first and the error thrown afterwards, so the store holds a ticket marked
  // as being submitted for which no sale exists. Other updates pass unchanged.
  const cutOff = vi.spyOn(defaultStore, "update").mockImplementation(async (...change) => {
    const record = await update(...change);
    if (record.state === "SUBMITTING") throw new Error("Cut off");
    return record;
  });
  await pay();
  await dialog("Vente à confirmer").waitFor();
  // The real method has to be back before the ticket is finished, or the new attempt would be cut
  // off at the same point.
  cutOff.mockRestore();
  await finish();
  await completedSale().waitFor();
  expect(countSales()).toBe(before + 1);
});
