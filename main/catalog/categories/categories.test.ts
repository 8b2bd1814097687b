/*
 * Drives the category and service-section operations through the channels of one test shop, and
 * uses the database client to prepare or check rows that those operations would refuse or don't
 * return. Both groups share the shop, and what a test saves stays there for the next ones. Names
 * therefore differ between tests, and totals are compared with an earlier list instead of a fixed
 * number. Refusals are matched by the code that starts the message, since several rules can refuse
 * the same kind of call.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { CategoryInput } from "./category-changes.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

describe("categories", () => {
  // Signs in with the shop's own token unless a test passes one with fewer permissions.
  const save = (category: CategoryInput, token = shop.token) => shop.request("categories:save", { token, category });
  const remove = (categoryId: string) => shop.request("categories:remove", { token: shop.token, categoryId });

  test("a name counts once among siblings, whatever its case and blanks", async () => {
    const drinks = await save({ name: "  Boissons   fraîches ", description: "Au frais" });
    expect(drinks).toMatchObject({ parentId: null, name: "Boissons fraîches", active: true, productCount: 0 });
    await expect(save({ name: "boissons Fraîches" })).rejects.toThrow(
      "CATEGORY_NAME_CONFLICT: Une catégorie avec ce nom existe déjà.",
    );
    // The same name passes here because its parent differs: one is a root, the other lies below
    // it.
    const juices = await save({ name: "Boissons fraîches", parentId: drinks.id });
    // Leaving out the parent moves the category to the root. It needs another name there, as
    // "Boissons fraîches" is taken among the roots.
    await expect(save({ id: juices.id, name: "Jus" })).resolves.toMatchObject({ parentId: null, name: "Jus" });
    // A category doesn't conflict with its own name in another case. The description "Au frais" is
    // gone because this input omits it.
    expect(await save({ id: drinks.id, name: "BOISSONS fraîches" })).toMatchObject({ description: null });

    const old = await save({ name: "Sirops", parentId: drinks.id });
    await remove(old.id);
    // Equality with `old` includes the id: the insert meets the deleted row's name and brings that
    // row back instead of adding a second one.
    expect(await save({ name: "Sirops", parentId: drinks.id })).toEqual(old);
    await remove(old.id);
    // The deleted "Sirops" still holds the name below this parent. The rename succeeds only
    // because `freeName` first takes that row out from under it.
    const renamed = { id: juices.id, name: "Sirops", parentId: drinks.id };
    expect(await save(renamed)).toMatchObject(renamed);
  });

  test("no category lies below itself, and only categories of products take others in", async () => {
    const top = await save({ name: "A", active: false });
    const middle = await save({ name: "B", parentId: top.id });
    const low = await save({ name: "C", parentId: middle.id });
    await expect(save({ id: top.id, name: "A", parentId: top.id })).rejects.toThrow(/^CATEGORY_PARENT_SELF: /);
    // The walk up from the new parent goes C, B, A and meets the category being saved.
    await expect(save({ id: top.id, name: "A", parentId: low.id })).rejects.toThrow(/^CATEGORY_PARENT_CYCLE: /);
    // Inserted directly, since `categories:save` has no field for the kind.
    const { id: parentId } = getDatabaseClient().insert("Category", { storeId: storeId(), kind: "SERVICE", name: "S" });
    // A service section is absent from the list of product categories, so it is unknown both as a
    // parent and, in the next check, as the category to edit.
    await expect(save({ name: "D", parentId })).rejects.toThrow(/^CATEGORY_PARENT_INVALID: /);
    await expect(save({ id: parentId, name: "S" })).rejects.toThrow(/^CATEGORY_NOT_FOUND: /);
  });

  test("a category can be edited that two tills have left below a deleted one, or in a loop", async () => {
    const db = getDatabaseClient();
    const [deleted, child, first, second] = [
      await save({ name: "Bazar" }),
      await save({ name: "Seaux" }),
      await save({ name: "Bols" }),
      await save({ name: "Tasses" }),
    ];
    await remove(deleted.id);
    // These parents are written past `saveCategory`, which would refuse a deleted parent as
    // invalid and the second half of the loop as a cycle.
    for (const [id, parentId] of [
      [child.id, deleted.id],
      [first.id, second.id],
      [second.id, first.id],
    ] as const) {
      db.update("Category", { id }, { parentId });
    }
    const listed = await shop.request("categories:list", { token: shop.token });
    const shown = [child, first, second].map(({ id }) => listed.find((category) => category.id === id) ?? { name: "" });
    // "Seaux" becomes a root because its parent isn't listed. In the loop "Bols" comes first by
    // name and is made the root, after which "Tasses" has a proper ancestor and stays below it.
    expect(shown).toMatchObject([{ parentId: null }, { parentId: null }, { parentId: first.id }]);
    // Saving exactly what was listed must be accepted and change nothing visible. It also stores
    // the repaired parents, which ends the loop in the table.
    for (const category of shown) expect(await save(category)).toEqual(category);
    await save({ name: "Anses", parentId: child.id });
    // "Tasses" now lies below "Bols", so it has to go first; the other order would fail with
    // CATEGORY_HAS_CHILDREN.
    await remove(second.id);
    await remove(first.id);
  });

  test("activity changes only with its own permission", async () => {
    // Lacks `products.disable`, the permission that a change of activity asks for.
    const token = shop.signInWith(["products.create", "products.update"]);
    await expect(save({ name: "Fermée", active: false }, token)).rejects.toThrow(
      "FORBIDDEN: Permission insuffisante pour créer une catégorie inactive.",
    );
    const { id } = await save({ name: "Fermée", active: false });
    // Sending `active: false` for a category that is already inactive is no change, so the
    // permission isn't needed. Omitting it, as in the next save, keeps the stored value.
    expect(await save({ id, name: "Close", active: false }, token)).toMatchObject({ name: "Close", active: false });
    expect(await save({ id, name: "Close" }, token)).toMatchObject({ active: false });
    await expect(save({ id, name: "Close", active: true }, token)).rejects.toThrow(
      "FORBIDDEN: Permission insuffisante pour désactiver ou réactiver une catégorie.",
    );
    await save({ id, name: "Close", active: true });
    const journal = getDatabaseClient().many("AuditLog", { entityId: id }, { orderBy: { id: "asc" } });
    // One entry per successful save, in order. The refused reactivation left none.
    expect(journal.map(({ action }) => action.split(".")[1])).toEqual(["created", "updated", "updated", "reactivated"]);
  });

  test("a deleted category leaves its products; one in use stays", async () => {
    const db = getDatabaseClient();
    const parent = await save({ name: "Maison" });
    const { id: categoryId } = await save({ name: "Lampes", parentId: parent.id, active: false });
    // Of three products one is inactive and one deleted. The count takes in the inactive one but
    // not the deleted one, which gives 2.
    const { id: lamp } = insertProduct({ categoryId, active: false });
    insertProduct({ categoryId });
    insertProduct({ categoryId, deletedAt: new Date() });
    const listed = await shop.request("categories:list", { token: shop.token });
    expect(listed.find(({ id }) => id === categoryId)).toMatchObject({ active: false, productCount: 2 });
    await expect(remove(parent.id)).rejects.toThrow(/^CATEGORY_HAS_CHILDREN: /);

    const promotion = db.insert("Promotion", {
      storeId: storeId(),
      name: "Soldes",
      type: "PERCENTAGE",
      startsAt: new Date(),
      endsAt: new Date(),
    });
    // The promotion itself names no category, so this target row is what blocks the deletion.
    db.insert("PromotionTarget", { promotionId: promotion.id, categoryId });
    await expect(remove(categoryId)).rejects.toThrow(/^CATEGORY_IN_USE: /);
    // Archiving is enough to release the category, although the target row still points to it.
    db.update("Promotion", { id: promotion.id }, { archivedAt: new Date() });
    expect(await remove(categoryId)).toEqual({ categoryId, detachedProductCount: 2 });
    // Deletion clears the product's category and leaves its activity alone.
    expect(db.get("Product", { id: lamp })).toMatchObject({ categoryId: null, active: false });
    await expect(remove(categoryId)).rejects.toThrow(/^CATEGORY_NOT_FOUND: /);
    expect(await shop.request("categories:list", { token: shop.token })).toHaveLength(listed.length - 1);
  });
});

describe("sections of services", () => {
  const save = (section: { id?: string; name: string }) =>
    shop.request("services:saveSection", { token: shop.token, section });
  const list = (activeOnly?: boolean) => shop.request("services:listSections", { token: shop.token, activeOnly });

  test("are named once, count their services and leave them when deleted", async () => {
    const hair = await save({ name: " Coupe   homme " });
    expect(hair).toMatchObject({ name: "Coupe homme", serviceCount: 0 });
    await expect(save({ name: "COUPE homme" })).rejects.toThrow(
      "SERVICE_SECTION_DUPLICATE: Une section de services porte déjà ce nom.",
    );
    expect(await save({ id: hair.id, name: "Coupe Homme" })).toMatchObject({ id: hair.id, name: "Coupe Homme" });
    for (const active of [true, true, false]) insertProduct({ kind: "SERVICE", categoryId: hair.id, active });
    // Returns a list, so that a section without services, `[0]`, differs from one that is no
    // longer listed, `[]`.
    const counts = async (activeOnly?: boolean) =>
      (await list(activeOnly)).filter(({ id }) => id === hair.id).map(({ serviceCount }) => serviceCount);
    expect([await counts(), await counts(true)]).toEqual([[3], [2]]);

    const remove = () => shop.request("services:deleteSection", { token: shop.token, sectionId: hair.id });
    expect(await remove()).toEqual({ sectionId: hair.id, detachedServiceCount: 3 });
    await expect(remove()).rejects.toThrow("SERVICE_SECTION_NOT_FOUND: Section de services introuvable.");
    expect(await counts()).toEqual([]);
    // Unlike a product category below a parent, a deleted section doesn't come back: the name goes
    // to a new row.
    expect(await save({ name: "Coupe homme" })).not.toMatchObject({ id: hair.id });
  });

  test("services stay in their section until they are told to leave", async () => {
    const token = shop.signInWith(["services.manage"]);
    const { id: sectionId } = await save({ name: "Ongles" });
    // An id asks for the services of that section, null for those without one.
    const page = async (chosen?: string | null) =>
      (await shop.request("services:listPage", { token, sectionId: chosen })).items.map(({ name }) => name);
    const service = { name: "Manucure", salePriceCents: 1500, taxable: false };
    const saved = await shop.request("services:save", { token, service: { ...service, sectionId } });
    expect(saved).toMatchObject({ kind: "SERVICE", categoryId: sectionId, stockStatus: "NOT_TRACKED" });
    const { id } = saved;
    // No `sectionId` here: the service is renamed and stays where it was.
    await shop.request("services:save", { token, service: { ...service, id, name: "Manucure 2" } });
    expect([await page(sectionId), await page(null)]).toEqual([
      ["Manucure 2"],
      expect.not.arrayContaining(["Manucure 2"]),
    ]);
    // A missing service and an empty section id are both refused, so neither can be taken for a
    // request to leave the section. Only an explicit null does that.
    for (const unclear of [undefined, { ...service, id, sectionId: "" }]) {
      await expect(shop.requestUnchecked("services:save", { token, service: unclear })).rejects.toThrow(
        "Données invalides.",
      );
    }
    expect(await page(sectionId)).toEqual(["Manucure 2"]);
    await shop.request("services:save", { token, service: { ...service, id, sectionId: null } });
    expect(await page(sectionId)).toEqual([]);
    // The name is "Manucure" again because this save sends the unchanged `service` object.
    expect(await page(null)).toContain("Manucure");

    const { id: categoryId } = getDatabaseClient().insert("Category", { storeId: storeId(), name: "Rayon" });
    const inCategory = { ...service, sectionId: categoryId };
    await expect(shop.request("services:save", { token, service: inCategory })).rejects.toThrow(
      "PRODUCT_CATEGORY_INVALID: Catégorie invalide pour ce magasin.",
    );
    const product = { ...service, id: insertProduct({}).id };
    // The same input is refused for two reasons: `services.manage` alone doesn't reach a product,
    // and with the shop's own token the product still can't turn into a service.
    await expect(shop.request("services:save", { token, service: product })).rejects.toThrow(/^FORBIDDEN: /);
    await expect(shop.request("services:save", { token: shop.token, service: product })).rejects.toThrow(
      /^PRODUCT_KIND_IMMUTABLE: /,
    );
  });
});
