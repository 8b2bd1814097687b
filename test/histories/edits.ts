// What the people of a shop do at a till. Each edit goes through the page's own requests, and may be refused.
import { randomUUID } from "node:crypto";
import type { ProductPayload } from "../../main/catalog/products/product-payload.ts";
import { is } from "../../main/database/layer/index.ts";
import type { Random } from "../../scripts/fill/filling.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { pngDataUrl } from "../fixtures/images.ts";
import { promotionForm } from "../fixtures/promotion-form.ts";
import { returnGoods } from "../fixtures/returns.ts";
import { sell } from "../fixtures/sales.ts";
import { pin } from "../fixtures/users.ts";
import type { Till } from "./till.ts";

/**
 * What an edit gets to work with. An edit draws its chances from `random` and its rows through
 * `pick`.
 */
export interface Scene extends Pick<Till, "request" | "token" | "db"> {
  random: Random;
  /** Differs at every step. */
  label: string;
  /** One of the rows. Without any, the edit is left out. */
  pick<Row>(rows: readonly Row[]): Row;
}

type Edit = (scene: Scene) => Promise<unknown>;

/**
 * High enough that the small sales on credit here stay far below it.
 */
const creditLimitCents = 90_000_000;
const approval = { managerUsername: "manager", managerPin: pin };
/**
 * The id settles the order of rows created at the same moment, so `pick` is given its rows in a
 * defined order.
 */
const oldestFirst = { orderBy: { createdAt: "asc", id: "asc" } } as const;

/**
 * These helpers read the till's own database, so an edit can only choose what has already reached
 * this till.
 */
const aSupplier = ({ db, pick }: Scene) => pick(db.many("Supplier", { isActive: true }, oldestFirst));
const aCustomer = ({ db, pick }: Scene) => pick(db.many("Customer", { active: true }, oldestFirst));
/**
 * Sections of services are rows of the same table with the kind SERVICE, and deleted categories
 * keep their row, so both have to be excluded.
 */
const aCategory = ({ db, pick }: Scene) => pick(db.many("Category", { kind: "PRODUCT", deletedAt: null }, oldestFirst));
const aTaxCategory = ({ db, pick }: Scene) => pick(db.many("TaxCategory", {}, oldestFirst));
const aTaxRate = ({ db, pick }: Scene) => pick(db.many("TaxRate", {}, oldestFirst));
/**
 * Sales of any status are offered, cancelled ones too, so an edit on the chosen sale may be
 * refused.
 */
const aSale = ({ db, pick }: Scene) => pick(db.many("Sale", {}, { ...oldestFirst, with: { items: oldestFirst } }));
const aProduct = ({ db, pick }: Scene) =>
  pick(db.many("Product", { kind: "PRODUCT" }, { ...oldestFirst, with: { variants: oldestFirst } }));
/**
 * Only cancelled orders are left out. One that has received all its goods can still be chosen.
 */
const aPurchase = ({ db, pick }: Scene) =>
  pick(db.many("PurchaseOrder", { status: is({ not: "CANCELLED" }) }, { ...oldestFirst, with: { items: true } }));
const aPromotion = ({ db, pick }: Scene) => pick(db.many("Promotion", {}, oldestFirst));
/** Only the till that made a role changes it, and only it knows who did. */
const anOwnRole = ({ db, pick }: Scene) => pick(db.many("Role", { createdByUserId: is({ not: null }) }, oldestFirst));
/**
 * Finds people by the prefix that the edit "hire" puts before their names, so the two must change
 * together.
 */
const aHire = ({ db, pick }: Scene) => pick(db.many("User", { username: is({ startsWith: "hire-" }) }, oldestFirst));

/**
 * For a product with variants one of them has to be named, since the stock lies with them.
 * Otherwise `variantId` stays undefined.
 */
function anItem(scene: Scene) {
  const { id: productId, variants } = aProduct(scene);
  return { productId, variantId: variants.length > 0 ? scene.pick(variants).id : undefined };
}

