/*
 * Prints a sample sale through receiptHtml and compares the visible text, mostly in French. The
 * print helper merges overrides into the sample sale and the shared settings, and linesOf turns
 * the document into trimmed lines, with any drawing shown as [code]. It splits at a body tag
 * without attributes, so adding one to that tag would leave no lines at all. Checks on escaping,
 * classes and non-breaking spaces read the raw document, because linesOf drops tags and evens out
 * spaces.
 */
import { expect, test } from "vitest";
import type { defaultReceiptConfig } from "../settings/receipt-config.ts";
import type { ReceiptSettings } from "./receipt-parts.ts";
import { type ReceiptDocumentOptions, type ReceiptSale, receiptHtml } from "./sale-receipt.ts";
import { buildReceiptPreviewSale } from "./sample-sale.ts";

/**
 * The company name has an apostrophe and angle brackets so that escaping shows. The address has
 * outer spaces, Windows line ends and a blank line, and must still print as two trimmed lines.
 */
const settings: ReceiptSettings = {
  displayLanguage: "fr",
  companyName: "L'épicerie <Bel Air>",
  logoPath: null,
  address: "  1, rue du Port \r\n\r\nCotonou",
  phone: null,
  currency: "EUR",
  receiptFooterMessage: null,
};
/**
 * Months count from 0, so 11 is December and the receipt says 21/12/2026.
 */
const soldAt = new Date(2026, 11, 21, 18, 20);

/**
 * Both levels are optional: a test may name one group and, within it, one setting.
 */
type Config = { [Group in keyof typeof defaultReceiptConfig]?: Partial<(typeof defaultReceiptConfig)[Group]> };

/**
 * Overrides replace whole fields of the sample sale and nothing is recalculated. A test that
 * changes payments or a tax total must therefore set any related amounts it relies on.
 */
const print = ({
  taxMode = "DISABLED",
  sale,
  config,
  options,
}: {
  taxMode?: string;
  sale?: Partial<ReceiptSale>;
  config?: Config;
  options?: ReceiptDocumentOptions;
} = {}) =>
  receiptHtml(
    { ...buildReceiptPreviewSale({ displayLanguage: "fr", taxMode }, soldAt), ...sale },
    { ...settings, receiptConfig: config },
    options,
  );

/** The texts of the body, one per receipt line, with ordinary spaces. */
const linesOf = (document: string): string[] =>
  (document.split("<body>")[1] ?? "")
    .replaceAll(/<svg.*?<\/svg>/gs, "[code]")
    .replaceAll(/<\/(p|div|h1|h2|td|section)>|<\/strong>\n/g, "\n\n")
    .replaceAll(/<\/span>(?=<(span|strong))/g, ": ")
    .replaceAll(/<[^>]+>/g, "")
    .split("\n")
    .map((line) => line.replaceAll(/\s/g, " ").trim())
    .filter(Boolean);

