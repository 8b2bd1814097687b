// Measures the queries of the till and the product list in a large catalog, against hand-written SQL.
import { requireAuth } from "../../main/access/session/session.ts";
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { resolveCatalogImagePath } from "../../main/catalog/images/image-files.ts";
import { listProductsPage } from "../../main/catalog/products/product-queries.ts";
import { resolveProductScan } from "../../main/catalog/products/scan.ts";
import { type DatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { compare, type Report } from "../measure.ts";

export const size = { products: 100_000, movements: 1_000_000, sales: 0 };

export function measure(report: Report): void {
  const db = getDatabaseClient();
  const user = db.get("User", { isRootSuperAdmin: true });
  const { token } = authenticateUserSession(user.id, "PIN_LOGIN_SUCCESS");
  const byHand = readByHand(db, user.storeId);
  const row = (what: string, ours: () => unknown, other: () => unknown, rounds?: number) => {
    const behindSession = () => {
      requireAuth(token, "products.read");
      other();
    };
    const { oursMs, otherMs } = compare(ours, behindSession, rounds);
    report(what, `${oursMs.toFixed(2)} ms, by hand ${otherMs.toFixed(2)} ms: ${(oursMs / otherMs).toFixed(2)} times`);
  };

  const goods = db.many("Product", { active: true, hasVariants: false, barcode: is({ not: null }) }, { take: 2000 });
  let scans = 0;
  const nextCode = () => goods[scans++ % goods.length]?.barcode ?? "";
  row(
    "Scan resolved",
    () => resolveProductScan(token, nextCode()),
    () => byHand.scan(nextCode()),
    2000,
  );
  const pages = {
    "First page of products with its total": ["", 1],
    "Page 100": ["", 100],
    Search: ["savon", 1],
  } as const;
  for (const [what, [query, page]] of Object.entries(pages)) {
    row(
      what,
      () => listProductsPage(token, { query, page }),
      () => byHand.page(query, page),
      20,
    );
  }
}

type Loose = Record<string, unknown>;

function readByHand({ connection }: DatabaseClient, storeId: string) {
  const prepare = (text: string) => connection.prepare<unknown[], Loose>(text);
  const record = `
    SELECT p.*, c.name AS categoryName, t.name AS taxCategoryName, s.name AS supplierName FROM Product p
    LEFT JOIN Category c ON c.id = p.categoryId LEFT JOIN TaxCategory t ON t.id = p.taxCategoryId
    LEFT JOIN Supplier s ON s.id = p.supplierId`;
  const findByIdentifier = prepare(`
    SELECT id, NULL AS variantId FROM Product WHERE storeId = +@storeId AND sku = +@code AND deletedAt IS NULL
    UNION SELECT id, NULL FROM Product WHERE storeId = +@storeId AND barcode = +@code AND deletedAt IS NULL
    UNION SELECT productId, id FROM ProductVariant WHERE storeId = +@storeId AND sku = +@code AND deletedAt IS NULL
    UNION SELECT productId, id FROM ProductVariant WHERE storeId = +@storeId AND barcode = +@code AND deletedAt IS NULL`);
  const findProduct = prepare(`${record} WHERE p.id = +?`);
  const findVariants = prepare("SELECT * FROM ProductVariant WHERE productId = +? AND deletedAt IS NULL ORDER BY name");
  const shown = "p.storeId = +@storeId AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL";
  const matching = `${shown} AND (p.name MATCH +@part OR p.sku MATCH +@part OR p.barcode MATCH +@part OR EXISTS (
    SELECT 1 FROM ProductVariant v WHERE v.productId = p.id AND v.deletedAt IS NULL
    AND (p.name || ' ' || v.name MATCH +@part OR v.sku MATCH +@part OR v.barcode MATCH +@part)))`;
  const [countAll, countMatching] = [shown, matching].map((where) =>
    prepare(`SELECT count(*) AS total FROM Product p WHERE ${where}`),
  );
  const [pageOfAll, pageOfMatching] = [shown, matching].map((where) =>
    prepare(`${record} WHERE ${where} ORDER BY p.name LIMIT 25 OFFSET +@skip`),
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
      const [carrier] = findByIdentifier.all({ storeId, code });
      const product = carrier && findProduct.get(carrier.id);
      return product && { product: detail(product), variantId: carrier.variantId };
    },
    page(query: string, page: number) {
      const values = { storeId, ...(query && { part: query.toUpperCase() }) };
      const [count, read] = query ? [countMatching, pageOfMatching] : [countAll, pageOfAll];
      return { total: count?.get(values)?.total, items: read?.all({ ...values, skip: (page - 1) * 25 }).map(detail) };
    },
  };
}
