// A conflict in the operator's words.
import {
  type ComparedMember,
  type ComparedPair,
  type ComparedValue,
  comparedMembers,
} from "../../../../shared/cloud/compared-members.ts";
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { dateTime, money, percentFromBps } from "../../../shell/format.ts";
import { type StatusKind, statusKey } from "../../../shell/statuses.ts";
import type { SyncConflict } from "../records.ts";

/**
 * Keyed by event type. A type without an entry gets the generic subject from `conflictSubject`.
 */
const subjects: Readonly<Record<string, LabelKey>> = {
  CATALOG_SNAPSHOT_V1: "apiCloud.conflicts.subjects.catalog",
  CUSTOMERS_SNAPSHOT_V1: "apiCloud.modules.syncCustomers",
  SUPPLIERS_SNAPSHOT_V1: "apiCloud.modules.syncSuppliers",
  TAXES_SNAPSHOT_V1: "apiCloud.conflicts.subjects.taxes",
  PROMOTIONS_SNAPSHOT_V1: "apiCloud.conflicts.subjects.promotions",
  USERS_RBAC_SNAPSHOT_V1: "apiCloud.conflicts.subjects.access",
  STORE_SETTINGS_SNAPSHOT_V1: "apiCloud.conflicts.subjects.settings",
  REGISTERS_DEVICES_SNAPSHOT_V1: "apiCloud.modules.syncRegistersDevices",
  CASH_SESSION_AGGREGATE_V1: "apiCloud.modules.sendCashSessions",
  SALE_AGGREGATE_V1: "apiCloud.modules.sendSalesPayments",
  RETURN_AGGREGATE_V1: "apiCloud.modules.syncReturnsRefunds",
  PURCHASE_AGGREGATE_V1: "apiCloud.modules.syncPurchasesReceipts",
  PRODUCT_IMAGE_ASSET_V1: "apiCloud.modules.syncProductImages",
  STORE_LOGO_ASSET_V1: "apiCloud.modules.syncStoreLogo",
};

export const conflictSubject = ({ eventType }: SyncConflict): LabelKey =>
  subjects[eventType] ?? "apiCloud.conflicts.subjects.generic";

/**
 * A reused idempotency key is tested first, so it wins for purchase orders too. Any other reason
 * falls through to the order or version text.
 */
export function conflictReason({ conflictReason: reason, eventType }: SyncConflict): LabelKey {
  if (reason === "IDEMPOTENCY_KEY_REUSED") return "apiCloud.conflicts.idempotencyConflict";
  const isOrder = eventType === "PURCHASE_AGGREGATE_V1";
  return isOrder ? "apiCloud.conflicts.orderConflict" : "apiCloud.conflicts.versionConflict";
}

/**
 * Sets the order of the sentences. The second word of each pair builds both the count's member
 * name, as in `localOnly` to `localOnlyCount`, and the translation key, so it must fit both.
 */
const differenceKinds = [
  ["LOCAL_ONLY", "localOnly"],
  ["REMOTE_ONLY", "remoteOnly"],
  ["CHANGED", "changed"],
] as const;

/**
 * Records that can come without a name yet deserve a better label than the generic one, by entity
 * type.
 */
const unnamedRecords: Readonly<Record<string, LabelKey>> = {
  DEFAULT_TAX_CATEGORY: "taxes.settings.defaultCategory",
};

/** The counts are complete, but the service names only the first few differences. */
export function differenceLines(comparison: SyncConflict["comparison"], t: Translate): string[] {
  // The number comes from the counts and the names from the list, so a sentence may say 12 and
  // name two. A kind that counts 0 returns an empty array, which `flatMap` drops.
  const lines = differenceKinds.flatMap(([kind, key]) => {
    const count = comparison[`${key}Count`];
    const names = comparison.differences
      .filter((difference) => difference.kind === kind)
      .map(({ name, entityType }) => name || t(unnamedRecords[entityType] ?? "apiCloud.conflicts.unnamedItem"));
    return count > 0 ? t(`apiCloud.conflicts.${key}`, { count, items: names.join(", ") }) : [];
  });
  // Differences without a name still count as listed: a total of 14 with four entries leaves 10,
  // whether or not those four have names.
  const unnamed = comparison.differenceCount - comparison.differences.length;
  return unnamed > 0 ? [...lines, t("apiCloud.conflicts.moreDifferences", { count: unnamed })] : lines;
}

/**
 * The `Record` type makes the compiler demand a label for each compared member, so a new member
 * fails the build until it has one. Members may share a label, as `categoryId` and `parentId` do.
 */
