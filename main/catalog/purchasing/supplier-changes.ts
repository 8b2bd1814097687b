/*
 * Creates and edits suppliers and switches them on or off, each under a permission of its own. The
 * input is parsed before a transaction opens; inside it the row is checked, written and logged, so
 * a failure leaves neither a changed supplier nor an audit entry. Creating and editing share one
 * form schema and one search for duplicates, while activity can only change through its own
 * action. Each change answers with the mapped supplier.
 */
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearedText, idSchema } from "../../runtime/schemas.ts";
import { nameKey, normalizeName } from "../names.ts";
import { generateNextSupplierCode } from "./supplier-code.ts";
import { loadSupplier, mapSupplier, parseSupplierForm, type SupplierDetail } from "./suppliers.ts";

const emailSchema = z
  .string()
  .trim()
  .toLowerCase()
  .refine((email) => email === "" || z.email().safeParse(email).success, "Email invalide.")
  .max(160);

/** Every field is written: one that is left out is cleared. */
const supplierSchema = z.object({
  name: z
    .string("Le nom du fournisseur est obligatoire.")
    .trim()
    .min(2, "Le nom du fournisseur doit contenir au moins 2 caractères.")
    .max(160)
    .transform(normalizeName),
  contactName: clearedText(160),
  phone: clearedText(80),
  email: emailSchema.nullish().transform((email) => email || null),
  address: clearedText(500),
  notes: clearedText(1500),
});
export type SupplierInput = z.input<typeof supplierSchema>;
type SupplierFields = z.output<typeof supplierSchema>;
type Supplier = Row<"Supplier">;

export function createSupplier(token: string, supplier: SupplierInput): SupplierDetail {
  const session = requireAuth(token, "suppliers.create");
  const { storeId } = session;
  const fields = parseSupplierForm(supplierSchema, supplier);
  return transaction(() => {
    assertSupplierIsNotDuplicate(storeId, fields);
    // Worked out in the transaction that inserts it, since the next code depends on the rows
    // present at that moment.
    const supplierCode = generateNextSupplierCode(storeId);
    const created = getDatabaseClient().insert("Supplier", { storeId, supplierCode, ...fields });
    writeSupplierAudit(session, "SUPPLIER_CREATED", null, created, { source: "SUPPLIERS_MODULE" });
    return mapSupplier(created);
  });
}

export function updateSupplier(token: string, supplierId: string, supplier: SupplierInput): SupplierDetail {
  const session = requireAuth(token, "suppliers.update");
  const id = idSchema.parse(supplierId);
  // The schema would drop an unknown isActive without a word, and the caller would believe the
  // status had changed. The type checks are needed because the input comes from a request and
  // isn't parsed yet.
  if (supplier && typeof supplier === "object" && "isActive" in supplier) {
    throw new AppError(
      "SUPPLIER_STATUS_CHANGE_NOT_ALLOWED",
      "Le statut du fournisseur doit être modifié depuis l’action dédiée.",
    );
  }
  const fields = parseSupplierForm(supplierSchema, supplier);
  return transaction(() => {
    // The load carries the store id, whereas the update below goes by the supplier's id alone, so
    // the load has to come first.
    const before = loadSupplier(session.storeId, id);
    // Its own id is passed along, otherwise a supplier that keeps its name would conflict with
    // itself.
    assertSupplierIsNotDuplicate(session.storeId, fields, id);
    const after = getDatabaseClient().updateOne("Supplier", { id }, fields);
    writeSupplierAudit(session, "SUPPLIER_UPDATED", before, after);
    return mapSupplier(after);
  });
}

/** Products and open orders keep a supplier that is no longer active. */
export function setSupplierActive(token: string, supplierId: string, isActive: boolean): SupplierDetail {
  const session = requireAuth(token, "suppliers.disable");
  const wanted = z.boolean().parse(isActive);
  return transaction(() => {
    const before = loadSupplier(session.storeId, supplierId);
    // Nothing is written when the status already fits, so updatedAt stays and the audit log gets
    // no empty change.
    if (before.isActive === wanted) return mapSupplier(before);
    const after = getDatabaseClient().updateOne("Supplier", { id: before.id }, { isActive: wanted });
    writeSupplierAudit(session, wanted ? "SUPPLIER_ACTIVATED" : "SUPPLIER_DEACTIVATED", before, after);
    return mapSupplier(after);
  });
}

/** Inactive suppliers count too. */
function assertSupplierIsNotDuplicate(storeId: string, supplier: SupplierFields, id?: string): void {
  const name = nameKey(supplier.name);
  const phone = phoneKey(supplier.phone);
  // Compared in code, because the keys are computed from name and phone. The fixed order of rows,
  // and of name, email and phone within a row, decides which conflict is reported when there are
  // several.
  for (const other of getDatabaseClient().many("Supplier", { storeId, deletedAt: null }, { orderBy: { id: "asc" } })) {
    if (other.id === id) continue;
    if (nameKey(other.name) === name) throw conflict("NAME");
    // A cleared email or phone is skipped, so many suppliers can go without one.
    if (supplier.email && other.email?.trim().toLowerCase() === supplier.email) throw conflict("EMAIL");
    if (phone && phoneKey(other.phone) === phone) throw conflict("PHONE");
  }
}

// Each sentence stands whole, because the page finds its translation by it.
const conflicts = {
  NAME: "Un fournisseur avec ce nom existe déjà dans ce magasin.",
  EMAIL: "Un fournisseur avec cet email existe déjà dans ce magasin.",
  PHONE: "Un fournisseur avec ce téléphone existe déjà dans ce magasin.",
};
const conflict = (field: keyof typeof conflicts) => new AppError(`SUPPLIER_${field}_CONFLICT`, conflicts[field]);

/** Phone numbers are compared by their digits only. */
function phoneKey(phone: string | null): string {
  const text = phone?.trim().toLowerCase() ?? "";
  // "+33 1-23" becomes "33123". A text without digits, such as "chez Paul", is compared as "chez
  // paul" rather than as nothing.
  return text.replace(/\D/g, "") || text;
}

/**
 * A new supplier has no earlier state, so before is null and the entity id comes from after.
 */
function writeSupplierAudit(
  { storeId, userId }: SessionContext,
  action: string,
  before: Supplier | null,
  after: Supplier,
  metadata?: unknown,
): void {
  writeAuditLog({
    storeId,
    userId,
    action,
    entityType: "SUPPLIER",
    entityId: after.id,
    before: before && snapshot(before),
    after: snapshot(after),
    metadata,
  });
}

/** What the audit log keeps of a supplier. */
function snapshot(supplier: Supplier) {
  // The id is kept under the name supplierId, and the timestamps are left out of the logged state.
  const { id, createdAt, updatedAt, ...fields } = mapSupplier(supplier);
  return { supplierId: id, storeId: supplier.storeId, ...fields };
}
