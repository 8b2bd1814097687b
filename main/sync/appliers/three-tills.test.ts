// Records that two tills gave the same code stay two, and all tills agree on them.
import { afterAll, beforeAll, expect, test } from "vitest";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { History } from "../../../test/histories/history.ts";
import type { Till } from "../../../test/histories/till.ts";
import { is } from "../../database/layer/index.ts";

let history: History;
let a: Till;
let b: Till;
beforeAll(async () => {
  history = await History.open(1, ["ana", "ben", "cleo"]);
  await history.begin([]);
  // The default only gives b a value if there is a single till. Tills beyond the second are not
  // named: they sell nothing here, but are checked with the others at the end.
  [a, b = a] = history.tills;
  await history.signEverybodyIn();
}, 120_000);
afterAll(() => history.close());

/** Conflicts are resolved at random. */
async function settle(): Promise<void> {
  // The story of the history is the failure message, since a random run can't be understood from
  // the result alone.
  expect(await history.comeToRest(), history.story.join("\n")).toBe(true);
  await history.signEverybodyIn();
}

const addProduct = ({ request, token }: Till, product: { name: string; sku?: string; barcode?: string }) =>
  request("products:save", { token, product: { salePriceCents: 100, stockQuantity: 50, ...product } });

test("customers who drew one code keep their own debts, but one who was entered twice is one", async () => {
  const { id: productId } = await addProduct(a, { name: "Savon" });
  await openCashDay(a);
  await settle();
  const create = ({ request, token }: Till, fullName: string, phone: string) =>
    request("customers:create", { token, customer: { fullName, phone, creditLimitCents: 90_000 } });
  // Pays wholly on credit at the product's price of 100, so a quantity of 2 leaves a debt of 200.
  const owe = (till: Till, customerId: string, quantity: number) =>
    sell(till, [{ productId, quantity }], {
      customerId,
      payments: [{ method: "CUSTOMER_CREDIT", amountCents: 100 * quantity }],
    });
  // Three cases under one shared code: different names, one name with different phones, and one
  // name whose phones differ only in their spaces. Only the last pair is the same person.
  const customers = [
    ["Fatou", "690 000 001", "Moussa", "690 000 002"],
    ["Awa", "690 000 003", "Awa", "690 000 004"],
    ["Binta", "690 000 005", "Binta", "690000005"],
  ] as const;
  for (const [onA, phoneOnA, onB, phoneOnB] of customers) {
    const [first, second] = [await create(a, onA, phoneOnA), await create(b, onB, phoneOnB)];
    // As after a restore, which counts on from the backup.
    b.db.update("Customer", { id: second.id }, { customerCode: first.customerCode });
    await owe(a, first.id, 1);
    await owe(b, second.id, 2);
  }
  await settle();
  for (const { db } of history.tills) {
    // Sorting by phone gives the order of the list above, and the prefix fits both spellings. Each
    // till must show 100 and 200 apart for the first two pairs, but one Binta with 100 + 200 =
    // 300.
    const debts = db
      .many("Customer", { phone: is({ startsWith: "690" }) }, { orderBy: { phone: "asc" } })
      .map(({ name, balanceDueCents }) => [name, balanceDueCents]);
    expect(debts).toEqual([
      ["Fatou", 100],
      ["Moussa", 200],
      ["Awa", 100],
      ["Awa", 200],
      ["Binta", 300],
    ]);
  }
});