const memberLabels: Record<ComparedMember, LabelKey> = {
  deletedAt: "apiCloud.conflicts.deleted",
  name: "products.fields.name",
  companyName: "customers.detail.labels.companyName",
  customerType: "customers.detail.labels.customerType",
  salutation: "customers.detail.labels.salutation",
  contactName: "suppliers.detail.primaryContact",
  phone: "customers.detail.labels.phone",
  email: "customers.detail.labels.email",
  address: "customers.detail.labels.address",
  district: "customers.detail.labels.district",
  city: "customers.detail.labels.city",
  country: "customers.detail.labels.country",
  landmark: "customers.detail.labels.landmark",
  notes: "customers.detail.tabs.notes",
  description: "products.fields.description",
  code: "taxes.rates.code",
  sku: "products.fields.variantSku",
  barcode: "products.fields.barcode",
  salePriceCents: "products.fields.salePrice",
  purchasePriceCents: "products.fields.purchasePrice",
  priceCents: "products.fields.specificPrice",
  creditLimitCents: "customers.detail.labels.creditLimit",
  amountCents: "promotions.form.value",
  specialPriceCents: "promotions.type.SPECIAL_PRICE",
  minCartSubtotalCents: "promotions.form.minCart",
  percentageBps: "promotions.form.value",
  rateBps: "taxes.rates.rate",
  rates: "taxes.rates.title",
  lowStockThreshold: "products.fields.lowThreshold",
  minQuantity: "promotions.form.minQuantity",
  priority: "promotions.form.priority",
  quantityReceived: "purchases.detail.received",
  closingCountedCashCents: "cashSession.close.countedCash",
  closingDifferenceCents: "cashSession.difference.closing",
  closingNote: "cashSession.close.note",
  startsAt: "promotions.form.start",
  endsAt: "promotions.form.end",
  categoryId: "products.fields.category",
  parentId: "products.fields.category",
  taxCategoryId: "products.fields.taxCategory",
  supplierId: "products.fields.supplier",
  status: "promotions.form.status",
  taxable: "taxes.preview.taxableProduct",
  active: "common.status.active",
  isActive: "common.status.active",
  requiresManager: "promotions.form.managerRequired",
  currency: "settings.general.currency",
  receiptFooterMessage: "settings.receipt.footerMessage",
  taxMode: "taxes.settings.modeTitle",
  showCashierOnReceipt: "settings.receipt.showCashier",
  showTaxOnReceipt: "taxes.settings.showReceiptDetails",
  posProductTilesEnabled: "settings.pos.productCards",
  receiptConfig: "settings.sections.receipt.label",
  paymentQuickAmountsCents: "settings.payments.quickTitle",
  enabledPaymentMethods: "settings.payments.methodsTitle",
  triggerType: "promotions.form.trigger",
  discountType: "promotions.form.discountType",
  scope: "promotions.form.scope",
  targets: "promotions.targets.selection",
};

/**
 * The key joins entity id and member, which tells apart the lines of several members of one
 * record.
 */
type Line = [key: string, text: string];

/**
 * What differs between the two versions of each record that both sides have: side by side, or as an answer would change
 * it.
 */
export function valueLines(
  { comparison, eventType }: SyncConflict,
  currency: string,
  t: Translate,
  answer?: "KEEP_LOCAL" | "USE_REMOTE",
): Line[] {
  // Compares the formatted texts, not the raw values, so two values that read alike are reported
  // as differing without being shown.
  function textOf(field: string, here: string, cloud: string): string {
    // A document reads the same on both sides.
    if (here === cloud) return t("apiCloud.conflicts.differs", { field });
    if (!answer) return t("apiCloud.conflicts.values", { field, here, cloud });
    // The side that loses is the one that changes. With 5 here and 7 in the cloud, KEEP_LOCAL
    // reads as 7 becoming 5, and USE_REMOTE as 5 becoming 7.
    const [before, after] = answer === "KEEP_LOCAL" ? [cloud, here] : [here, cloud];
    return t("apiCloud.conflicts.becomes", { field, before, after });
  }
  // A difference that carries no values adds no line, hence the empty default.
  return comparison.differences.flatMap(({ entityId, name, values = [] }) =>
    values.map(({ member, here, cloud }: ComparedPair): Line => {
      // A missing name is filtered out together with its separator, leaving the label alone.
      const field = [name, t(memberLabels[member])].filter(Boolean).join(" · ");
      // A status is worded by the kind of document, so it needs the event type; other members are
      // formatted by their own name.
      const text = (value: ComparedValue) =>
        member === "status" ? statusText(eventType, value, t) : valueText(member, value, currency, t);
      return [`${entityId} ${member}`, textOf(field, text(here), text(cloud))];
    }),
  );
}

/**
 * Event types that are not listed here show their status as the raw text.
 */
const statusKinds: Readonly<Record<string, StatusKind>> = {
  CASH_SESSION_AGGREGATE_V1: "cashSession",
  PROMOTIONS_SNAPSHOT_V1: "promotion",
  PURCHASE_AGGREGATE_V1: "purchase",
  RETURN_AGGREGATE_V1: "returnDocument",
  SALE_AGGREGATE_V1: "sale",
};

/**
 * Translates only a string status of a listed event type. Anything else is printed as it is, with
 * null as a dash.
 */
function statusText(eventType: string, status: ComparedValue, t: Translate): string {
  const kind = statusKinds[eventType];
  return kind && typeof status === "string" ? t(statusKey(kind, status)) : String(status ?? "-");
}

/**
 * The order of the tests matters. Null and the empty string must leave first, because `Number`
 * turns both into 0 and a missing price would read as a price of zero. A real 0 passes on and is
 * formatted.
 */
function valueText(member: ComparedMember, value: ComparedValue, currency: string, t: Translate): string {
  if (value === null || value === "") return "-";
  if (typeof value === "boolean") return t(value ? "returns.confirmation.yes" : "returns.confirmation.no");
  // Only money, percent and date get a format of their own; a member of another kind is printed as
  // plain text.
  const kind = comparedMembers[member];
  if (kind === "money") return money(Number(value), currency);
  if (kind === "percent") return percentFromBps(Number(value));
  return kind === "date" ? dateTime(String(value)) : String(value);
}
