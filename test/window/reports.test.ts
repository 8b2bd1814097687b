// The dashboard and the reports page, end to end, on a few sales of today and one of the day before.

import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { maxReportDays } from "../../main/reports/report-period.ts";
import { auditedAs } from "../fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { announceNews } from "../fixtures/news.ts";
import { insertProduct } from "../fixtures/products.ts";
import { returnGoods } from "../fixtures/returns.ts";
import { sell } from "../fixtures/sales.ts";
import { insertTaxCategory, setTaxMode } from "../fixtures/taxes.ts";
import { openSession } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  currentPath,
  errorLine,
  expectCard,
  field,
  goTo,
  group,
  heading,
  holdReplies,
  isUncovered,
  link,
  openSignedInPage,
  page,
  refuseRequests,
  type SignedInPageOptions,
  waitForText,
} from "./page.ts";

/**
 * Checks the figures that the dashboard and the reports page draw from one small set of sales,
 * down to the cent. The set is made once, before the tests: a Tuesday that is closed and a
 * Wednesday that stays open, both in the same shop. Most tests open a page through open(), which
 * puts the browser's clock on that Wednesday, and then compare the text of cards. The tests share
 * the shop and its database, so a change to the sales, prices or tax above alters the sums
 * expected further down.
 */
const [tuesday, wednesday] = [new Date("2025-03-04T10:00"), new Date("2025-03-05T10:00")];
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
  // 2000 basis points are 20 %, added on top of the price: a bag of rice at 1000 cents is sold for
  // 1200, a delivery at 500 for 600.
  insertTaxCategory("vat", [{ name: "Taxe sur la valeur", code: "TVA", rateBps: 2000 }]);
  setTaxMode("ADDED", "vat");
  const stock = { stockQuantity: 10, lowStockThreshold: 5 };
  const rice = insertProduct({ name: "Riz", salePriceCents: 1000, purchasePriceCents: 600, ...stock });
  const delivery = insertProduct({ name: "Livraison", salePriceCents: 500, kind: "SERVICE" });

  await beginDay(tuesday);
  await sell(shop, [{ productId: rice.id, quantity: 5 }]);
  // The empty filter matches every sale line, and at this moment Tuesday's is the only one. Run
  // after Wednesday's sales, it would mark theirs too, and the day's profit could no longer be
  // expected as exact.
  getDatabaseClient().update("SaleItem", {}, { costSnapshotSource: "LEGACY" });
  await closeCashDay(shop);
  await beginDay(wednesday);
  // One of the three bags comes back, so Wednesday keeps two: 36,00 € sold less 12,00 € refunded.
  // The stock goes 10 - 5 - 3 + 1 = 3.
  await returnGoods(shop, await sell(shop, [{ productId: rice.id, quantity: 3 }]), [1]);
  // The credit payment has to match the total with tax: 2 × 500 = 1000, plus 200 of tax, is 1200.
  await sell(shop, [{ productId: delivery.id, quantity: 2 }], {
    customerId: insertCustomer({ creditLimitCents: 10_000 }).id,
    payments: [{ method: "CUSTOMER_CREDIT", amountCents: 1200 }],
  });
});
afterAll(() => shop.close());

/**
 * Moves the clock before it opens the session and the cash day, and leaves the new token on the
 * shared shop for the sales that follow.
 */
async function beginDay(morning: Date): Promise<void> {
  shop.setTime(morning);
  shop.token = openSession();
  await openCashDay(shop);
}

/** Shows a page with the same Wednesday on its clock as the service has. */
async function open(path: string, options: SignedInPageOptions = {}): Promise<void> {
  // The sign-in lands on another page first, so that the clock is already fixed when the page
  // under test is loaded and works out its period. The options come last and can replace these
  // defaults.
  await openSignedInPage(shop, { currency: "EUR", path: "/products", ...options });
  await page.clock.setFixedTime(wednesday);
  await goTo(path);
}

