/*
 * Writes the catalog in an order where each step supplies ids to the next: suppliers and
 * categories, then products with variants, then plain products up to the wanted number, and
 * finally services. A single running number counts the products and also forms their article
 * numbers and barcodes, so these stay distinct within one fill. Plain products come from a
 * generator that never ends, and the loop that reads it decides when to stop.
 */
import { formatSupplierCode } from "../../main/catalog/purchasing/supplier-code.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import type { Filling } from "./filling.ts";
import { makers, services, suppliers, wares, waresWithVariants } from "./wares.ts";

/** Categories, suppliers, products, variants and services; nothing of it in stock yet. */
export function fillCatalog({ size, store, random }: Filling): void {
  const db = getDatabaseClient();
  const storeId = store.id;
  const supplierIds = suppliers.map(([name, contactName], index) => {
    const phone = `01 97 00 1${index} 2${index}`;
    return db.insert("Supplier", { storeId, supplierCode: formatSupplierCode(index + 1), name, contactName, phone }).id;
  });
  const addCategory = (name: string, kind: "PRODUCT" | "SERVICE") => db.insert("Category", { storeId, name, kind }).id;
  const categoryIds = new Map(Object.keys(wares).map((name) => [name, addCategory(name, "PRODUCT")]));

  let number = 0;
  // A product with variants has neither article number nor barcode of its own, since its variants
  // carry them. The purchase price is 65 to 85 percent of the sale price: 1,000 francs sell for
  // 100,000 cents and cost 65,000 to 85,000.
  const addProduct = (name: string, category: string, franc: number, hasVariants = false) => {
    number++;
    return db.insert("Product", {
      storeId,
      categoryId: categoryIds.get(category),
      supplierId: random.of(supplierIds),
      name,
      sku: hasVariants ? null : `ART-${String(number).padStart(5, "0")}`,
      barcode: hasVariants || random.happens(0.05) ? null : barcode(number),
      purchasePriceCents: Math.round(franc * random.between(65, 85)),
      salePriceCents: franc * 100,
      lowStockThreshold: random.of([3, 5, 6, 10]),
      active: random.happens(0.97),
      hasVariants,
    });
  };

  // A shop of fewer than 20 products gets no variants. In larger ones the parent products count
  // towards the wanted size, but their variants do not.
  for (const [category, name, franc, kinds] of size.products < 20 ? [] : waresWithVariants) {
    const product = addProduct(name, category, franc, true);
    for (const [index, kind] of kinds.entries()) {
      // The number still belongs to the parent just added. Variant index 1 of product 3 uses 31
      // for its barcode, and the prefix 619 keeps it apart from product 31. The first variant has
      // no price of its own; each later one costs another 10,000 cents more than the parent.
      db.insert("ProductVariant", {
        productId: product.id,
        storeId,
        name: kind,
        sku: `VAR-${String(number).padStart(3, "0")}-${index + 1}`,
        barcode: barcode(number * 10 + index, "619"),
        priceCents: index === 0 ? null : franc * 100 + index * 10000,
        lowStockThreshold: 2,
      });
    }
  }
  for (const [name, category, franc] of endlessWares()) {
    // This is the only way out of the loop, as the generator doesn't end by itself.
    if (number >= size.products) break;
    addProduct(name, category, franc);
  }
  const sectionIds = new Map<string, string>();
  for (const [section, name, franc] of services) {
    // The first service of a section creates its category, and the following ones find it in the
    // map.
    const categoryId = sectionIds.get(section) ?? addCategory(section, "SERVICE");
    sectionIds.set(section, categoryId);
    db.insert("Product", { storeId, kind: "SERVICE", categoryId, name, salePriceCents: franc * 100 });
  }
}

/** Yields each article once, then repeats the articles under one brand after another. */
function* endlessWares(): Generator<[name: string, category: string, franc: number]> {
  for (let round = 0; ; round++) {
    // Round 0 looks up index -1, finds nothing and yields the names without a brand. With five
    // makers, rounds 1 to 5 add each brand alone, and round 6 starts again at the first with " 2"
    // after it, so that names don't repeat.
    const maker = makers[(round - 1) % makers.length] ?? "";
    const year = round > makers.length ? ` ${Math.ceil(round / makers.length)}` : "";
    for (const [category, list] of Object.entries(wares)) {
      for (const [name, prices] of list) {
        for (const [format, franc] of Object.entries(prices)) {
          yield [[name, format, maker + year].filter(Boolean).join(" "), category, franc];
        }
      }
    }
  }
}

function barcode(number: number, country = "618"): string {
  const body = country + String(number).padStart(9, "0");
  // The check digit of an EAN-13 code, with weights 1 and 3 in turn from the left. For number 2
  // the body is 618000000002, the sum 6 + 3 + 8 + 6 = 23 and the digit 7. The outer remainder
  // turns 10 into 0 when the sum is a multiple of ten.
  const sum = [...body].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0);
  return body + ((10 - (sum % 10)) % 10);
}