// The amounts agree with each other: the articles give 40,99 + 23,98 + 2,99 = 67,96 before taxes,
// 10,18 of tax makes 78,14, and 88,14 handed over less 10,00 of change is 78,14 again. The company
// name stays escaped because linesOf doesn't decode entities.
test("the sample sale, taxes on top", () => {
  expect(linesOf(print({ taxMode: "ADDED" }))).toEqual([
    "L&#039;épicerie &lt;Bel Air&gt;",
    "1, rue du Port",
    "Cotonou",
    "Vente: SALE-MAIN-REG1-000128",
    "Date: 21/12/2026 18:20",
    "Caisse: Caisse principale",
    "Session: SESSION-2026-001",
    "Caissier: Lucas M.",
    "Client",
    "Amina Diallo",
    "Code CUST-ORVELA-MAIN-000042",
    "+221 77 123 45 67 / amina@example.com",
    "Chemise Oxford - Bleu / M",
    "SKU OXF-BLU-M / Code 628000000101",
    "1 x 45,99 €",
    "Remise ligne -5,00 €",
    "40,99 €",
    "Café moulu 340 g",
    "SKU CAFE-340 / Code 628000000202",
    "2 x 12,99 €",
    "Duo café -2,00 €",
    "23,98 €",
    "Sac réutilisable",
    "SKU BAG-001",
    "1 x 2,99 €",
    "2,99 €",
    "Sous-total: 74,96 €",
    "Remises: -5,00 €",
    "Promotions: -2,00 €",
    "Total avant taxes: 67,96 €",
    "Taxes: 10,18 €",
    "TPS 5,00 %: 3,40 €",
    "TVQ 9,98 %: 6,78 €",
    "Total: 78,14 €",
    "Montant payé: 88,14 €",
    "Monnaie rendue: 10,00 €",
    "Paiements",
    "Paiement mixte",
    "Cash: 50,00 €",
    "Carte: 38,14 €",
    "Réf. AUTH-8F42",
    "[code]",
    "SALE-MAIN-REG1-000128",
    "Merci de votre achat.",
    "Propulsé par Orvela POS",
  ]);
});

// Included taxes follow the total and added ones precede it. In the last case only the tax total
// is overridden, so the tax row appears while the total keeps its 67,96.
test.each<[string, Parameters<typeof print>[0], string[]]>([
  [
    "included",
    { taxMode: "ADVANCED" },
    ["Total payé: 67,96 €", "Dont taxes: 8,85 €", "TPS 5,00 %: 2,95 €", "TVQ 9,98 %: 5,90 €"],
  ],
  [
    "included, no details",
    { taxMode: "INCLUDED", config: { content: { showTaxDetails: false } } },
    ["Total payé: 67,96 €"],
  ],
  [
    "added, no details",
    { taxMode: "ADDED", config: { content: { showTaxDetails: false } } },
    ["Total avant taxes: 67,96 €", "Taxes: 10,18 €", "Total: 78,14 €"],
  ],
  ["none", {}, ["Total: 67,96 €"]],
  ["recorded before taxes were switched off", { sale: { taxTotalCents: 100 } }, ["Taxes: 1,00 €", "Total: 67,96 €"]],
])("taxes %s", (_, receipt, expected) => {
  const lines = linesOf(print(receipt));
  // Only the rows between the promotions and the amount paid are compared, which is where the
  // total and the taxes stand.
  const from = lines.indexOf("Promotions: -2,00 €") + 1;
  expect(
    lines.slice(
      from,
      lines.findIndex((line) => line.startsWith("Montant payé")),
    ),
  ).toEqual(expected);
});

test("the promotions of an article give its total, also with its share of the cart's", () => {
  const [item] = buildReceiptPreviewSale({ displayLanguage: "fr", taxMode: "" }).items;
  // Narrows the type, as the first element of an array may be undefined.
  if (!item) throw new Error("The sample sale has items.");
  // Half of the 300 cents that the article gets below, so one snapshot leaves a rest and two leave
  // none.
  const snapshot = {
    promotionName: "Été",
    promotionCodeMasked: "****-EFGH",
    discountAmountCents: 150,
    applicationLevel: "CART" as const,
  };
  // The space in the pattern keeps out the Promotions row of the totals, where an s follows
  // instead.
  const promotionsOf = (promotionSnapshots: (typeof snapshot)[]) =>
    linesOf(print({ sale: { items: [{ ...item, promotionTotalCents: 300, promotionSnapshots }] } })).filter((line) =>
      /^(Promotion|Été) /.test(line),
    );
  expect(promotionsOf([])).toEqual(["Promotion -3,00 €"]);
  // 300 in all less 150 named leaves 150 for the unnamed line.
  expect(promotionsOf([snapshot])).toEqual(["Été · Code ****-EFGH -1,50 €", "Promotion -1,50 €"]);
  // A snapshot of 0 cents gets no line, so the full 300 stay unnamed.
  expect(promotionsOf([{ ...snapshot, discountAmountCents: 0 }])).toEqual(["Promotion -3,00 €"]);
  expect(promotionsOf([snapshot, snapshot])).toEqual(Array(2).fill("Été · Code ****-EFGH -1,50 €"));
  // On the sale itself, a CART snapshot is named below the totals.
  expect(linesOf(print({ sale: { promotionSnapshots: [snapshot] } }))).toContain("Été · Code ****-EFGH -1,50 €");
});

