// The flat list of sections in which services are filed.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { requiredText } from "../../runtime/schemas.ts";
import { nameKey, normalizeName } from "../names.ts";
import { assertCatalogReadPermission } from "../products/product-queries.ts";
import { categoryIdSchema } from "./categories.ts";

/**
 * The count covers inactive services as well, except in a list asked for with `activeOnly`.
 */
export interface ServiceSection {
  id: string;
  name: string;
  serviceCount: number;
}

/**
 * Shares the id schema of categories, so an id that has been replaced by another till's is
 * translated here too.
 */
const sectionSchema = z.object({
  id: categoryIdSchema.optional(),
  name: requiredText("Section", 120).transform(normalizeName),
});
export type ServiceSectionInput = z.input<typeof sectionSchema>;

/**
 * Every query and write on sections below must carry it or check it first, since product
 * categories lie in the same table.
 */
const kind = "SERVICE";

/** With `activeOnly`, inactive services don't count; the sections stay the same. */
export function listServiceSections(token: string, activeOnly = false): ServiceSection[] {
  // Only establishes who is asking. Whether that user may read services is decided by
  // `assertCatalogReadPermission`, which needs the session.
  const session = requireAuth(token);
  // The condition goes into the counting subquery, not into the choice of sections. With two
  // active services and an inactive one a section shows 2 instead of 3, and one with no active
  // service still appears with 0.
  const counted = z.boolean().parse(activeOnly) ? sql`AND p.active` : sql``;
  assertCatalogReadPermission(session, kind);
  // Sections stay in order of creation, so renaming one doesn't move it. The plus before `p.kind`
  // leaves the value unchanged; in SQLite it keeps that condition from being used to pick an
  // index.
  return getDatabaseClient().query<ServiceSection>(sql`
    SELECT c.id, c.name, (
      SELECT count(*) FROM Product p
      WHERE p.storeId = c.storeId AND p.categoryId = c.id AND +p.kind = 'SERVICE' AND p.deletedAt IS NULL ${counted}
    ) AS serviceCount
    FROM Category c WHERE c.storeId = ${session.storeId} AND c.kind = 'SERVICE' AND c.active AND c.deletedAt IS NULL
    ORDER BY c.createdAt, c.id`);
}

export function saveServiceSection(token: string, section: ServiceSectionInput): ServiceSection {
  const { storeId, userId } = requireAuth(token, "services.manage");
  const { id, name } = sectionSchema.parse(section);
  return transaction(() => {
    const db = getDatabaseClient();
    // Inactive sections are read as well: they can't be edited or listed, but their names remain
    // taken.
    const sections = db.many("Category", { storeId, kind, deletedAt: null });
    // Three outcomes: null means a new section, a row means an edit, and undefined means that the
    // id matched no active section, which is refused next.
    const before = id === undefined ? null : sections.find((other) => other.id === id && other.active);
    if (before === undefined) throw sectionNotFound();
    if (sections.some((other) => other.id !== id && nameKey(other.name) === nameKey(name))) {
      throw new AppError("SERVICE_SECTION_DUPLICATE", "Une section de services porte déjà ce nom.");
    }
    // A rename touches the name alone. The new row gets its kind explicitly, as this is what makes
    // it a section.
    const after = before
      ? db.updateOne("Category", { id: before.id }, { name })
      : db.insert("Category", { storeId, kind, name });
    writeAuditLog({
      storeId,
      userId,
      action: before ? "services.sections.updated" : "services.sections.created",
      entityType: "Category",
      entityId: after.id,
      before: before && { name: before.name, kind },
      after: { name, kind },
    });
    // Counts inactive services too, like the list without `activeOnly`.
    const serviceCount = db.count("Product", { storeId, categoryId: after.id, kind, deletedAt: null });
    return { id: after.id, name, serviceCount };
  });
}

/** Its services stay, without a section. */
export function deleteServiceSection(
  token: string,
  sectionId: string,
): { sectionId: string; detachedServiceCount: number } {
  const { storeId, userId } = requireAuth(token, "services.manage");
  const id = categoryIdSchema.parse(sectionId);
  return transaction(() => {
    const db = getDatabaseClient();
    // The id of a product category, of another store's section or of one already deleted finds
    // nothing here and is refused.
    const section = db.one("Category", { id, storeId, kind, deletedAt: null });
    if (!section) throw sectionNotFound();
    const { name } = section;
    // Runs over all services of the section, inactive and deleted ones included, and the returned
    // number covers them all.
    const detachedServiceCount = db.update("Product", { storeId, categoryId: id, kind }, { categoryId: null });
    const deletedAt = now();
    // The row stays in the table, but a later section of the same name gets a new row and id.
    db.updateOne("Category", { id }, { active: false, deletedAt });
    writeAuditLog({
      storeId,
      userId,
      action: "services.sections.deleted",
      entityType: "Category",
      entityId: id,
      before: { name, kind },
      after: { name, kind, active: false, deletedAt },
      metadata: { deletionMode: "soft", detachedServiceCount },
    });
    return { sectionId: id, detachedServiceCount };
  });
}

/**
 * A function, so that each refusal throws a fresh error with its own stack.
 */
const sectionNotFound = () => new AppError("SERVICE_SECTION_NOT_FOUND", "Section de services introuvable.");