async function sellSomething(
  scene: Scene,
  { isOnCredit = false, promotionCode }: { isOnCredit?: boolean; promotionCode?: string } = {},
) {
  const { request, token, random } = scene;
  // "close the day" may have come before, so a day is opened when there is none.
  if (!(await request("cashSessions:current", { token }))) await openCashDay(scene, 100_000);
  const items = [{ ...anItem(scene), quantity: random.between(1, 3) }];
  // A sale on credit needs someone to owe the money, so it always names a customer. A cash sale
  // names one about three times in ten.
  const customerId = isOnCredit || random.happens(0.3) ? aCustomer(scene).id : undefined;
  // The till works out the price first, from the same items, customer and code, because promotions
  // can lower it. The single payment below is then exactly the total.
  const { totalCents: amountCents } = await request("promotions:price-cart", {
    token,
    input: { items, customerId, promotionCode },
  });
  const payments = [{ method: isOnCredit ? "CUSTOMER_CREDIT" : "CASH", amountCents } as const];
  const { id: saleId } = await sell(scene, items, { customerId, promotionCode, payments });
  // This opens the drawer.
  if (!isOnCredit) await request("peripherals:completeSale", { token, saleId });
}

/** The form sends the whole product. Variants among the changes are added. */
function saveAgain(scene: Scene, changes: Partial<ProductPayload>, edited = aProduct(scene)) {
  // Stock and variants are taken out because they are sent in another shape than they are stored.
  const { stockQuantity, variants, ...stored } = edited;
  const { id, name, sku, barcode, salePriceCents, categoryId, supplierId, taxCategoryId } = stored;
  // Two tills can sell the same last item, and the form takes no stock below zero.
  const kept = variants.map((variant) => ({
    id: variant.id,
    name: variant.name,
    stockQuantity: Math.max(0, variant.stockQuantity),
  }));
  // Once there are variants, the product's own stock is sent as 0. With S at -1 and M at 4, the
  // form sends 0 and 4 for them and 0 for the product. Without variants, a stock of 5 is sent as
  // 5.
  const all = [...kept, ...(changes.variants ?? [])];
  const product = { id, name, sku, barcode, salePriceCents, categoryId, supplierId, taxCategoryId, taxable: true };
  const stock = { stockQuantity: all.length > 0 ? 0 : Math.max(0, stockQuantity) };
  // The order of the spreads matters: the changes win over what is stored, but the merged variants
  // come last. Otherwise the added variants would replace the kept ones.
  return scene.request("products:save", {
    token: scene.token,
    product: { ...product, ...stock, ...changes, variants: all },
  });
}

/**
 * Used by two edits. "cancel order" may take the first order away, and "order again" makes sure
 * that "receive goods" finds one.
 */
function orderGoods(scene: Scene) {
  const items = [{ ...anItem(scene), quantityOrdered: 6, unitCostCents: 20_000 }];
  const purchase = { supplierId: aSupplier(scene).id, items };
  return scene.request("purchases:create", { token: scene.token, purchase });
}