test("an English receipt in F CFA has the day first, hides no cents and has no French words of the system's own", () => {
  // 4 March: with both numbers below 13, a swapped day and month would still look like a valid
  // date, so the order is really tested.
  const sale = buildReceiptPreviewSale({ displayLanguage: "en", taxMode: "ADDED" }, new Date(2026, 2, 4, 18, 20));
  const receipt = receiptHtml(
    { ...sale, registerName: "Caisse principale" },
    {
      ...settings,
      displayLanguage: "en",
      currency: "XOF",
      address: "Adresse principale",
      receiptFooterMessage: "Merci de votre achat.",
    },
  );
  const lines = linesOf(receipt);
  // The French default name of the register is shown in the language of the receipt.
  expect(lines).toContain("Register: Main register");
  expect(lines).not.toContain("Main address");
  expect(lines.filter((line) => /Merci|Thank/.test(line))).toEqual(["Thank you for your purchase."]);
  expect(lines).toContain("Date: 04/03/2026, 18:20");
  // Amounts are in hundredths for this currency too: 1000 prints without decimals, but 7814 keeps
  // its .14.
  expect(lines).toContain("Change: F CFA 10");
  expect(lines).toContain("Total: F CFA 78.14");
  // Matched against the raw document, since linesOf would turn a non-breaking space into an
  // ordinary one.
  expect(receipt, "no line may break after the minus sign").toMatch(/<span class="unit">-F\sCFA\s2<\/span>/);
});

test("what a sale still owes or got back is always said", () => {
  // The two statuses give a badge each. The 500 cents still owed appear twice, as a row of the
  // totals and as a badge.
  const sale = {
    status: "PARTIALLY_REFUNDED",
    returnStatus: "PARTIAL",
    amountRemainingCents: 500,
    returnedAmountCents: 250,
  };
  expect(linesOf(print({ sale }))).toEqual(
    expect.arrayContaining([
      "Restant: 5,00 €",
      "Vente retournée partiellement",
      "Retour partiel",
      "Reste à payer 5,00 €",
      "Déjà retourné 2,50 €",
    ]),
  );
});

// In the last case 6796 less 4000 on credit leaves 2796 in cash, and with 204 of change the
// customer handed over 3000. With everything on credit, the row for the amount paid disappears.
test.each([
  [6796, 0, ["Total: 67,96 €", "Crédit client: 67,96 €"]],
  [4000, 0, ["Total: 67,96 €", "Montant payé: 27,96 €", "Crédit client: 40,00 €"]],
  [4000, 204, ["Total: 67,96 €", "Montant payé: 30,00 €", "Crédit client: 40,00 €", "Monnaie rendue: 2,04 €"]],
])("credit of %i cents is not called paid, with %i cents of change", (creditCents, changeAmountCents, expected) => {
  const payments = [
    { method: "CUSTOMER_CREDIT", amountCents: creditCents, changeAmountCents: null, reference: null },
    { method: "CASH", amountCents: 6796 - creditCents, changeAmountCents, reference: null },
  ];
  // Taxes are included here, so without the credit the total would be labelled as paid.
  const sale = { payments, totalCents: 6796, amountPaidCents: 6796, taxTotalCents: 0, changeAmountCents };
  const lines = linesOf(print({ taxMode: "INCLUDED", sale }));
  const from = lines.findIndex((line) => line.startsWith("Total"));
  expect(lines.slice(from, lines.indexOf("Paiements"))).toEqual(expected);
});

