/*
 * Searches a fixed set of sales by what a cashier may type or scan, and checks which sale is
 * found, which others share its number and which searches are refused. The sales are inserted once
 * and then only read, so the cases don't depend on their order. A new sale must be chosen with
 * care: a reference that holds an existing search text can turn a single match into an ambiguous
 * one.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { normalizeSearchCandidates } from "./sale-references.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  const db = getDatabaseClient();
  // By sale id: the sale's own reference, then those of its payments. Two sales share M-PESA, so
  // it can't name one of them.
  const sales = {
    first: ["TV-MAIN-R1-20250314-000042", "M-PESA"],
    // Its reference holds that of the first sale.
    longer: ["TV-MAIN-R1-20250314-000042-B", "M-PESA"],
    // Another shop had given out the number of this one, and joined later.
    own: ["TV-MAIN-R1-20250314-000003"],
    joined: ["TV-MAIN-R1-20250314-000003-1A2B3C4D"],
    third: ["TV-MAIN-R1-20250315-000007", "TX884213", "TX884213"],
    // Each till numbers its own sales of a day.
    atFirstTill: ["TV-MAIN-R1-20250314-000001"],
    atSecondTill: ["TV-MAIN-R2-20250314-000001"],
  };
  for (const [id, [reference, ...paymentReferences]] of Object.entries(sales)) {
    // All are created on 14 March, even the third, whose number says the 15th. A search by day and
    // number therefore misses that one, and it is found by a part of its reference.
    const { userId } = insertSale({ id, reference, createdAt: new Date(2025, 2, 14, 18) });
    for (const reference of paymentReferences) {
      db.insert("Payment", { saleId: id, method: "MOBILE_MONEY", amountCents: 500, reference, createdBy: userId });
    }
  }
  insertSale({ reference: "TV-MAIN-R1-20250316-000001", status: "CANCELLED" });
  // A sale of another store has the same day and number as the third. It must neither be found nor
  // make that search ambiguous.
  const { id: storeId } = db.insert("Store", { name: "Ailleurs", code: "ELSE", active: false });
  insertSale({ reference: "TV-ELSE-R1-20250315-000007", storeId });
});
afterAll(() => shop.close());

const search = (query: string) => shop.request("returns:searchSaleForReturn", { token: shop.token, input: { query } });

test.each([
  [" tv-a-b-01 ", ["TV-A-B-01"]],
  ["vente:TV-A-B-01|merci", ["VENTE:TV-A-B-01|MERCI", "VENTE", "TV-A-B-01", "MERCI"]],
  ["reçu\tn°--TV-A-B-01--X", ["REÇU\tN°--TV-A-B-01--X", "RE U N --TV-A-B-01--X", "TV-A-B-01--X", "TV-A-B-01"]],
  ["a%", ["A%"]],
])("%j is searched as %j", (query, candidates) => {
  // The order counts too: the search takes the first candidate that matches.
  expect(normalizeSearchCandidates(query)).toEqual(candidates);
});

test.each([
  ["facture:tv-main-r1-20250314-000042|main", "first"],
  ["tx884213", "third"],
  ["20250315-000007", "third"],
  ["20250314-000042", "first"],
  ["20259999-000007", undefined],
  ["8842", "third"],
  ["TV-ELSE-R1-20250315-000007", undefined],
  ["%", undefined],
])("%j finds the sale %s", async (query, saleId) => {
  // A search without a match replies null, which becomes undefined here. The percent sign must be
  // taken as text, or it would match all sales.
  expect((await search(query))?.saleId).toBe(saleId);
});

test.each([
  ["TV-MAIN-R1-20250314-000003", ["own", "joined"]],
  ["20250314-000003", ["own", "joined"]],
  ["20250314-000001", ["atFirstTill", "atSecondTill"]],
  ["TV-MAIN-R1-20250314-000003-1A2B3C4D", []],
  ["TV-MAIN-R1-20250314-000042", []],
])("of all sales with the number %j, the cashier chooses among %j", async (query, saleIds) => {
  // Searching the longer number of a pair finds that sale alone, so the list is empty. The suffix
  // -B is too short to make a namesake of the first sale.
  expect((await search(query))?.sameNumber.map(({ saleId }) => saleId)).toEqual(saleIds);
});

test.each([
  ["20250314", "SALE_QUERY_AMBIGUOUS"],
  ["m-pesa", "SALE_QUERY_AMBIGUOUS"],
  ["TV-MAIN-R1-20250316-000001", "SALE_CANCELLED"],
  ["  ", "VALIDATION_ERROR"],
])("%j is refused with %s", async (query, code) => {
  await expect(search(query)).rejects.toThrow(code);
});
