// Supplier queries.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { anything, is, sql } from "../../database/layer/index.ts";
import { contactContaining } from "../../database/phone-search.ts";
import { assertFound } from "../../runtime/errors.ts";
import { choiceFilter, idSchema, pageWindow, paging, parseForm, searchTextSchema } from "../../runtime/schemas.ts";

export interface SupplierDetail {
  id: string;
  supplierCode: string;
  name: string;
  contactName: string | null;
  phone: string | null;
  email: string | null;
  address: string | null;
  notes: string | null;
  isActive: boolean;
  createdAt: Date;
  updatedAt: Date;
}
/**
 * `total` counts the matches on all pages, while `items` holds one page.
 */
export interface SupplierPage {
  items: SupplierDetail[];
  total: number;
  page: number;
  pageSize: number;
}
export interface SupplierStats {
  total: number;
  active: number;
  inactive: number;
}

const listSuppliersSchema = z.object({
  search: searchTextSchema.optional(),
  status: choiceFilter(["ACTIVE", "INACTIVE"]),
  ...paging(10, 100),
});
export type SupplierSearch = z.input<typeof listSuppliersSchema>;

/** Active suppliers first, each part by name. */
export function listSuppliers(token: string, options: SupplierSearch): SupplierPage {
  // The store comes from the session and not from the caller, so a token can only reach suppliers
  // of its own store.
  const { storeId } = requireAuth(token, "suppliers.read");
  const { search, status, page, pageSize } = parseSupplierForm(listSuppliersSchema, options);
  const db = getDatabaseClient();
  // The page and the count share this filter, so `total` always describes the list being paged.
  // "ACTIVE" asks for true and "INACTIVE" for false.
  const where = {
    storeId,
    deletedAt: null,
    isActive: status === "ALL" ? anything : status === "ACTIVE",
    id: search ? is({ in: idsMentioning(search) }) : anything,
  };
  // Names may repeat; the id as last key keeps their order fixed, so that no supplier is repeated
  // or missed between two pages.
  const suppliers = db.many("Supplier", where, {
    orderBy: { isActive: "desc", name: "asc", id: "asc" },
    ...pageWindow({ page, pageSize }),
  });
  return { items: suppliers.map(mapSupplier), total: db.count("Supplier", where), page, pageSize };
}

/**
 * Looks through the suppliers of all stores, deleted ones included. The ids must be combined with
 * the store and `deletedAt` conditions, as `listSuppliers` does.
 */
function idsMentioning(search: string): string[] {
  const found = getDatabaseClient().query<{ id: string }>(
    sql`SELECT id FROM Supplier WHERE ${contactContaining(search, sql`name, supplierCode, contactName, email`)}`,
  );
  return found.map(({ id }) => id);
}

export function getSupplier(token: string, id: string): SupplierDetail {
  const { storeId } = requireAuth(token, "suppliers.read");
  return mapSupplier(loadSupplier(storeId, id));
}

export function getSupplierStats(token: string): SupplierStats {
  const { storeId } = requireAuth(token, "suppliers.read");
  const db = getDatabaseClient();
  // Deleted suppliers are in neither count. The inactive ones are the difference: 12 in total with
  // 9 active leaves 3.
  const total = db.count("Supplier", { storeId, deletedAt: null });
  const active = db.count("Supplier", { storeId, deletedAt: null, isActive: true });
  return { total, active, inactive: total - active };
}

/**
 * Checks no permission, so callers run `requireAuth` first and pass its store. A deleted supplier
 * and one of another store both end in the same "introuvable" error.
 */
export const loadSupplier = (storeId: string, id: string): Row<"Supplier"> =>
  assertFound(
    getDatabaseClient().one("Supplier", { id: idSchema.parse(id), storeId, deletedAt: null }),
    "Fournisseur introuvable.",
  );

/**
 * Gives all supplier input the same error code and message, whichever schema is used.
 */
export const parseSupplierForm = <T>(schema: z.ZodType<T>, input: unknown): T =>
  parseForm(schema, input, "SUPPLIER_VALIDATION_ERROR", "Fournisseur invalide.");

/**
 * Copies field by field, so `storeId`, `deletedAt` and columns added later stay out of the result
 * until they are named here and in `SupplierDetail`.
 */
export const mapSupplier = (supplier: Row<"Supplier">): SupplierDetail => ({
  id: supplier.id,
  supplierCode: supplier.supplierCode,
  name: supplier.name,
  contactName: supplier.contactName,
  phone: supplier.phone,
  email: supplier.email,
  address: supplier.address,
  notes: supplier.notes,
  isActive: supplier.isActive,
  createdAt: supplier.createdAt,
  updatedAt: supplier.updatedAt,
});
