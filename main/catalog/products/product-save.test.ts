/*
 * Sends product forms through the save request and checks the answer, the stored rows, the stock
 * movements, the audit log and the image directory. One shop serves the whole run, so rows and
 * files left by earlier tests remain: a code taken by one test stays taken for the later ones, and
 * image files are counted against a starting value. States that a save would refuse are written
 * straight into the database, and a save then shows how they are treated. Taxes are switched off
 * before each test, and a test that needs them switches them on itself.
 */
import { readdirSync } from "node:fs";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { tables } from "../../../schema/tables.ts";
import { comparedMembers } from "../../../shared/cloud/compared-members.ts";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { pngDataUrl } from "../../../test/fixtures/images.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { getProductImageDirectory } from "../../runtime/profile.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());
beforeEach(() => setTaxes("DISABLED"));

/**
 * Fetched at each use, because the shop's database is opened only in the hook above, after this
 * module has loaded.
 */
const db = () => getDatabaseClient();
const setTaxes = (taxMode: string) => void db().updateOne("CompanySettings", { storeId: storeId() }, { taxMode });
/**
 * Fills in the smallest valid form. Saving a stored product with only its id therefore also
 * renames it to "Café" and sets its price to 250, unless the test says otherwise.
 */
const save = (product: object, token = shop.token) =>
  shop.request("products:save", { token, product: { name: "Café", salePriceCents: 250, ...product } });

describe("a new product", () => {
  test("gets its first stock as a movement", async () => {
    const saved = await save({ name: " Café ", sku: " C-1 ", barcode: "", purchasePriceCents: 90, stockQuantity: 12 });
    // Outer spaces are trimmed, and an empty barcode is stored as null.
    expect(saved).toMatchObject({ name: "Café", sku: "C-1", barcode: null, stockQuantity: 12, taxable: false });
    const movements = db().many("StockMovement", { productId: saved.id });
    // The array must match in length too, so exactly one movement is written.
    expect(movements).toMatchObject([
      { type: "IN", sourceType: "MANUAL", quantity: 12, reason: "Stock initial produit", reference: "INITIAL_STOCK" },
    ]);
    expect(db().get("AuditLog", { entityId: saved.id, action: "products.created" }).after).toContain('"sku":"C-1"');
  });

  test("may have variants, each with a price, a stock and an image of its own", async () => {
    const saved = await save({
      variants: [
        { name: "S", priceCents: 0, stockQuantity: 2, imageData: pngDataUrl("small"), size: "36" },
        { name: "L", stockQuantity: 3, active: false },
      ],
    });
    // Only the active S counts in the shown stock, hence 2 and not 5.
    expect(saved).toMatchObject({ hasVariants: true, stockQuantity: 2 });
    // The variants come back with L first, although S was sent first.
    const [large, small] = saved.variants;
    expect(large).toMatchObject({ name: "L", priceCents: null, active: false, imagePath: null });
    // A price of 0 is a price of its own and must not turn into null, which would mean the
    // product's price.
    expect(small).toMatchObject({
      name: "S",
      priceCents: 0,
      size: "36",
      imagePath: expect.stringContaining("variant-"),
    });
    // The row keeps the sum over both variants, 2 + 3, whether they are active or not.
    expect(db().get("Product", { id: saved.id }).stockQuantity).toBe(5);
  });
});

// The first case breaks two rules, and the name is reported because it comes before the price in
// the schema. The amount 2,147,483,648 is one more than a 32-bit integer holds, and 181 characters
// are one over the limit. Text such as "3" is not converted to a number.
test.each<[string, object]>([
  ["Produit est obligatoire.", { name: " ", salePriceCents: -1 }],
  ["Le prix doit être un montant valide.", { salePriceCents: -12.5 }],
  ["Le prix doit être un montant valide.", { salePriceCents: 2_147_483_648 }],
  ["Le prix ne peut pas être négatif.", { salePriceCents: -1 }],
  ["La quantité de stock doit être un entier valide.", { stockQuantity: "3" }],
  ["La quantité de stock ne peut pas être négative.", { variants: [{ name: "S", lowStockThreshold: -1 }] }],
  ["Variante est obligatoire.", { variants: [{ name: "" }, { name: "L", priceCents: -1 }] }],
  ["Un texte est trop long : 180 caractères au maximum.", { name: "x".repeat(181) }],
])("a form is refused with its first failed rule: %s", async (message, product) => {
  await expect(save(product)).rejects.toThrow(`PRODUCT_VALIDATION_ERROR: ${message}`);
});

