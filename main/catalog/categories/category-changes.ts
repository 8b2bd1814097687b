/*
 * Creates, edits and deletes product categories. Each change runs in one transaction: it reads the
 * store's categories, checks the request against that list, writes, and records the state before
 * and after in the audit log. The list comes from `findProductCategories`, which leaves out
 * deleted categories and service sections and has its loops already cut, and the checks rely on
 * that. Deletion only marks the row, so a deleted category can still hold its name below a parent;
 * `write` deals with that case.
 */
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { isTaken } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { optionalText, requiredText } from "../../runtime/schemas.ts";
import { nameKey, normalizeName } from "../names.ts";
import { type CategoryDetail, categoryIdSchema, findProductCategories, freeName } from "./categories.ts";

/**
 * Names are normalised while parsing, so the checks and the table see the same text: "  Boissons
 * fraîches " arrives as "Boissons fraîches".
 */
const categorySchema = z.object({
  id: categoryIdSchema.optional(),
  parentId: categoryIdSchema.nullish(),
  name: requiredText("Catégorie", 120).transform(normalizeName),
  description: optionalText(300),
  active: z.boolean().optional(),
});
export type CategoryInput = z.input<typeof categorySchema>;

/** The input replaces the whole category: without a parent it becomes a root, and an omitted description is cleared. */
export function saveCategory(token: string, category: CategoryInput): CategoryDetail {
  // Parsing comes before the sign-in check because the presence of an id decides which permission
  // is required.
  const { id, active, name, parentId = null, description = null } = categorySchema.parse(category);
  const session = requireAuth(token, id ? "products.update" : "products.create");
  const { storeId } = session;
  return transaction(() => {
    const categories = findProductCategories(storeId);
    const before = id === undefined ? null : categoryOf(categories, id);
    assertMaySetActive(session, before, active);
    // Must precede the name check, which would find no siblings below an unknown parent and let it
    // pass.
    if (parentId !== null) assertParentFits(categories, id, parentId);
    assertNameIsFree(categories, id, parentId, name);

    // An omitted `active` keeps the stored value, or becomes true for a new category.
    const fields = { parentId, name, description, active: active ?? before?.active ?? true };
    const savedId = write(storeId, id, fields);
    // Read again rather than built from the input, so that `after` has the product count and the
    // same form as `before`.
    const after = categoryOf(findProductCategories(storeId), savedId);
    writeAuditLog({
      storeId,
      userId: session.userId,
      action: changeAction(before, after),
      entityType: "Category",
      entityId: after.id,
      before,
      after,
      metadata: { productCount: after.productCount },
    });
    return after;
  });
}

/** Its products stay, without a category. */
export function deleteCategory(
  token: string,
  categoryId: string,
): { categoryId: string; detachedProductCount: number } {
  const id = categoryIdSchema.parse(categoryId);
  const { storeId, userId } = requireAuth(token, "products.update");
  return transaction(() => {
    const db = getDatabaseClient();
    const categories = findProductCategories(storeId);
    const before = categoryOf(categories, id);
    // Looks at the repaired tree: a category that the list shows as a root doesn't hold back its
    // stored parent.
    if (categories.some(({ parentId }) => parentId === id)) {
      throw new AppError(
        "CATEGORY_HAS_CHILDREN",
        "Cette catégorie contient des sous-catégories. Déplacez-les ou supprimez-les d’abord.",
      );
    }
    assertNotInUse(storeId, id);
    // Deleted products keep their category and aren't counted. With one active, one inactive and
    // one deleted product the result is 2.
    const detachedProductCount = db.update(
      "Product",
      { storeId, categoryId: id, deletedAt: null },
      { categoryId: null },
    );
    const deletedAt = now();
    // The row keeps its name and parent, by which `write` finds it when the category is created
    // again.
    db.updateOne("Category", { id }, { active: false, deletedAt });
    writeAuditLog({
      storeId,
      userId,
      action: "categories.deleted",
      entityType: "Category",
      entityId: id,
      before,
      after: { ...before, active: false, deletedAt },
      metadata: { deletionMode: "soft", detachedProductCount },
    });
    return { categoryId: id, detachedProductCount };
  });
}

/**
 * Finding the id in this list also proves that the category belongs to the store, holds products
 * and isn't deleted.
 */
