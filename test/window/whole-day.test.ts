// The first day of a grocery in Cotonou. This is the real application in its real window, on an empty data directory.
// Everything is done and checked on the screen or on paper, and every expected figure is worked out here by hand.
import { beforeAll, expect, test } from "vitest";
import { unpackComputer } from "./day/computer.ts";
import * as counter from "./day/counter.ts";
import * as office from "./day/office.ts";
import { startDisplay } from "./display.ts";
import { button, dialog, expectCard, expectText, link, row, rows, signOut, waitForText, waitForToast } from "./page.ts";
import { chargeCustomer, expectAmount, expectTicket, pay, startNewSale, takeCash } from "./till.ts";

const awa = { name: "Awa Kossou", username: "awa", pin: "1357" };
const moussa = { name: "Moussa Bio", username: "moussa", pin: "2468" };

// In F CFA. The prices include 18 % of VAT: 5 900 is 5 000 and 900 of tax.
const rice = { name: "Riz", barcode: "6180000000017", price: 5900, cost: 4000 };
const oil = { name: "Huile", barcode: "6180000000024", price: 2950, cost: 1500 };
const soap = { name: "Savon", barcode: "6180000000031", price: 590, cost: 300 };

let computer: Awaited<ReturnType<typeof unpackComputer>>;

beforeAll(startDisplay);

test("a whole day in the shop", { timeout: 900_000 }, async () => {
  computer = await unpackComputer("Comptoir");
  await awaSetsUpHerShop();
  await theGoodsArrive();
  const firstReceipt = await moussaOpensTheDayAndSells();
  await aCustomerHasForgottenHerPurse();
  await thePowerFailsTwice();
  await awaTakesTheCounter(firstReceipt);
  await theDrawerIsRight();
  await awaReadsHerFigures();
  await theBackupUndoesAMistake();
});

async function awaSetsUpHerShop() {
  await computer.start();
  await office.createShop(awa, "Grand marché 7");
  await counter.signInAs(awa);
  await office.nameShop("Épicerie Bel Air", "XOF");
  await office.printEveryReceiptOn("Comptoir");
  await office.acceptMobileMoney("MTN MoMo", "01 97 00 12 34");
  await office.includeTaxInPrices("TVA", 18);
  await office.hireCashier(moussa);
  await office.allowCredit("Dossou", 50_000);
}

async function theGoodsArrive() {
  await office.addSupplier("Grossiste du Port");
  for (const article of [rice, oil, soap]) await office.addProduct(article);
  await office.order("Grossiste du Port", [20, rice], [24, oil], [50, soap]);
  // 20 × 4 000 + 24 × 1 500 + 50 × 300
  await expectText(row("Grossiste du Port"), "131 000 F CFA");
  await office.receiveOrder();
  // This week a bottle of oil costs 2 950 − 590 = 2 360.
  await office.promote(oil, "Semaine de l’huile", 20);
  await signOut();
}

async function moussaOpensTheDayAndSells() {
  await counter.signInAs(moussa);
  await link("Caisse").click();
  await counter.openDay(25_000);

  await counter.scanArticles(rice, rice, oil);
  await expectAmount("Total", 14_160); // 2 × 5 900 + 2 360
  await takeCash(15_000);
  await pay();
  await expectAmount("À rendre au client", 840);
  const receipt = await computer.takeReceipt(
    "Épicerie Bel Air",
    "Caissier Moussa Bio",
    "Riz 11 800 F CFA",
    "Semaine de l’huile -590 F CFA",
    "Total payé 14 160 F CFA",
    "TVA 18,00 % 2 160 F CFA", // 14 160 × 18 / 118
    "Monnaie rendue 840 F CFA",
  );
  expect(receipt).toMatch(/^TV-.*-000001$/);
  await startNewSale();
  return receipt;
}

async function aCustomerHasForgottenHerPurse() {
  await counter.scanArticles(rice, soap, soap, soap);
  await expectTicket("1 Riz", "3 Savon");
  await counter.suspendTicket();

  // While she fetches it, the next customer pays with his telephone.
  await counter.scanArticles(oil, oil);
  await expectAmount("Total", 4720); // 2 × 2 360
  await counter.takeMobileMoney("MTN MoMo", "97 11 22 33");
  await pay();
  await computer.takeReceipt("Mobile Money 4 720 F CFA", "MTN MoMo");
  await startNewSale();

  await counter.resumeTicket();
  await expectTicket("1 Riz", "3 Savon");
  await expectAmount("Total", 7670); // 5 900 + 3 × 590
  await waitForText("Dont TVA (18,00 %)");
  await takeCash(8000);
  await pay();
  await computer.takeReceipt("Montant payé 8 000 F CFA", "Monnaie rendue 330 F CFA");
  await startNewSale();
}