test("a SKU or a barcode belongs to one product or variant, so that it can be scanned", async () => {
  insertProduct({ id: "held", sku: "HELD", barcode: "123" }, [
    { id: "va", sku: "A" },
    { id: "vb", sku: "B" },
  ]);
  // A deleted product keeps its code, so the code cannot be given to another one.
  insertProduct({ sku: "DELETED", deletedAt: new Date() });
  const variants = [
    { id: "va", name: "A", sku: "A" },
    { id: "vb", name: "B", sku: "B" },
  ];
  await expect(save({ sku: "HELD" })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  // Held by a variant and not by a product: both share one set of codes.
  await expect(save({ sku: "A" })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  await expect(save({ sku: "DELETED" })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  await expect(save({ variants: [{ name: "S", barcode: "123" }] })).rejects.toThrow("PRODUCT_BARCODE_CONFLICT");
  // Nothing stored has this code; the product and its variant clash within the same form.
  await expect(save({ sku: "X", variants: [{ name: "S", sku: "X" }] })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  // After the swap each code would again have one owner, yet the exchange is refused when done in
  // a single save.
  const swapped = [
    { ...variants[0], sku: "B" },
    { ...variants[1], sku: "A" },
  ];
  await expect(save({ id: "held", variants: swapped })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  // The same codes sent back to their own holders are no conflict.
  expect(await save({ id: "held", sku: "HELD", barcode: "123", variants })).toMatchObject({ sku: "HELD" });

  // A scan does not tell a SKU from a barcode, so a SKU may not equal the barcode of another
  // article, here that of "held".
  await expect(save({ sku: "123" })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  await expect(save({ sku: "OWN", variants: [{ name: "S", barcode: "OWN" }] })).rejects.toThrow("PRODUCT_SKU_CONFLICT");
  // One article may use the same text for both, since a scan still leads to it alone.
  expect(await save({ sku: "BOTH", barcode: "BOTH" })).toMatchObject({ sku: "BOTH" });
  // Inserted directly, this product shares "123" with the barcode of "held". It can still be saved
  // as long as its code stays the same, or it could no longer be edited at all.
  const { id } = insertProduct({ sku: "123" });
  expect(await save({ id, sku: "123", name: "Article d’une autre caisse" })).toMatchObject({ sku: "123" });

  // Only "A" is taken, and the message names that code and not the first one in the form.
  const several = ["C", "A", "D"].map((sku) => ({ name: sku, sku }));
  await expect(save({ variants: several })).rejects.toThrow(/^PRODUCT_SKU_CONFLICT: .* \(A\)$/);
});

test("the audit log shows the old and the new price of a variant", async () => {
  insertProduct({ id: "shirt" }, [{ id: "shirt-s", name: "S", priceCents: 1999 }]);
  await save({ id: "shirt", variants: [{ id: "shirt-s", name: "S", priceCents: 999 }] });
  // The default value is evaluated only when there is no audit row, and then it fails the test.
  const [{ before, after } = expect.fail("no audit row")] = auditRowsOf("shirt");
  expect(before).toMatchObject({ variants: [{ name: "S", priceCents: 1999 }] });
  expect(after).toMatchObject({ name: "Café", variants: [{ name: "S", priceCents: 999 }] });
});

test("a column is missing in the audit log and in the comparison of two tills' versions only on purpose", async () => {
  const { id } = await save({});
  const [{ after } = expect.fail("no audit row")] = auditRowsOf(id);
  // The names come from the table definition, so a new column that is neither recorded nor listed
  // below makes the test fail until someone decides where it belongs.
  const missingIn = (record: object) => Object.keys(tables.Product.columns).filter((name) => !(name in record));
  // Stock has movements and audit rows of its own.
  const kept = ["stockQuantity", "hasVariants", "syncStatus", "createdAt", "updatedAt"];
  expect(missingIn(after as object)).toEqual(["id", "storeId", ...kept, "deletedAt"]);
  // Kind and image path are recorded in the audit log but are not compared between tills.
  expect(missingIn(comparedMembers)).toEqual(["id", "storeId", "kind", "imagePath", ...kept]);
});

describe("the tax treatment", () => {
  let active: string;
  let inactive: string;
  beforeAll(() => {
    const category = { storeId: storeId(), name: "TVA" };
    // Inserted directly, and the same for both tests; only the code and the active flag differ.
    active = db().insert("TaxCategory", { ...category, code: "T1" }).id;
    inactive = db().insert("TaxCategory", { ...category, code: "T2", active: false }).id;
  });

  test("must be chosen while taxes are on, and be whole", async () => {
    setTaxes("EXCLUSIVE");
    const unclear = "PRODUCT_TAX_SELECTION_REQUIRED";
    // Taxes are on and the form is silent, which is not taken as "not taxable".
    await expect(save({})).rejects.toThrow(unclear);
    await expect(save({ taxable: true })).rejects.toThrow(unclear);
    // The category exists and is active; the refusal comes from the contradiction between the two
    // fields.
    await expect(save({ taxable: false, taxCategoryId: active })).rejects.toThrow(unclear);
    await expect(save({ taxable: true, taxCategoryId: "none" })).rejects.toThrow("TAX_CATEGORY_NOT_FOUND");
    await expect(save({ taxable: true, taxCategoryId: inactive })).rejects.toThrow("TAX_CATEGORY_INACTIVE");
    expect(await save({ taxable: true, taxCategoryId: active })).toMatchObject({ taxCategoryName: "TVA" });
    // Not taxable is a full answer and needs no category.
    expect(await save({ taxable: false })).toMatchObject({ taxable: false, taxCategoryId: null });
  });

  test("stays as it was while taxes are off", async () => {
    const { id } = insertProduct({ taxable: true, taxCategoryId: inactive });
    // Even with taxes off, a category without the taxable flag is refused and not ignored.
    await expect(save({ id, taxCategoryId: active })).rejects.toThrow("PRODUCT_TAX_SELECTION_REQUIRED");
    // Sending neither field keeps both stored values, although the category is inactive.
    expect(await save({ id })).toMatchObject({ taxable: true, taxCategoryId: inactive });
    setTaxes("EXCLUSIVE");
    // The category is still the stored one, but with taxes on that no longer excuses it.
    await expect(save({ id, taxable: true, taxCategoryId: inactive })).rejects.toThrow("TAX_CATEGORY_INACTIVE");
  });
});

test("category and supplier must be usable; those deactivated since stay", async () => {
  const category = db().insert("Category", { storeId: storeId(), name: "Boissons" }).id;
  const section = db().insert("Category", { storeId: storeId(), name: "Coiffure", kind: "SERVICE" }).id;
  // Both suppliers are inactive, so the only difference between them is that the product already
  // has the first.
  const [old, other] = ["F1", "F2"].map(
    (supplierCode) => db().insert("Supplier", { storeId: storeId(), supplierCode, name: "Maison", isActive: false }).id,
  );
  const { id } = insertProduct({ categoryId: category, supplierId: old });
  expect(await save({ id, categoryId: category, supplierId: old })).toMatchObject({ supplierId: old });
  await expect(save({ id, supplierId: other })).rejects.toThrow("PRODUCT_SUPPLIER_INVALID");
  // The category is active but meant for services, so a product cannot take it.
  await expect(save({ id, categoryId: section })).rejects.toThrow("PRODUCT_CATEGORY_INVALID");
  // Leaving out category and supplier clears them, unlike the tax fields, which keep their stored
  // values.
  expect(await save({ id })).toMatchObject({ categoryId: null, supplierId: null });
  db().updateOne("Category", { id: category }, { active: false });
  // The save before cleared the category, so it is no longer the product's own and counts as a new
  // choice.
  await expect(save({ id, categoryId: category })).rejects.toThrow("PRODUCT_CATEGORY_INVALID");
  // Put back directly, which gives a product whose stored category is inactive; the next save may
  // then keep it.
  db().updateOne("Product", { id }, { categoryId: category });
  expect(await save({ id, categoryId: category, salePriceCents: 900 })).toMatchObject({ salePriceCents: 900 });
  // As when another till adds a product to a category that this one has just deleted.
  db().updateOne("Category", { id: category }, { deletedAt: new Date() });
  // The product's row still holds the id, but a deleted category is shown as none.
  const shown = await shop.request("products:get", { token: shop.token, id });
  expect(shown).toMatchObject({ categoryId: null, categoryName: null });
});

test("disabling and new prices need permissions of their own", async () => {
  const editor = shop.signInWith(["products.create", "products.update"]);
  // Creating a product with both prices takes no price permission; only changing them later does.
  const { id } = await save({ salePriceCents: 999, purchasePriceCents: 500 }, editor);
  const same = { id, salePriceCents: 999 };
  const buyer = shop.signInWith(["products.update", "products.cost.update"]);
  // Neither user may see costs, so their form shows 0 and sends it back. That must not overwrite
  // the real cost, not even for the buyer, who may change costs.
  for (const token of [editor, buyer]) {
    expect(await save({ ...same, purchasePriceCents: 0 }, token)).toMatchObject({ purchasePriceCents: 0 });
  }
  // The answers above say 0 because the cost is hidden; the stored value has not moved.
  expect(db().get("Product", { id }).purchasePriceCents).toBe(500);
  await expect(save({ ...same, active: false }, editor)).rejects.toThrow("désactiver ou réactiver un produit.");
  await expect(save({ active: false }, editor)).rejects.toThrow("créer un produit inactif.");
  await expect(save({ id, salePriceCents: 1 }, editor)).rejects.toThrow("modifier le prix produit.");
  // This user sees the real cost, so a different number is a deliberate change and needs the
  // permission to update it.
  const accountant = shop.signInWith(["products.update", "products.cost.view"]);
  await expect(save({ ...same, purchasePriceCents: 1 }, accountant)).rejects.toThrow("modifier le prix d'achat.");
  // Without an id the save creates a product, for which the permission to update is not enough.
  await expect(save({}, shop.signInWith(["products.update"]))).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
});

describe("variants of a stored product", () => {
  test("stay when the form sends none, and so does their stock", async () => {
    const { id } = insertProduct({ stockQuantity: 7 }, [{ stockQuantity: 7 }]);
    // An absent list of variants is not an order to delete them.
    expect(await save({ id })).toMatchObject({ hasVariants: true, stockQuantity: 7 });
    // With its variants deleted behind its back, the product becomes a simple one at the next
    // save, with a stock of 0 and not the former 7.
    db().update("ProductVariant", { productId: id }, { deletedAt: new Date() });
    expect(await save({ id })).toMatchObject({ hasVariants: false, stockQuantity: 0 });
  });

  test("join a simple product only once its stock is used up", async () => {
    const { id } = insertProduct({ stockQuantity: 3 });
    const variants = [{ name: "S", stockQuantity: 4 }];
    // The stored product still has 3 of its own. The next case is a new product whose form gives
    // both a stock and variants.
    await expect(save({ id, variants })).rejects.toThrow("Ajustez le stock simple à zéro");
    await expect(save({ variants, stockQuantity: 1 })).rejects.toThrow("Le stock initial doit être enregistré");
    // The stock in the form counts only at creation, so 50 is ignored and 3 stays.
    expect(await save({ id, stockQuantity: 50 })).toMatchObject({ stockQuantity: 3 });
    db().updateOne("Product", { id }, { stockQuantity: 0 });
    // The stock of a variant added later is taken from the form, since the variant itself is new.
    expect(await save({ id, variants })).toMatchObject({ hasVariants: true, stockQuantity: 4 });
  });

  // Each case pairs a permission with a change that needs it, and the user of the refused save
  // holds all the others. A missing permission is thus the only possible cause of the refusal.
  test.each([
    ["variants.create", { name: "M", priceCents: 10, stockQuantity: 5 }],
    ["variants.update", { id: "small", name: "Petit" }],
    ["variants.update", { id: "small", name: "S", imageData: pngDataUrl("small") }],
    ["variants.disable", { id: "small", name: "S", active: false }],
    ["products.price.update", { id: "small", name: "S", priceCents: 10 }],
  ] as const)("need %s for %j, and nothing when they come back as they were", async (permission, variant) => {
    const { id, variants } = await save({ variants: [{ name: "S" }] });
    // The id "small" only marks a change to the stored variant and is replaced by the id that the
    // save has just given out.
    const changed = { ...variant, ...("id" in variant && { id: variants[0]?.id }) };
    const others = ["variants.create", "variants.update", "variants.disable", "products.price.update"] as const;
    const clerk = shop.signInWith(["products.update", ...others.filter((other) => other !== permission)]);
    // The variants are sent exactly as they were read, without image data, so updating the product
    // is enough.
    await save({ id, variants }, shop.signInWith(["products.update"]));
    await expect(save({ id, variants: [changed] }, clerk)).rejects.toThrow("FORBIDDEN: Permission insuffisante pour");
    // With the full set the same form goes through, so the refusal above was not caused by the
    // form.
    await save({ id, variants: [changed] }, shop.signInWith(["products.update", ...others]));
  });

  test("keep their stock, and belong to their product", async () => {
    const { id } = insertProduct({ stockQuantity: 5 }, [{ id: "kept", stockQuantity: 5 }]);
    // The new name is taken, but the 99 is ignored: the form does not change the stock of a stored
    // variant.
    const saved = await save({ id, variants: [{ id: "kept", name: "Renommée", stockQuantity: 99 }] });
    expect(saved.variants).toMatchObject([{ name: "Renommée", stockQuantity: 5 }]);
    // The variant exists but belongs to the product above, so a new product can neither take it
    // over nor copy it.
    await expect(save({ variants: [{ id: "kept", name: "S" }] })).rejects.toThrow("NOT_FOUND: Variante introuvable.");
  });
});

test("a service has no stock, variants, supplier or cost, and stays one", async () => {
  const stylist = shop.signInWith(["services.manage"]);
  const service = await save({ kind: "SERVICE", sku: "CUT" }, stylist);
  expect(service).toMatchObject({ kind: "SERVICE", stockTrackingMode: "NONE", sku: "CUT" });
  // Each field is refused by itself. The forms leave out the kind, so it is the stored kind that
  // makes the rule apply.
  for (const field of [
    { stockQuantity: 1 },
    { purchasePriceCents: 1 },
    { supplierId: "x" },
    { variants: [{ name: "S" }] },
  ]) {
    await expect(save({ id: service.id, ...field }, stylist)).rejects.toThrow("SERVICE_STOCK_NOT_ALLOWED");
  }
  const { id } = insertProduct({});
  // Calling a product a service in the form does not bring it within reach of a user who only
  // manages services. A user with full rights gets past that and meets the rule that the kind is
  // fixed.
  await expect(save({ id, kind: "SERVICE" }, stylist)).rejects.toThrow("FORBIDDEN");
  await expect(save({ id, kind: "SERVICE" })).rejects.toThrow("PRODUCT_KIND_IMMUTABLE");
});

test("an image is replaced, kept and removed; a refused save leaves no file", async () => {
  const files = () => readdirSync(getProductImageDirectory()).length;
  // Earlier tests have left image files of their own, so only the difference is checked.
  const before = files();
  const { id, imagePath } = await save({ imageData: pngDataUrl("one") });
  // The image itself is valid and the refusal comes from the supplier. The count further down
  // shows that no file stays behind.
  await expect(save({ id, imageData: pngDataUrl("two"), supplierId: "none" })).rejects.toThrow(
    "PRODUCT_SUPPLIER_INVALID",
  );
  await expect(save({ id, imageData: "photo.png" })).rejects.toThrow("IMAGE_INVALID");
  // Leaving out the image keeps it, while null, as used below, removes it.
  expect(await save({ id })).toMatchObject({ imagePath });
  expect((await save({ id, imageData: pngDataUrl("two") })).imagePath).not.toBe(imagePath);
  // One file more than at the start: the first image went when it was replaced, and the two
  // refused saves added none.
  expect(files()).toBe(before + 1);
  expect(await save({ id, imageData: null })).toMatchObject({ imagePath: null });
  expect(files()).toBe(before);
});

test("a free barcode is proposed to who may create products", async () => {
  const { barcode } = await shop.request("products:generateBarcode", { token: shop.token });
  expect(barcode).toMatch(/^\d{12}$/);
  const token = shop.signInWith(["products.update"]);
  await expect(shop.request("products:generateBarcode", { token })).rejects.toThrow("FORBIDDEN");
});
