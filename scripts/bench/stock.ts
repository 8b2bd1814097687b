// Measures the queries of the stock pages in a large shop, against hand-written SQL.
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { getInventoryOverview } from "../../main/catalog/stock/inventory-overview.ts";
import { getMovements } from "../../main/catalog/stock/stock-journal.ts";
import { getStockValuation } from "../../main/catalog/stock/valuation.ts";
import { type DatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { medianMs, medianStall, type Report } from "../measure.ts";

/**
 * About ten movements for each product, and enough of them for page 10,000 to lie in the middle of
 * the journal.
 */
export const size = { products: 100_000, movements: 1_000_000, sales: 0 };

export async function measure(report: Report): Promise<void> {
  const db = getDatabaseClient();
  const user = db.get("User", { isRootSuperAdmin: true });
  const { token } = authenticateUserSession(user.id, "PIN_LOGIN_SUCCESS");
  // Built once, before the timing, so the statements prepared there cost nothing in the rows
  // below.
  const byHand = readByHand(db, user.storeId);
  // Both sides run five times. Ours may be asynchronous and also has its pause measured; the
  // handwritten side is synchronous. A median of 30 ms against 20 prints as 1.50 times by hand.
  const row = async (what: string, ours: () => unknown, other: () => unknown) => {
    const { totalMs, stallMs } = await medianStall(ours, 5);
    const byHandMs = medianMs(other, 5);
    const ratio = (totalMs / byHandMs).toFixed(2);
    report(what, `${totalMs.toFixed(0)} ms, ${ratio} times by hand; the till waits ${stallMs.toFixed(0)} ms`);
  };

  await row(
    "First page of the movements with their number",
    () => getMovements(token, {}),
    () => byHand.movements(0),
  );
  // Page numbers start at 1 while the handwritten query takes the rows to skip: 9,999 pages of 50
  // are 499,950 rows.
  await row(
    "Page 10,000",
    () => getMovements(token, { page: 10_000 }),
    () => byHand.movements(9999 * 50),
  );
  const search = await medianStall(() => getMovements(token, { query: "savon" }), 3);
  report(
    "Movements, search for an article",
    `${search.totalMs.toFixed(0)} ms, the till waits ${search.stallMs.toFixed(0)} ms`,
  );
  // Each entry holds one order twice, as our sort key and as the text of an ORDER BY. The two must
  // stay equivalent, or the ratio would compare different work. The const assertion keeps the keys
  // as literal types instead of plain strings.
  for (const [what, sort, order] of [
    ["Valuation of the whole stock, dearest first", "PURCHASE_VALUE_DESC", "purchaseValueCents DESC, productName"],
    ["The same by name", "NAME_ASC", "productName, variantName"],
  ] as const) {
    await row(
      what,
      () => getStockValuation(token, { sort }),
      () => byHand.valuation(order),
    );
  }
  const { totalMs } = await medianStall(() => getInventoryOverview(token, {}), 10);
  report("Inventory overview", `${totalMs.toFixed(1)} ms`);
}

/**
 * The rows are fetched for their cost and then dropped, so their columns need no types.
 */
type Loose = Record<string, unknown>;

/**
 * Each function returned here does the work of one page of the application: the movements take a
 * count and a page, the valuation a summary, a page and the categories.
 */
function readByHand({ connection }: DatabaseClient, storeId: string) {
  const prepare = (text: string) => connection.prepare<unknown[], Loose>(text);
  const countMovements = prepare("SELECT count(*) AS total FROM StockMovement WHERE storeId = +?");
  // The variant is joined from the left because a movement may have none; an inner join would lose
  // those rows.
  const movementsPage = prepare(`
    SELECT m.*, p.name AS productName, v.name AS variantName, u.fullName AS userName FROM StockMovement m
    JOIN Product p ON p.id = m.productId LEFT JOIN ProductVariant v ON v.id = m.variantId JOIN User u ON u.id = m.userId
    WHERE m.storeId = +? AND p.kind = 'PRODUCT' ORDER BY m.createdAt DESC LIMIT 50 OFFSET +?`);

  const inStore = "p.storeId = +@storeId AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL";
  // One line for each article in stock: a product without variants is a line itself, otherwise
  // each of its variants is. The halves must keep the same columns in the same order, as the names
  // come from the first. A variant without a price takes that of its product: 3 units at a product
  // price of 500 are worth 1,500 at retail. The purchase price is the product's in both halves.
  const lines = `
    SELECT p.id AS productId, NULL AS variantId, p.name AS productName, NULL AS variantName, p.stockQuantity,
      p.purchasePriceCents, p.stockQuantity * p.purchasePriceCents AS purchaseValueCents,
      p.stockQuantity * p.salePriceCents AS retailValueCents, p.sku, p.barcode, p.imagePath, p.categoryId, p.supplierId
    FROM Product p WHERE ${inStore} AND NOT p.hasVariants AND p.stockQuantity > 0
    UNION ALL
    SELECT p.id, v.id, p.name, v.name, v.stockQuantity, p.purchasePriceCents, v.stockQuantity * p.purchasePriceCents,
      v.stockQuantity * coalesce(v.priceCents, p.salePriceCents), coalesce(v.sku, p.sku), coalesce(v.barcode, p.barcode),
      coalesce(v.imagePath, p.imagePath), p.categoryId, p.supplierId
    FROM Product p JOIN ProductVariant v ON v.productId = p.id
    WHERE ${inStore} AND p.hasVariants AND v.deletedAt IS NULL AND v.stockQuantity > 0`;
  // A comparison yields 1 or 0, so the last sum counts the lines without a purchase price. With no
  // line at all, the count is 0 and the sums are null.
  const summary = prepare(`
    SELECT count(*) AS lineCount, sum(stockQuantity) AS unitCount, sum(purchaseValueCents) AS purchaseValueCents,
      sum(retailValueCents) AS retailValueCents, sum(purchasePriceCents = 0) AS missingCostLineCount FROM (${lines})`);
  // The conditions on the product stand in the join and not in WHERE, so that a category without
  // products remains, with a count of 0.
  const categories = prepare(`
    SELECT c.*, count(p.id) AS productCount FROM Category c
    LEFT JOIN Product p ON p.categoryId = c.id AND p.storeId = c.storeId AND +p.kind = 'PRODUCT' AND p.deletedAt IS NULL
    WHERE c.storeId = +@storeId AND c.deletedAt IS NULL GROUP BY c.id ORDER BY c.parentId, c.name`);
  return {
    movements: (skip: number) => [countMovements.get(storeId), movementsPage.all(storeId, skip)],
    // Prepared at each call, because a column order cannot be a bound parameter. The limit stands
    // inside the subquery, so that the category and the supplier are looked up for 25 lines and
    // not for the whole stock.
    valuation(order: string) {
      const page = prepare(`
        SELECT l.*, c.name AS categoryName, s.name AS supplierName FROM (${lines} ORDER BY ${order} LIMIT 25) l
        LEFT JOIN Category c ON c.id = l.categoryId LEFT JOIN Supplier s ON s.id = l.supplierId`);
      return [summary.get({ storeId }), page.all({ storeId }), categories.all({ storeId })];
    },
  };
}