async function thePowerFailsTwice() {
  async function comeBackToTheTill() {
    await computer.start();
    await counter.signInAs(moussa);
  }
  await counter.scanArticles(rice, soap);
  await expectAmount("Total", 6490); // 5 900 + 590
  await takeCash(10_000);
  await computer.losePower("while the sale is being written", pay);

  // Half a sale is no sale. The till has kept the ticket and offers to send it again.
  await comeBackToTheTill();
  const retry = button("Réessayer à l’identique", dialog("Vente à confirmer"));
  await computer.losePower("just after the sale is committed", () => retry.click());

  // This time the sale exists, although nobody was told. The till finds it and does not sell it again.
  await comeBackToTheTill();
  await expectAmount("À rendre au client", 3510);
  const receipt = await computer.takeReceipt("Total payé 6 490 F CFA");
  expect(receipt, "the fourth number: none was lost").toMatch(/-000004$/);
  await startNewSale();
  await expectTicket();
}

/** A cashier may neither give credit nor refund, and takes money out only with a manager's PIN. */
async function awaTakesTheCounter(firstReceipt: string) {
  await counter.withdraw(20_000, "Dépôt à la banque", awa);
  await counter.handTillTo(awa);

  await counter.scanArticles(rice, rice, rice);
  await expectAmount("Total", 17_700); // 3 × 5 900
  await chargeCustomer("Crédit client", "Dossou", 17_700);
  await pay();
  await computer.takeReceipt("Caissier Awa Kossou", "Dossou", "Crédit client 17 700 F CFA");
  await startNewSale();

  // The first customer brings back her oil. She gets what she paid for it, not its usual price.
  await counter.takeBack(oil, firstReceipt, awa);
  await computer.takeReceipt("RETOUR", "Total retour 2 360 F CFA", "Cash 2 360 F CFA");
}

async function theDrawerIsRight() {
  const float = 25_000;
  const cashSales = 14_160 + 7670 + 6490;
  const [refund, withdrawal] = [2360, 20_000];
  await counter.closeDay(float + cashSales - refund - withdrawal);
  await waitForToast("Journée clôturée sans écart.");
}

// The day, with the returned bottle taken off:
//
//            sold                  takings              cost of the goods
//   rice     2 + 1 + 1 + 3 = 7     7 × 5 900 = 41 300   7 × 4 000 = 28 000
//   oil      1 + 2 − 1     = 2     2 × 2 360 =  4 720   2 × 1 500 =  3 000
//   soap     3 + 1         = 4     4 ×   590 =  2 360   4 ×   300 =  1 200
//                                              48 380               32 200
async function awaReadsHerFigures() {
  await office.openReport("Ventes");
  await expectCard("Du brut au net", "Ventes brutes 52 510 F CFA"); // 7 × 5 900 + 3 × 2 950 + 4 × 590
  await expectCard("Du brut au net", "Promotions -1 770 F CFA Retours hors taxes -2 000 F CFA"); // 3 × 590, and the bottle
  await expectCard("Du brut au net", "Net après retours 48 380 F CFA");
  await expectCard("Contribution ventes", "Moussa Bio 4 vente(s) 33 040 F CFA"); // 14 160 + 4 720 + 7 670 + 6 490

  await office.openReport("Taxes");
  await expectCard("Synthèse taxes", "Taxes nettes 7 380 F CFA"); // 48 380 × 18 / 118

  await office.openReport("Profit");
  await expectCard("Statut profit", "COGS 32 200 F CFA Profit exact 8 800 F CFA"); // 48 380 − 7 380 − 32 200

  await office.openReport("Paiements");
  await expectText(row("Cash"), "3 28 320 F CFA"); // 14 160 + 7 670 + 6 490
  await expectText(row("Mobile Money"), "1 4 720 F CFA");
  await expectText(row("Crédit client"), "1 17 700 F CFA");

  await office.openReport("Crédit");
  await expectCard("Solde actuel", "Crédit impayé actuel 17 700 F CFA");
}

async function theBackupUndoesAMistake() {
  await office.backUp();
  await office.changePrice(rice, 59);
  await expectText(row("Riz"), " 59 F CFA");
  await office.restoreBackup();
  await computer.quit();

  // The price is back, and the day is still there: five sales, and on the shelves what came in less what was sold.
  await computer.start();
  await counter.signInAs(awa);
  await link("Produits").click();
  await expectText(row("Riz"), `5 900 F CFA ${20 - 7} `);
  await expectText(row("Huile"), `2 950 F CFA ${24 - 2} `);
  await expectText(row("Savon"), `590 F CFA ${50 - 4} `);
  await link("Historique ventes").click();
  await expect.poll(() => rows().filter({ hasText: "TV-" }).count()).toBe(5);
  await expectText(row("-000004"), "6 490 F CFA");
  await computer.quit();
}