test("the dashboard shows the day, then the week, and drops its figures when a request fails", async () => {
  await open("/");
  // Rice 36,00 € less the 12,00 € returned, plus 12,00 € of deliveries on credit.
  await expectCard("Ventes nettes du jour", "36,00 € 2 vente(s)");
  await expectCard("État caisse", "Caisse ouverte");
  await expectCard("État caisse", "Écart caisse Non disponible Ventes cash 36,00 €");
  // Profit is counted without tax: 20,00 € of rice kept and 10,00 € of deliveries, less two bags
  // at a cost of 6,00 €.
  await expectCard("Profit brut exact", "18,00 € COGS 100 %");
  await expectCard("Paiements reçus par méthode", "Nb Montant reçu Espèces 1 36,00 € Remboursements");
  await expectCard("Remboursements par méthode", "Montant remboursé Espèces 1 12,00 €");
  await expectCard("Riz", "Riz 3/5");
  await page.getByText("1 note").click();
  await waitForText("sont présentés séparément");

  // While the reply is held back, the period buttons must be locked and the day's figures must
  // stay in sight. Both can be checked only before release().
  const release = holdReplies("reports:range");
  await button("Cette semaine").click();
  await expect.poll(() => button("Ce mois").isDisabled()).toBe(true);
  await expectCard("Ventes nettes du jour", "36,00 €");
  release();
  await expectCard("Ventes nettes période", "96,00 € 3 vente(s)");
  // Tuesday adds 50,00 € without tax and five bags of cost: 80,00 - 7 × 6,00 = 38,00 €. Its LEGACY
  // line turns the profit from exact to estimated.
  await expectCard("Profit brut estimé", "38,00 € COGS 75 %");

  const accept = refuseRequests("reports:range", "DATABASE_BUSY: La base est occupée.");
  await button("Ce mois").click();
  await waitForText("Tableau de bord indisponible");
  expect(await page.locator(".metric, .segmented").count()).toBe(0);
  accept();
  await button("Recharger le tableau de bord").click();
  await expectCard("Ventes nettes période", "96,00 €");
  // This write goes straight to the table. The announcement after it is what the page has to react
  // to, as nothing is clicked or reloaded here.
  getDatabaseClient().update("Product", { name: "Riz" }, { stockQuantity: 2 });
  announceNews();
  await expectCard("Riz", "Riz 2/5");
  // The week and the month were opened. That the figures follow is no look at them.
  expect(auditedAs("reports.sensitive.viewed")).toHaveLength(2);
});

test("the reports page shows one report in nine views, and keeps it when a period is refused", async () => {
  await open("/reports");
  await expectCard("Ventes nettes", "36,00 €");
  // The share is that of cash in all payments of the day: 36,00 of 48,00 € is 75 %.
  await expectCard("Mix d’encaissement", "Cash 1 transaction(s) 36,00 € 75 % Crédit client");
  await expectCard("Signaux déterministes", "12,00 € remboursés sur 1 vente(s).");

  await field("Période").selectOption("ALL");
  await expectCard("Fiabilité des chiffres", "Profit estimé Estimé Période Tout (depuis le début) · 75 %");
  await expectCard("Signaux déterministes", "1 ligne(s) sans coût historique.");
  // From here on a request for figures would fail. The views below must therefore be drawn from
  // the report already loaded, and the count of error lines after the loop shows that none asked
  // again.
  const accept = refuseRequests("reports:range", "INTERNAL_ERROR: A view needs no request.");
  // Sums over both days: cost is 7 × 6,00 = 42,00 €, rice brings 7 × 12,00 = 84,00 €, and tax is
  // 10,00 + 6,00 + 2,00 = 18,00 €, less 2,00 € for the returned bag.
  for (const [view, title, text] of [
    ["Ventes", "Du brut au net de période", "Remises manuelles 0,00 € Promotions 0,00 € Retours hors taxes -10,00 €"],
    ["Profit", "Statut profit et couverture COGS", "COGS 42,00 € Coût estimé"],
    ["Paiements", "Détail encaissement", "Total encaissé 96,00 € Ventes crédit 12,00 €"],
    ["Produits", "Top 20 période", "10 article(s) R Riz Sans code 84,00 € Qté nette 7 · Retournée 1"],
    ["Services", "Prestations nettes", "2 prestation(s) vendue(s)"],
    [
      "Caisse",
      "Sessions et écarts",
      "Espèces comptées Non disponible Écart (2 journées) Non disponible Dont à l’ouverture",
    ],
    ["Crédit", "Solde actuel et activité période", "Crédit impayé actuel 12,00 €"],
    ["Taxes", "Taxes par code", "TVA Taxe sur la valeur Ajoutées au prix 20,00 % 18,00 € 2,00 € 16,00 €"],
  ] as const) {
    await button(view, group("Vues des rapports")).click();
    await expectCard(title, text);
  }
  expect(await errorLine().count()).toBe(0);
  accept();

  // Changing one date by hand turns the chosen period into a custom one. Its start still reaches
  // far back, so the service's limit on days is exceeded, and the earlier figures must remain.
  await field("Au").fill("2025-03-04");
  expect(await field("Période").inputValue()).toBe("CUSTOM");
  await button("Filtrer").click();
  await waitForText("La période ne peut pas dépasser 370 jours.");
  await expectCard("Ventes nettes", "96,00 €");
});

