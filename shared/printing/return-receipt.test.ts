/*
 * Renders returns to HTML and compares the text a reader would see, with tags reduced to bars. The
 * cases start from one complete return and override only the fields they are about, so the order
 * of the printed rows is checked along with their amounts.
 */
import { expect, test } from "vitest";
import type { ReceiptConfig } from "../settings/receipt-config.ts";
import { type ReceiptReturn, returnReceiptHtml } from "./return-receipt.ts";

/**
 * Rates are in hundredths of a percent, so 500 prints as 5,00 %. The amounts of both taxes add up
 * to the 150 of the return below.
 */
const tps = { taxName: "TPS", rateBps: 500, taxAmountCents: 50 };
const tvq = { taxName: "TVQ", rateBps: 1000, taxAmountCents: 100 };

/**
 * The amounts agree: 1000 less 20 plus 150 gives the refund of 1130.
 */
const returned: ReceiptReturn = {
  returnNumber: "RET-7",
  saleNumber: "TV-1",
  createdAt: "2026-12-21T18:20:00.000Z",
  cashierName: "Awa",
  cashSessionReference: null,
  cashSessionId: "session-id",
  customer: null,
  status: "COMPLETED",
  type: "PARTIAL",
  refundMethods: ["CASH", "CARD"],
  subtotalCents: 1000,
  discountAmountCents: 20,
  promotionReturnedCents: 0,
  taxAmountCents: 150,
  refundAmountCents: 1130,
  items: [
    {
      productName: "Thé",
      sku: null,
      barcode: "123",
      quantity: 2,
      unitPriceCents: 500,
      discountAmountCents: 20,
      promotionAmountCents: 0,
      taxAmountCents: 150,
      totalAmountCents: 1130,
    },
  ],
  taxLines: [tps, tvq],
  refunds: [
    { method: "CASH", refundAmountCents: 1130, reference: null },
    { method: "CARD", refundAmountCents: 0, reference: "A1" },
  ],
};

/**
 * The order of the replacements matters. Styles go first, since stripping the tags alone would
 * leave their rules as text. Detail rows get their marker while their class can still be read. The
 * white space pattern also matches non-breaking spaces, so expectations can use plain ones.
 * Overrides are shallow: a given list replaces the whole list.
 */
const print = (changes: Partial<ReceiptReturn> = {}, content: Partial<ReceiptConfig["content"]> = {}) =>
  returnReceiptHtml(
    { ...returned, ...changes },
    {
      displayLanguage: "fr",
      companyName: "Bel Air",
      logoPath: null,
      address: null,
      phone: null,
      currency: "EUR",
      receiptFooterMessage: null,
      receiptConfig: { identity: { taxIdentifier: "NINEA 1" }, content },
    },
  )
    .replaceAll(/<style>.*<\/style>/gs, "")
    .replaceAll('class="line detail">', ">smaller|")
    .replaceAll(/<[^>]+>/g, "|")
    .replaceAll(/\s+/g, " ")
    .replaceAll(/[| ]*\|[| ]*/g, "|");

test("a return with its refunds", () => {
  const text = print();
  expect(text).toContain("|Retour|Retour|RET-7|Statut|Complété|Type|Retour partiel|Vente originale|TV-1|Date|");
  expect(text).toContain("|Session caisse|session-id|Caissier|Awa|Remboursement|Cash + Carte|");
  expect(text).toContain("|Thé|Code 123|2 x 5,00 €|Remise ligne|-0,20 €|9,80 €|");
  expect(text).toContain(
    "|Sous-total retour|10,00 €|Remises retournées|-0,20 €|Taxes retournées|1,50 €|smaller|TPS 5,00 %|",
  );
  expect(text).toContain("|Total retour|11,30 €|Remboursements|Cash|11,30 €|Carte|0,00 €|Réf. A1|");
  // The tax identifier is configured above, yet a return leaves it out.
  expect(text).not.toContain("NINEA");
});

test("taxes that the prices include stand after the total", () => {
  // Here the subtotal of 1150 already holds the tax: 1150 less 20 is the same 1130.
  const taxLines = [{ ...tps, taxMode: "INCLUDED" as const }];
  expect(print({ taxLines, taxAmountCents: 50, subtotalCents: 1150 })).toContain(
    "|Remises retournées|-0,20 €|Total retour|11,30 €|Dont taxes|0,50 €|smaller|TPS 5,00 %|0,50 €|",
  );
});

test("a cancelled return says so twice", () => {
  expect(print({ status: "CANCELLED" })).toContain("|Retour annulé|Retour|RET-7|Statut|Retour annulé|");
});

// A single tax of 50 that equals the whole sum stands in for the sum's row. With 50 out of 150 the
// sum stays above it, and a tax of zero is dropped.
test.each<[string, Partial<ReceiptReturn>, boolean, string]>([
  ["one that is all of it", { taxLines: [tps], taxAmountCents: 50 }, true, "TPS 5,00 %|0,50 €|"],
  ["one of several", { taxLines: [tps] }, true, "Taxes retournées|1,50 €|smaller|TPS 5,00 %|0,50 €|"],
  ["none named", { taxLines: [{ ...tps, taxAmountCents: 0 }] }, true, "Taxes retournées|1,50 €|"],
  ["without details", {}, false, "Taxes retournées|1,50 €|"],
])("taxes returned: %s", (_, changes, showTaxDetails, expected) => {
  // Anchoring both neighbours shows that no other tax row slips in between.
  expect(print(changes, { showTaxDetails })).toContain(`|Remises retournées|-0,20 €|${expected}Total retour|`);
});