test("a payment of nothing isn't listed, yet makes the payments mixed", () => {
  const payments = [
    { method: "CASH", amountCents: 6796, changeAmountCents: null, reference: null },
    { method: "CARD", amountCents: 0, changeAmountCents: null, reference: null },
  ];
  const lines = linesOf(print({ sale: { payments } }));
  expect(lines).toContain("Paiement mixte");
  expect(lines).not.toContain("Carte: 0,00 €");
  expect(linesOf(print({ sale: { payments: [] } }))).not.toContain("Paiements");
});

test("the code stands where the store wants it, or not at all", () => {
  const top = linesOf(print({ config: { scannableCode: { position: "TOP", showText: false } } }));
  // At the top, the code stands between the sale's facts and the customer. With showText off, no
  // reference follows it.
  expect(top[top.indexOf("[code]") - 1]).toBe("Caissier: Lucas M.");
  expect(top[top.indexOf("[code]") + 1]).toBe("Client");
  expect(linesOf(print({ config: { scannableCode: { type: "QR" } } }))).not.toContain("[code]");
  // The accented letter can't be encoded as a barcode. The code is dropped and the rest of the
  // receipt must still print.
  const unreadable = linesOf(print({ sale: { reference: "TV-é" } }));
  expect(unreadable).not.toContain("[code]");
  expect(unreadable).toContain("Merci de votre achat.");
});

test.each([
  ["Merci de votre achat.", true, ["Merci de votre achat."]],
  ["Merci de votre achat.", false, ["Merci de votre achat."]],
  ["À bientôt", true, ["Merci de votre achat.", "À bientôt"]],
])("the footer message %s is printed once (thank-you line: %s)", (receiptFooterMessage, showThankYou, footer) => {
  const sale = buildReceiptPreviewSale({ displayLanguage: "fr", taxMode: "DISABLED" }, soldAt);
  const receiptConfig = { content: { showThankYou } };
  const lines = linesOf(receiptHtml(sale, { ...settings, receiptFooterMessage, receiptConfig }));
  // Takes what follows the reference under the barcode and leaves out the last line, which names
  // the system.
  expect(lines.slice(lines.lastIndexOf(sale.reference) + 1, -1)).toEqual(footer);
});

test("a reprint in the training profile says both", () => {
  const document = print({ options: { training: true, reprint: true, printedAt: soldAt } });
  const lines = linesOf(document);
  expect(document).toContain("<title>Aperçu du reçu — Mode Formation</title>");
  expect([lines[0], lines.at(-1)]).toEqual(Array(2).fill("MODE FORMATION — AUCUNE VALEUR FISCALE"));
  // The notice, the company name and two address lines come first, so the badge is the fifth line.
  expect(lines[4]).toBe("REÇU RÉIMPRIMÉ");
  expect(lines.at(-2)).toBe("Réimprimé le 21/12/2026 18:20");
});

test("nothing of the settings reaches the markup as markup", () => {
  // The quote must not end the src attribute and start a new one.
  const document = print({ options: { logoSrc: 'file:///logo.png" onerror="alert(1)' } });
  expect(document).toContain('<img class="logo" src="file:///logo.png&quot; onerror=&quot;alert(1)" alt="Logo reçu">');
  expect(document).toContain("<title>L&#039;épicerie &lt;Bel Air&gt;</title>");
  expect(print({ options: { logoSrc: "https://example.com/logo.png" } })).not.toContain("<img");
});

test("a receipt without last words has no footer", () => {
  // The shared settings have no footer message either. With the thank-you text and the powered-by
  // line gone too, nothing is left to print.
  const config = { identity: { thankYouMessage: null }, appearance: { showPoweredBy: false, showSeparators: false } };
  expect(print({ config })).not.toContain("<footer>");
  expect(print({ config })).toContain(
    'class="receipt receipt-width-80mm receipt-font-normal receipt-density-comfortable receipt-no-separators"',
  );
});