test("a narrow window keeps the whole period form, whose dates begin with the day in French", async () => {
  await open("/reports", { size: { width: 1180, height: 760 } });
  // The same digits would give 2 January if the month came first.
  await field("Du").pressSequentially("01022025");
  expect(await field("Du").inputValue()).toBe("2025-02-01");
  expect(await isUncovered(button("Filtrer"))).toBe(true);
});

test("in English the dashboard and a refused period show none of the service's French", async () => {
  const setLanguage = (displayLanguage: "fr" | "en") =>
    void getDatabaseClient().update("CompanySettings", {}, { displayLanguage });
  setLanguage("en");
  // The language is stored in the shared database, so it is put back even when the test fails. The
  // later tests look for French text.
  onTestFinished(() => setLanguage("fr"));
  await open("/");
  await waitForText("Super Admin", page.locator("[data-sidebar]"));
  await expectCard("Payments received by method", "Cash 1 €36.00 Refunds by method");
  await page.getByText("1 note").click();
  await waitForText("Credit sales and credit payments are shown separately.");

  await goTo("/reports");
  await field("From").fill("2020-01-01");
  await button("Filter").click();
  await waitForText(`The period cannot be longer than ${maxReportDays} days.`);
});

test("a cashier who may see no figures begins at the till, and is shown the way back to it", async () => {
  // No path is passed, because the page on which this user lands is itself under test.
  await openSignedInPage(shop, { permissions: ["pos.access"] });
  for (const [path, title] of [
    ["/users", "Accès refusé"],
    ["/", "Tableau de bord"],
  ] as const) {
    // On the first pass this checks where the sign-in leads, on the second where the link of the
    // pass before led.
    await expect.poll(currentPath).toBe("/sales");
    await goTo(path);
    await heading(title).waitFor();
    await link("Aller à la caisse").click();
  }
});

test("both pages say what the user may not see", async () => {
  await open("/", { permissions: ["reports.sales.view"] });
  await waitForText("paiements, profit, crédits, stock faible, caisse");
  expect(await page.locator(".metric").count()).toBe(4);
  await goTo("/reports");
  await button("Détails").click();
  await expectCard("Fiabilité des chiffres", "Bloc profit Masqué ou indisponible");
  expect(await page.locator(".metric").count()).toBe(2);
  await button("Paiements").click();
  await waitForText("Paiements non disponibles");

  // This permission opens neither page's figures, so each shows its own notice instead of cards.
  await open("/", { permissions: ["sales.read"] });
  await waitForText("Accès limité au tableau de bord");
  await goTo("/reports");
  await waitForText("Permission insuffisante.");
});