/** In an order in which each finds what it needs: a history starts with one of each. */
export const edits = {
  "add supplier": ({ request, token, label }) => request("suppliers:create", { token, supplier: { name: label } }),
  // Few names, so that an earlier state comes back.
  "rename supplier": (scene) => {
    const { request, token, random } = scene;
    const supplier = { name: random.of(["Moulin", "Laiterie"]) };
    return request("suppliers:update", { token, supplierId: aSupplier(scene).id, supplier });
  },
  "add customer": ({ request, token, label }) =>
    request("customers:create", { token, customer: { fullName: label, creditLimitCents } }),
  "rename customer": (scene) => {
    const { request, token, random } = scene;
    // The limit is sent along with the name, so a rename also brings back the full limit after
    // "change phone and limit".
    const customer = { fullName: random.of(["Awa", "Koffi"]), creditLimitCents };
    return request("customers:update", { token, customerId: aCustomer(scene).id, customer });
  },
  "change settings": ({ request, token, random }) => {
    // The inner choices are all made before the outer one, so `random` is asked five times
    // whichever change is taken.
    const settings = random.of([
      { receiptFooterMessage: random.of(["Merci", "À bientôt"]) },
      { companyName: random.of(["Bel Air", "Grand Air"]), phone: random.of([null, "70 77 88 99"]) },
      { paymentQuickAmountsCents: random.of([[100_000], [500_000, 1_000_000]]) },
    ]);
    return request("settings:update", { token, settings });
  },
  "add category": ({ request, token, label }) => request("categories:save", { token, category: { name: label } }),
  "move category": (scene) => {
    const { id, name } = aCategory(scene);
    const { id: otherId } = aCategory(scene);
    // Both draws can give the same category. It cannot be its own parent, so it then moves to the
    // top.
    const category = { id, name, parentId: otherId === id ? null : otherId };
    return scene.request("categories:save", { token: scene.token, category });
  },
  "add tax": async ({ request, token, label }) => {
    const names = { name: label, code: label.toUpperCase() };
    // The rate and the category come first, since the link between them needs both ids.
    const { id: rateId } = await request("taxes:createRate", { token, rate: { ...names, rateBps: 1800 } });
    const { id: categoryId } = await request("taxes:createCategory", { token, category: names });
    await request("taxes:assignRatesToCategory", { token, input: { categoryId, rateIds: [rateId] } });
  },
  "regroup taxes": (scene) => {
    // The two draws can give the same rate, so the list may name one rate twice.
    const input = { categoryId: aTaxCategory(scene).id, rateIds: [aTaxRate(scene).id, aTaxRate(scene).id] };
    return scene.request("taxes:assignRatesToCategory", { token: scene.token, input });
  },
  "change default tax": (scene) => {
    const settings = { enabled: true, mode: "INCLUDED", showTaxOnReceipt: true } as const;
    const defaultTaxCategoryId = aTaxCategory(scene).id;
    return scene.request("taxes:updateSettings", {
      token: scene.token,
      settings: { ...settings, defaultTaxCategoryId },
    });
  },
  "add product": (scene) => {
    const { request, token, random, label } = scene;
    const links = {
      categoryId: aCategory(scene).id,
      supplierId: aSupplier(scene).id,
      taxCategoryId: aTaxCategory(scene).id,
    };
    // Two variants of 30 hold the same 60 pieces that a product without variants gets as its own
    // stock.
    const variants = random.happens(0.4) ? ["S", "M"].map((name) => ({ name, stockQuantity: 30 })) : [];
    return request("products:save", {
      token,
      product: {
        name: label,
        sku: label,
        salePriceCents: 50_000,
        stockQuantity: variants.length > 0 ? 0 : 60,
        taxable: true,
        ...links,
        variants,
      },
    });
  },
  "move product": (scene) => {
    const links = { categoryId: aCategory(scene).id, supplierId: aSupplier(scene).id };
    return saveAgain(scene, { ...links, taxCategoryId: aTaxCategory(scene).id });
  },
  "add variant": async (scene) => {
    const { request, token, label } = scene;
    // Drawn once and handed on to `saveAgain`, which would otherwise draw a product of its own.
    const product = aProduct(scene);
    const { id: productId, variants, stockQuantity } = product;
    // Stock that lies with the product itself has to be brought to zero before its first variant
    // arrives, because the form then sends 0 for it. A stock of 60 needs a delta of -60, and one
    // of -2 needs 2.
    if (variants.length === 0 && stockQuantity !== 0) {
      const adjustment = { productId, delta: -stockQuantity, reason: "Passage aux variantes" };
      await request("stock:adjust", { token, adjustment });
    }
    await saveAgain(scene, { variants: [{ name: label, stockQuantity: 9 }] }, product);
  },
  "change price or image": (scene) => {
    // The empty choice sends no `imageData` at all, which is different from sending null.
    const images = [{}, { imageData: null }, { imageData: pngDataUrl("front") }, { imageData: pngDataUrl("back") }];
    return saveAgain(scene, { salePriceCents: scene.random.of([50_000, 70_000]), ...scene.random.of(images) });
  },
  // Few, so that two tills give the same one to different products.
  "give barcode": (scene) => saveAgain(scene, { barcode: scene.random.of([null, "2000000000015", "2000000000022"]) }),
  "supply stock": (scene) =>
    scene.request("stock:supply", { token: scene.token, supply: { ...anItem(scene), quantity: 9 } }),
  "correct stock": (scene) =>
    scene.request("stock:adjust", { token: scene.token, adjustment: { ...anItem(scene), delta: -1, reason: "Casse" } }),
  "order goods": orderGoods,
  "cancel order": (scene) => {
    // Only drafts are offered, so an order that has moved on from that status is never chosen
    // here.
    const { id: purchaseId } = scene.pick(scene.db.many("PurchaseOrder", { status: "DRAFT" }, oldestFirst));
    return scene.request("purchases:cancel", { token: scene.token, purchase: { purchaseId } });
  },
  "order again": orderGoods,
  "receive goods": (scene) => {
    const { id: purchaseId, items } = aPurchase(scene);
    // Each receipt brings 2 of the 6 pieces ordered, so it takes three to complete an order, and
    // the states between are seen as well.
    const received = items.map(({ id }) => ({ purchaseItemId: id, quantityReceived: 2 }));
    return scene.request("purchases:receive", { token: scene.token, receipt: { purchaseId, items: received } });
  },
  "add promotion": ({ request, token, label }) =>
    request("promotions:create", { token, promotion: promotionForm({ name: label }) }),
  "pause or resume promotion": (scene) => {
    const { id: promotionId, status } = aPromotion(scene);
    // Every status other than ACTIVE leads to an attempt to activate, also that of an archived
    // promotion.
    return scene.request(status === "ACTIVE" ? "promotions:pause" : "promotions:activate", {
      token: scene.token,
      promotionId,
    });
  },
  "make codes": async ({ request, token, label }) => {
    const promotion = promotionForm({ name: label, triggerType: "CODE" });
    const { id: promotionId } = await request("promotions:create", { token, promotion });
    const batch = { promotionId, name: label, quantity: 3, expiresAt: "2099-01-01T00:00:00.000Z" };
    // The codes are known in plain text only from this answer, so they have to be put somewhere
    // now.
    const { generatedCodes } = await request("promotion-codes:generate-batch", { token, batch });
    // The customers bring their coupons to any till.
    const description = generatedCodes.map(({ code }) => code).join(" ");
    // The description then reads like "A B C", and "sell for a coupon" splits it at the spaces.
    // The update sends the whole form again, with the description added.
    await request("promotions:update", { token, promotionId, promotion: { ...promotion, description } });
  },
  sell: (scene) => sellSomething(scene),
  "take goods back": (scene) => returnGoods(scene, aSale(scene), [1], approval),
  "sell again": (scene) => sellSomething(scene),
  "sell for a coupon": (scene) => {
    // A promotion whose description holds no codes yields words that are no coupon, and the sale
    // may be refused.
    const { description } = scene.pick(scene.db.many("Promotion", { triggerType: "CODE" }, oldestFirst));
    return sellSomething(scene, { promotionCode: scene.random.of(String(description).split(" ")) });
  },
  "withdraw coupon": (scene) => {
    const { id: codeId } = scene.pick(scene.db.many("PromotionCode", { status: "ACTIVE" }, oldestFirst));
    return scene.request("promotion-codes:disable-code", { token: scene.token, codeId });
  },
  "cancel sale": (scene) => {
    // A sale from which goods were taken back is not offered, nor one that is no longer PAID.
    const { id: saleId } = scene.pick(scene.db.many("Sale", { status: "PAID", not: { returns: {} } }, oldestFirst));
    return scene.request("sales:cancel", { token: scene.token, saleId, reason: "Erreur" });
  },
  "sell on credit": (scene) => sellSomething(scene, { isOnCredit: true }),
  "settle debt": (scene) => {
    // Only customers who owe at least the 10_000 paid below, so that the payment never exceeds the
    // debt.
    const { id: customerId } = scene.pick(
      scene.db.many("Customer", { balanceDueCents: is({ gte: 10_000 }) }, oldestFirst),
    );
    // A new id for each payment, so that two equal payments are not taken for one sent twice. It
    // does not come from `random` and differs from run to run.
    const payment = { customerId, amountCents: 10_000, method: "CASH", clientRequestId: randomUUID() } as const;
    return scene.request("customers:recordCreditPayment", { token: scene.token, payment });
  },
  "deposit cash": ({ request, token }) =>
    request("cashOperations:create", { token, operation: { type: "DEPOSIT", amountCents: 50_000, reason: "Monnaie" } }),
  "cancel cash operation": (scene) => {
    const { id: operationId } = scene.pick(scene.db.many("CashOperation", { status: "ACTIVE" }, oldestFirst));
    const input = { operationId, reason: "Erreur", ...approval };
    return scene.request("cashOperations:cancel", { token: scene.token, input });
  },
  "close the day": (scene) => closeCashDay(scene),
  hire: async ({ request, token, label }) => {
    // The role comes first, as the new user needs its id. Each hire thus brings a role of its own,
    // which "change rights" and "give role" can find later.
    const { id: roleId } = await request("roles:create", { token, role: { name: label } });
    await request("users:create", {
      token,
      user: { username: `hire-${label}`, fullName: label, password: "Grand marché", roleId },
    });
  },
  "change rights": (scene) => {
    const { id: roleId } = anOwnRole(scene);
    // The empty list takes every right away from the role.
    const permissionKeys = scene.random.of([["sales.read"], ["sales.read", "products.read"], []]);
    return scene.request("roles:updatePermissions", { token: scene.token, roleId, permissionKeys });
  },
  // Only the till that hired them renames people: two changes of one field wait for an administrator.
  "rename user": (scene) => {
    const { id: userId, createdByUserId } = aHire(scene);
    // This picks nothing of use: it is a guard. On a till where the person's row names no creator,
    // the list is empty and the edit is left out.
    scene.pick(createdByUserId ? [createdByUserId] : []);
    return scene.request("users:update", { token: scene.token, userId, user: { fullName: scene.label } });
  },
  "give role": (scene) => {
    const { id: userId, createdByUserId } = aHire(scene);
    scene.pick(createdByUserId ? [createdByUserId] : []);
    // The role must be this till's own as well, so without one the edit is left out even for a
    // person hired here.
    return scene.request("users:assignRole", { token: scene.token, userId, roleId: anOwnRole(scene).id });
  },
  "mistype PIN": async (scene) => {
    const { username } = aHire(scene);
    const signIn = () => scene.request("auth:loginWithPin", { username, pin: "0000" });
    // The attempts run one after another, and each refusal is swallowed so that the next still
    // takes place. "0000" lies outside the range from which "reset PIN" draws, so it never equals
    // a PIN set there.
    for (let attempt = 0; attempt < 5; attempt++) await signIn().catch(() => {});
  },
  "reset PIN": (scene) => {
    const newPin = String(scene.random.between(1000, 9999));
    return scene.request("users:resetPin", { token: scene.token, userId: aHire(scene).id, newPin });
  },
  "open or close category": (scene) => {
    // `aCategory` does not look at `active`, so a closed category can be chosen again and
    // reopened.
    const { id, name, active } = aCategory(scene);
    return scene.request("categories:save", { token: scene.token, category: { id, name, active: !active } });
  },
  "change tax rate": (scene) => {
    const { id: rateId, name, code } = aTaxRate(scene);
    const rate = { name, code: String(code), rateBps: scene.random.of([1800, 1000]) };
    return scene.request("taxes:updateRate", { token: scene.token, rateId, rate });
  },
  "withdraw tax rate": (scene) =>
    scene.request("taxes:deactivateRate", { token: scene.token, rateId: aTaxRate(scene).id }),
  "stop or resume supplier": (scene) => {
    // Does not use `aSupplier`, which offers active suppliers only: a stopped one could then never
    // be resumed.
    const { id: supplierId, isActive } = scene.pick(scene.db.many("Supplier", {}, oldestFirst));
    return scene.request("suppliers:setActive", { token: scene.token, supplierId, isActive: !isActive });
  },
  "offer or withdraw product": (scene) => saveAgain(scene, { active: scene.random.happens(0.8) }),
  "edit promotion": (scene) => {
    const { id: promotionId, name, description, triggerType } = aPromotion(scene);
    const discountValue = scene.random.of(["5", "10"]);
    // The description is passed on because it may hold the codes of "make codes". Without it a
    // later "sell for a coupon" would find none.
    const promotion = promotionForm({ name, description, triggerType, discountValue });
    return scene.request("promotions:update", { token: scene.token, promotionId, promotion });
  },
  "pause codes": (scene) => {
    const { id: batchId } = scene.pick(scene.db.many("PromotionCodeBatch", {}, oldestFirst));
    return scene.request("promotion-codes:pause-batch", { token: scene.token, batchId });
  },
  "cancel return": (scene) => {
    const { id } = scene.pick(scene.db.many("SaleReturn", {}, oldestFirst));
    return scene.request("returns:cancel", { token: scene.token, input: { id, reason: "Erreur", ...approval } });
  },
  "offer service": async ({ request, token, label }) => {
    // The section is saved first, because the service refers to it by id.
    const { id: sectionId } = await request("services:saveSection", { token, section: { name: label } });
    const service = { name: label, salePriceCents: 50_000, taxable: false, sectionId };
    await request("services:save", { token, service });
  },
  "delete section": (scene) => {
    // A deleted section keeps its row with a date, so the filter on `deletedAt` keeps it from
    // being deleted again.
    const sections = scene.db.many("Category", { kind: "SERVICE", deletedAt: null }, oldestFirst);
    return scene.request("services:deleteSection", { token: scene.token, sectionId: scene.pick(sections).id });
  },
  "replace category": async (scene) => {
    const { request, token, label } = scene;
    // Chosen before the new category exists, so the new one cannot be the one removed. Adding
    // before removing also leaves at least one category for later edits.
    const { id: categoryId } = aCategory(scene);
    await request("categories:save", { token, category: { name: label } });
    await request("categories:remove", { token, categoryId });
  },
  // Few names, so that two tills give the same one to different categories.
  "name category": async ({ request, token, random, pick }) => {
    const { id, parentId } = pick(await request("categories:list", { token }));
    const category = { name: random.of(["Thé", "École", "Fêtes"]), parentId };
    // Half of the time the chosen category itself gets the name. Otherwise a new one with that
    // name is added beside it, under the same parent.
    return request("categories:save", { token, category: random.happens(0.5) ? { ...category, id } : category });
  },
  "dismiss or take back": (scene) => {
    const { id: userId, createdByUserId, active } = aHire(scene);
    scene.pick(createdByUserId ? [createdByUserId] : []);
    // The filter of `aHire` lets dismissed people through, so that they can be taken back.
    return scene.request(active ? "users:disable" : "users:reactivate", { token: scene.token, userId });
  },
  "lose or regain customer": (scene) => {
    const newestFirst = { orderBy: { createdAt: "desc", id: "desc" }, take: 5 } as const;
    // Only customers without debt, and among the five newest. Inactive ones are included, or none
    // could come back, while `aCustomer` offers active ones only.
    const customer = scene.pick(scene.db.many("Customer", { balanceDueCents: 0 }, newestFirst));
    const { id: customerId, name: fullName, active } = customer;
    return scene.request("customers:update", {
      token: scene.token,
      customerId,
      customer: { fullName, creditLimitCents, active: !active },
    });
  },
  // Few, so that two tills give the same one to different customers.
  "change phone and limit": (scene) => {
    const { id: customerId, name: fullName } = aCustomer(scene);
    // Either 90_000_000 or 45_000_000.
    const limits = [creditLimitCents, creditLimitCents / 2];
    const customer = {
      fullName,
      phone: scene.random.of(["", "70 11 22 33", "70 44 55 66"]),
      creditLimitCents: scene.random.of(limits),
    };
    return scene.request("customers:update", { token: scene.token, customerId, customer });
  },
  "archive promotion": (scene) =>
    scene.request("promotions:archive", { token: scene.token, promotionId: aPromotion(scene).id }),
  "promote goods": (scene) => {
    // A target carries all three ids, and the two that do not apply stay null.
    const target = { productId: null, variantId: null, categoryId: null };
    // Both rows are drawn before one is chosen, so the edit is left out if either a product or a
    // category is lacking.
    const [scope, chosen] = scene.random.of([
      ["PRODUCT", { productId: aProduct(scene).id }],
      ["CATEGORY", { categoryId: aCategory(scene).id }],
    ] as const);
    const promotion = promotionForm({ name: scene.label, scope, targets: [{ ...target, ...chosen }] });
    return scene.request("promotions:create", { token: scene.token, promotion });
  },
  "close or reopen tax": (scene) => {
    // Closed tax categories are offered too, so a second visit reopens them. The name and code are
    // sent back unchanged.
    const { id: categoryId, name, code, active } = aTaxCategory(scene);
    const category = { name, code, active: !active };
    return scene.request("taxes:updateCategory", { token: scene.token, categoryId, category });
  },
} satisfies Record<string, Edit>;

/**
 * `satisfies` checks the edits without widening their type, so this is the union of the exact
 * names and a misspelt one does not compile.
 */
export type EditName = keyof typeof edits;
