// Compares the data of two tills, without what is each till's own.
import type { DatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { canonicalJson } from "../../shared/canonical-json.ts";
import type { Json } from "../cloud/route.ts";
import { imageLabelOf } from "../fixtures/images.ts";

const sharedTables =
  `CompanySettings Register Role User Supplier Customer Category Product ProductVariant TaxCategory TaxRate
  TaxCategoryRate Promotion PromotionTarget PromotionCodeBatch PromotionCode CashSession CashOperation CashDrawerEvent
  Sale SaleItem SaleItemTaxLine Payment SaleTaxLine SalePromotionSnapshot PromotionCodeRedemption SaleReturn ReturnItem
  RefundPayment ReturnTaxLine PurchaseOrder PurchaseItem StockMovement CustomerCreditMovement
  CustomerLoyaltyMovement`.split(/\s+/);

const ownColumns = ["storeId", "syncStatus", "updatedAt"];
const ownColumnsOf: Record<string, string[]> = {
  CompanySettings: ["id", "createdAt"],
  Register: ["createdAt"],
  User: ["lastLoginAt", "failedPinAttempts", "pinLockedUntil", "createdByUserId", "isRootSuperAdmin", "roleId"],
  // Two suppliers that were given the same code and name on two tills become one.
  Supplier: ["id", "createdAt"],
  Promotion: ["createdByUserId", "updatedByUserId"],
  PromotionCodeBatch: ["createdByUserId", "updatedByUserId"],
  PromotionCode: ["codeEncrypted"],
};

/** A till that joins the shop keeps its unusable first-run administrator to itself. */
const withoutFirstRunRoots = { passwordHash: is({ not: null }) };

/** One line for each row that a till lacks, and for each value that differs. */
export const differences = (one: DatabaseClient, other: DatabaseClient): string[] =>
  sharedTables.flatMap((table) => {
    const [ours, theirs] = [sharedRows(one, table), sharedRows(other, table)];
    return [...new Set([...ours.keys(), ...theirs.keys()])].flatMap((key) => {
      const [our, their] = [ours.get(key), theirs.get(key)];
      if (!our || !their) return [`${table} ${key} is missing on the ${our ? "second" : "first"} till`];
      return Object.keys(our)
        .map((column) => [column, JSON.stringify(our[column]), JSON.stringify(their[column])])
        .filter(([, a, b]) => a !== b)
        .map(([column, a, b]) => `${table} ${key}, ${column}: ${a} or ${b}`);
    });
  });

const editedTables = ["CompanySettings", "Supplier", "Customer", "Category", "Product", "ProductVariant", "Promotion"];

/** What people edit on a till, as one text. */
export const editedData = (db: DatabaseClient): string =>
  editedTables.map((table) => JSON.stringify([...sharedRows(db, table)])).join("\n");

function sharedRows(db: DatabaseClient, table: string): Map<string, Json> {
  const own = [...ownColumns, ...(ownColumnsOf[table] ?? [])];
  const rows = db.byName.many(table, table === "User" ? withoutFirstRunRoots : {}).map((row: Json) => {
    // Each till has its own ids for the system roles, and its own root.
    if (table === "Role") return { id: row.name, active: row.active, rights: rightsOf(db, row.id) };
    if (table === "User" && row.roleId) row.role = db.get("Role", { id: row.roleId }).name;
    // Two tills that group the same rate each give the link an id.
    if (table === "TaxCategoryRate") return { id: `${row.taxCategoryId} ${row.taxRateId}` };
    // Of two records with the same reference, each till gives a suffix to the one that came second.
    if (row.reference) row.reference = row.reference.replace(`-${row.id.slice(-8).toUpperCase()}`, "");
    // Two tills that cancel the same sale or return agree on the goods and the debt, but each keeps its own record of who
    // did it and when.
    if (/^(sale|return)-cancel:/.test(row.id)) {
      return { id: row.id, quantity: row.quantity, amountCents: row.amountCents, pointsDelta: row.pointsDelta };
    }
    // Two tills that delete the same section of services each keep their own date.
    if (table === "Category") row.deletedAt = row.deletedAt !== null;
    if (row.supplierId) row.supplierId = db.get("Supplier", { id: row.supplierId as string }).supplierCode;
    if (row.imagePath) row.imagePath = imageLabelOf(db, row.imagePath);
    if (row.receiptConfig) row.receiptConfig = canonicalJson(JSON.parse(row.receiptConfig));
    return Object.fromEntries(Object.entries(row).filter(([column]) => !own.includes(column)));
  });
  return new Map(rows.map((row) => [row.id ?? row.supplierCode ?? "", row]));
}

const rightsOf = (db: DatabaseClient, roleId: string): string[] =>
  db
    .many("RolePermission", { roleId }, { with: { permission: true } })
    .map(({ permission }) => permission.key)
    .sort();