function categoryOf(categories: readonly CategoryDetail[], id: string): CategoryDetail {
  const category = categories.find((one) => one.id === id);
  if (!category) throw new AppError("CATEGORY_NOT_FOUND", "Catégorie introuvable pour ce magasin.");
  return category;
}

function assertMaySetActive(session: SessionContext, before: CategoryDetail | null, active: boolean | undefined): void {
  // A new category is compared with true, the default. Creating an active one therefore needs no
  // extra permission, creating an inactive one does.
  const changes = active !== undefined && active !== (before?.active ?? true);
  if (!changes || can(session, "products.disable")) return;
  throw forbidden(
    before
      ? "Permission insuffisante pour désactiver ou réactiver une catégorie."
      : "Permission insuffisante pour créer une catégorie inactive.",
  );
}

function assertParentFits(categories: readonly CategoryDetail[], id: string | undefined, parentId: string): void {
  if (parentId === id) {
    throw new AppError("CATEGORY_PARENT_SELF", "Une catégorie ne peut pas être son propre parent.");
  }
  // Climbs from the new parent to a root. It ends because the listed parents form no loop. For a
  // new category `id` is undefined and matches nothing, so only an unknown parent can be refused.
  for (let next: string | null = parentId; next !== null; ) {
    if (next === id) throw new AppError("CATEGORY_PARENT_CYCLE", "Ce parent créerait un cycle de catégories.");
    const ancestor = categories.find((one) => one.id === next);
    if (!ancestor) throw new AppError("CATEGORY_PARENT_INVALID", "Catégorie parent invalide pour ce magasin.");
    next = ancestor.parentId;
  }
}

function assertNameIsFree(
  categories: readonly CategoryDetail[],
  id: string | undefined,
  parentId: string | null,
  name: string,
): void {
  const key = nameKey(name);
  // Roots are siblings of each other too, as their parent is null on both sides.
  const siblings = categories.filter((one) => one.parentId === parentId);
  if (siblings.some((sibling) => sibling.id !== id && nameKey(sibling.name) === key)) {
    throw new AppError("CATEGORY_NAME_CONFLICT", "Une catégorie avec ce nom existe déjà.");
  }
}

type Fields = Pick<CategoryDetail, "parentId" | "name" | "description" | "active">;

function write(storeId: string, id: string | undefined, fields: Fields): string {
  const db = getDatabaseClient();
  if (id !== undefined) {
    // Has to run before the update, which would otherwise hit the unique index if a deleted
    // category holds the name below this parent.
    freeName(storeId, { id, ...fields });
    return db.updateOne("Category", { id }, fields).id;
  }
  try {
    return db.insert("Category", { storeId, ...fields }).id;
  } catch (error) {
    if (!isTaken(error, "Category", "name")) throw error;
    // The unique index also covers deleted categories with the same parent. One that is created again comes back.
    const { parentId, name } = fields;
    // `assertNameIsFree` has ruled out a listed sibling by now. The row keeps its id and takes all
    // the new fields; products detached when it was deleted don't return.
    return db.updateOne("Category", { storeId, kind: "PRODUCT", parentId, name }, { ...fields, deletedAt: null }).id;
  }
}

/**
 * A change of activity outweighs other edits: a save that renames and reactivates is logged as
 * reactivated.
 */
function changeAction(before: CategoryDetail | null, after: CategoryDetail): string {
  if (!before) return "categories.created";
  if (before.active === after.active) return "categories.updated";
  return after.active ? "categories.reactivated" : "categories.deactivated";
}

function assertNotInUse(storeId: string, categoryId: string): void {
  const db = getDatabaseClient();
  // Archived or inactive promotions don't count, whether they name the category themselves or
  // through a target.
  const running = { storeId, active: true, archivedAt: null };
  const uses =
    db.count("Promotion", { ...running, categoryId }) +
    db.count("PromotionTarget", { categoryId, promotion: running }) +
    db.count("TaxRate", { storeId, categoryId, active: true });
  if (uses === 0) return;
  throw new AppError(
    "CATEGORY_IN_USE",
    "Cette catégorie est utilisée par une promotion ou une règle active. Retirez d’abord cette association.",
  );
}
