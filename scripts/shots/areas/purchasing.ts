/*
 * Pictures the suppliers and the stages of a purchase. Its prepare function sends four orders
 * through the same requests as the interface, so that the stages have something to show, while
 * writeOrder fills in a further order on the page and leaves it unsent.
 */
import type { Page } from "playwright-core";
import type { TestShop } from "../../../test/shop.ts";
import { press, type Screen } from "../screen.ts";

const filters = "button[aria-expanded].secondary";
const stage = (position: number) => `.stages button:nth-child(${position})`;
const productBox = ".finder input";

async function writeOrder(page: Page) {
  await press(stage(1), ".sections input", ".sections button.record")(page);
  for (const [index, name] of ["farine", "sandales", "huile"].entries()) {
    // Each search replaces the one before, and the product that is clicked becomes the last row of
    // the order, which is why the inputs are taken with last().
    await page.locator(productBox).fill(name);
    await page.locator(".finder button.record", { hasText: name }).first().click();
    // Only the first two products get a cost typed in. The third keeps what the page gives it, and
    // its field is clicked at the end.
    if (index < 2) await page.locator("tbody input").last().fill("12500");
  }
  await page.locator("tbody input").last().click();
}

export const screens: readonly Screen[] = [
  { name: "suppliers", path: "/suppliers", act: press(filters) },
  { name: "suppliers-edit", path: "/suppliers", act: press("aside footer.section .button") },
  { name: "purchases", path: "/purchases" },
  { name: "purchases-history", path: "/purchases", act: press(stage(4), filters) },
  { name: "purchases-order", path: "/purchases", act: writeOrder },
  { name: "purchases-search", path: "/purchases", act: press(stage(1), productBox) },
  { name: "purchases-receipt", path: "/purchases", act: press(stage(3)) },
];

/** An order in each state: received, cancelled, waiting and partly received. */
export async function prepare(shop: TestShop, token: string): Promise<void> {
  const { items: suppliers } = await shop.request("suppliers:list", { token });
  // Products with variants are left out, because the order lines below name a product only.
  const products = (await shop.request("products:list", { token, activeOnly: true })).filter(
    ({ hasVariants }) => !hasVariants,
  );
  for (const [index, state] of ["received", "cancelled", "waiting", "partly received"].entries()) {
    // Each order gets four products of its own: the first takes 0 to 3, the second 5 to 8, the
    // third 10 to 13.
    const items = products.slice(index * 5, index * 5 + 4).map(({ id, purchasePriceCents }) => ({
      productId: id,
      quantityOrdered: 240,
      unitCostCents: purchasePriceCents,
    }));
    // Goes round the suppliers: with three of them, the fourth order returns to the first.
    const supplierId = suppliers[index % suppliers.length]?.id ?? "";
    const purchase = { supplierId, invoiceReference: `FA-118${index}`, note: "Livrer lundi avant 9 h.", items };
    const { id: purchaseId, items: lines } = await shop.request("purchases:create", { token, purchase });
    if (state === "cancelled") await shop.request("purchases:cancel", { token, purchase: { purchaseId } });
    // Both "received" and "partly received" end this way, so only the cancelled and the waiting
    // order stop here.
    if (!state.endsWith("received")) continue;
    // Partly received means that the first line arrives in full, all 240, and the other three not
    // at all.
    const arrived = (state === "received" ? lines : lines.slice(0, 1)).map(({ id }) => ({
      purchaseItemId: id,
      quantityReceived: 240,
    }));
    await shop.request("purchases:receive", { token, receipt: { purchaseId, items: arrived } });
  }
}
