// What the till and the product list wait for in a large catalog, beside the same answers read with SQL by hand.
import { authenticateUserSession } from "../../main/access/sign-in.ts";
import { resolveCatalogImagePath } from "../../main/catalog/image-files.ts";
import { listProductsPage } from "../../main/catalog/product-queries.ts";
import { resolveProductScan } from "../../main/catalog/scan.ts";
import { type DatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { compare, type Report } from "../measure.ts";

export function measure(report: Report): void {
  const db = getDatabaseClient();
  const user = db.get("User", { isRootSuperAdmin: true });
  const { token } = authenticateUserSession(user.id, "PIN_LOGIN_SUCCESS");
  const byHand = readByHand(db, user.storeId);
  const row = (what: string, ours: () => unknown, other: () => unknown, rounds?: number) => {
    const { oursMs, otherMs } = compare(ours, other, rounds);
    report(what, `${oursMs.toFixed(3)} ms, by hand ${otherMs.toFixed(3)} ms: ${(oursMs / otherMs).toFixed(2)} times`);
  };

  const codes = db
    .many("Product", { active: true, hasVariants: false, barcode: { not: null } }, { take: 2000 })
    .map(({ barcode }) => barcode);
  const nextCode = (start: number) => {
    let index = start;
    return () => codes[index++ % codes.length] ?? "";
  };
  const [ourCode, otherCode] = [nextCode(0), nextCode(1000)];
  row(
    `Scan among ${db.count("Product")} products`,
    () => resolveProductScan(token, ourCode()),
    () => byHand.scan(otherCode()),
  );
  for (const [what, query, page] of [
    ["First page", "", 1],
    ["Page 100", "", 100],
    ["Search", "savon", 1],
  ] as const)
    row(
      `${what} of products with its total`,
      () => listProductsPage(token, { query, page }),
      () => byHand.page(query, page),
      20,
    );
}

type Loose = Record<string, unknown>;

/** The same records, without a session and its rights. */
function readByHand({ connection }: DatabaseClient, storeId: string) {
  const prepare = (text: string) => connection.prepare<unknown[], Loose>(text);
  const record = `
    SELECT p.*, c.name AS categoryName, t.name AS taxCategoryName, s.name AS supplierName FROM Product p
    LEFT JOIN Category c ON c.id = p.categoryId LEFT JOIN TaxCategory t ON t.id = p.taxCategoryId
    LEFT JOIN Supplier s ON s.id = p.supplierId`;
  const findCarriers = prepare(`
    SELECT id, NULL AS variantId FROM Product WHERE storeId = ?1 AND sku = ?2 AND deletedAt IS NULL
    UNION SELECT id, NULL FROM Product WHERE storeId = ?1 AND barcode = ?2 AND deletedAt IS NULL
    UNION SELECT productId, id FROM ProductVariant WHERE storeId = ?1 AND sku = ?2 AND deletedAt IS NULL
    UNION SELECT productId, id FROM ProductVariant WHERE storeId = ?1 AND barcode = ?2 AND deletedAt IS NULL`);
  const findProduct = prepare(`${record} WHERE p.id = ?`);
  const findVariants = prepare("SELECT * FROM ProductVariant WHERE productId = ? AND deletedAt IS NULL ORDER BY name");
  const shown = "p.storeId = ?1 AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL";
  const matching = `${shown} AND (p.name LIKE ?2 OR p.sku LIKE ?2 OR p.barcode LIKE ?2 OR EXISTS (
    SELECT 1 FROM ProductVariant v WHERE v.productId = p.id AND v.deletedAt IS NULL
    AND (v.name LIKE ?2 OR v.sku LIKE ?2 OR v.barcode LIKE ?2)))`;
  const [countAll, countMatching] = [shown, matching].map((where) =>
    prepare(`SELECT count(*) AS n FROM Product p WHERE ${where}`),
  );
  const [pageOfAll, pageOfMatching] = [shown, matching].map((where) =>
    prepare(`${record} WHERE ${where} ORDER BY p.name LIMIT 25 OFFSET ?3`),
  );

  const detail = (product: Loose) => ({
    ...product,
    imagePath: resolveCatalogImagePath(product.imagePath as string),
    active: product.active === 1,
    taxable: product.taxable === 1,
    hasVariants: product.hasVariants === 1,
    variants: findVariants.all(product.id).map((variant) => ({ ...variant, active: variant.active === 1 })),
  });
  return {
    scan(code: string) {
      const [carrier] = findCarriers.all(storeId, code);
      const product = carrier && findProduct.get(carrier.id);
      return product && { product: detail(product), variantId: carrier.variantId };
    },
    page(query: string, page: number) {
      const values = [storeId, `%${query}%`, (page - 1) * 25];
      return query
        ? { total: countMatching?.get(...values.slice(0, 2))?.n, items: pageOfMatching?.all(...values).map(detail) }
        : { total: countAll?.get(storeId)?.n, items: pageOfAll?.all(...values).map(detail) };
    },
  };
}
