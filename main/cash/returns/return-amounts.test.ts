/*
 * Sells, returns and cancels in a test shop, and checks that the cents given back add up to the
 * cents paid. Two tests pin exact amounts for known rounding cases; the third plays random returns
 * and cancellations and calls checkReturns after each step. That function reads the stored rows,
 * compares them with the sale, and hands back the quantities still returnable, from which the next
 * step is drawn. The tests share one shop with its products, manager and cash day, so what one of
 * them changes there is seen by those after it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Random } from "../../../scripts/fill/filling.ts";
import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { addPromotion } from "../../../test/fixtures/promotion-form.ts";
import { addManager, cancelReturn, returnGoods } from "../../../test/fixtures/returns.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { insertTaxCategory, setTaxMode } from "../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { loadReturn, mapReturnDetail } from "./return-detail.ts";

let shop: TestShop;
let manager: ReturnType<typeof addManager>;
beforeAll(async () => {
  shop = await openTestShop();
  manager = addManager();
  insertTaxCategory("single", [{ code: "TVA" }]);
  // The codes are stored with B before A, while the test below expects A first in the detail of a
  // return, so the order there can't simply be that of this list.
  insertTaxCategory("double", [
    { code: "B", rateBps: 400 },
    { code: "A", rateBps: 600 },
  ]);
  // Each product has the id of its tax category, and the one without a category is called exempt.
  // The stock covers the whole file: 30 random sales of at most 3 lines of 9 units take 810.
  for (const taxCategoryId of ["single", "double", null]) {
    const taxable = taxCategoryId !== null;
    insertProduct({ id: taxCategoryId ?? "exempt", taxable, taxCategoryId, stockQuantity: 10_000 });
  }
  await openCashDay(shop);
});
afterAll(() => shop.close());

const detailOf = (id: string) => shop.request("returns:getById", { token: shop.token, id });

// The line costs 100 for three units. The first return gives 33 and the second 34, which brings
// the two to 67. Once the first is cancelled, 34 of the 100 is out, so the last two units give 66.
// A plain two-thirds share of 67 would make 101.
test("after a cancelled return the rest of a line is refunded, not a cent more", async () => {
  const sale = await sell(shop, [{ productId: "exempt", quantity: 3, discountCents: 200 }]);
  const [first, second] = [await returnGoods(shop, sale, [1]), await returnGoods(shop, sale, [1])];
  await cancelReturn(shop, first.returnId, manager);
  const rest = await returnGoods(shop, sale, [2]);
  expect([first, second, rest].map(({ refundAmountCents }) => refundAmountCents)).toEqual([33, 34, 66]);
});

test("a sale from before the taxes per line gives its taxes back by their weight", async () => {
  setTaxMode("ADDED");
  const sale = await sell(shop, [{ productId: "double", quantity: 10 }]);
  // Leaves the sale with its taxes per rate but none per line, so the return has to share them out
  // itself.
  getDatabaseClient().delete("SaleItemTaxLine", { saleItem: { saleId: sale.id } });
  // Both halves must give the same: half of 1000 is taxed 30 at 6% and 20 at 4%. The second pass
  // shows that the first one's taxes are neither repeated nor lost.
  for (let half = 0; half < 2; half++) {
    expect((await detailOf((await returnGoods(shop, sale, [5])).returnId)).taxLines).toMatchObject([
      { taxCode: "A", taxableAmountCents: 500, taxAmountCents: 30, taxMode: "ADDED" },
      { taxCode: "B", taxableAmountCents: 500, taxAmountCents: 20 },
    ]);
  }
});

test("however a sale is returned and its returns cancelled, they never exceed it and end equal to it", async () => {
  // The promotion stays in the shared shop, so it is added only here, after the tests that expect
  // exact cents without it.
  await addPromotion(shop, { discountValue: "7" });
  for (let seed = 1; seed <= 30; seed++) {
    const random = new Random(seed);
    setTaxMode(random.of(["ADDED", "INCLUDED"]));
    const lines = Array.from({ length: random.between(1, 3) }, () => ({
      productId: random.of(["single", "single", "double", "exempt"]),
      quantity: random.between(2, 9),
      unitPriceCents: random.between(40, 300),
      discountCents: random.between(0, 25),
    }));
    const sale = await sell(shop, lines, { globalDiscountCents: random.between(0, 11) });
    // Each step cancels a completed return or returns up to two units of each line. When the draw
    // is zero for all lines, the step does nothing.
    for (let step = 0; step < 10; step++) {
      const { returns, left } = checkReturns(sale.id, seed);
      const some = left.map((quantity) => random.between(0, Math.min(2, quantity)));
      if (returns.length > 0 && random.happens(0.4)) await cancelReturn(shop, random.of(returns).id, manager);
      else if (sumCents(some) > 0) await returnGoods(shop, sale, some, manager);
    }
    // Brings back whatever the random steps left, so that the last check compares for equality and
    // not just for an upper bound. If nothing was left, the steps alone must have made the sale
    // REFUNDED.
    const { left } = checkReturns(sale.id, seed);
    if (sumCents(left) > 0) await returnGoods(shop, sale, left, manager);
    expect(checkReturns(sale.id, seed).status).toBe("REFUNDED");
  }
});

/** Compares the stored returns of a sale with what was paid, by line and by rate. */
function checkReturns(id: string, seed: number) {
  // Cancelled returns are filtered out, so their amounts count as never given back. Items are
  // sorted by id because the positions in the resulting quantities are passed on to returnGoods.
  const { items, taxLines, returns, status, storeId, taxModeSnapshot } = getDatabaseClient().get(
    "Sale",
    { id },
    {
      with: {
        items: { orderBy: { id: "asc" } },
        taxLines: true,
        returns: { where: { status: "COMPLETED" }, with: { items: true, taxLines: true } },
      },
    },
  );
  // The minimum with 0 stays 0 unless a part is negative, and also holds for an empty list. The
  // sum may stay below what was paid until everything is back; then it must match to the cent.
  const compare = (what: string, parts: number[], paidCents: number, isAllBack: boolean) => {
    expect(Math.min(0, ...parts), `${what}, seed ${seed}`).toBe(0);
    if (isAllBack) expect(sumCents(parts), `${what}, seed ${seed}`).toBe(paidCents);
    else expect(sumCents(parts), `${what}, seed ${seed}`).toBeLessThanOrEqual(paidCents);
  };
  const left = items.map((line) => {
    const back = returns.flatMap((made) => made.items).filter(({ saleItemId }) => saleItemId === line.id);
    const quantityLeft = line.quantity - sumCents(back.map(({ quantity }) => quantity));
    // A sale line calls its amount totalCents and a returned item calls it refundAmountCents. The
    // alias lets one loop compare all three fields by the same name.
    const paid = { ...line, refundAmountCents: line.totalCents };
    for (const field of ["refundAmountCents", "taxAmountCents", "discountCents"] as const) {
      const parts = back.map((item) => item[field]);
      compare(field, parts, paid[field], quantityLeft === 0);
    }
    return quantityLeft;
  });
  // A rate can span several lines, so its tax must be fully back only when no line has anything
  // left.
  for (const { taxCodeSnapshot: code, taxAmountCents } of taxLines) {
    const back = returns.flatMap((made) => made.taxLines).filter((line) => line.taxCodeSnapshot === code);
    const parts = back.map((line) => line.taxAmountCents);
    compare(`tax ${code}`, parts, taxAmountCents, sumCents(left) === 0);
  }
  for (const made of returns) {
    const detail = mapReturnDetail(loadReturn(storeId, made.id));
    const { subtotalCents, discountAmountCents, promotionReturnedCents, taxAmountCents } = detail;
    // The rows shown for a return must lead to its total. Added taxes come on top of the net
    // amount; included ones are already within it, so adding them would count them twice.
    const netCents = subtotalCents - discountAmountCents - promotionReturnedCents;
    expect(netCents + (taxModeSnapshot === "ADDED" ? taxAmountCents : 0), `rows, seed ${seed}`).toBe(
      detail.totalAmountCents,
    );
    expect(sumOf(detail.taxLines, "taxAmountCents"), `taxes, seed ${seed}`).toBe(taxAmountCents);
  }
  return { returns, left, status };
}
