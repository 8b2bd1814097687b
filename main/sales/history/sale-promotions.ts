// The promotions that a sale got. Older sales have no snapshot rows and keep them only as JSON text.
import type { Row } from "../../../schema/tables.ts";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import type { SalePromotionSnapshotView } from "../../../shared/sales/sale-detail.ts";
import { isRecord, type JsonObject, readJson } from "../../../shared/untrusted.ts";

/**
 * The JSON text exists at two levels, on the sale and on each item; the rows cover both at once.
 */
interface SaleWithPromotions {
  promotionSnapshots: readonly Row<"SalePromotionSnapshot">[];
  promotionSnapshot: string | null;
  items: readonly { id: string; promotionSnapshot: string | null }[];
}

export function mapSalePromotionSnapshots(sale: SaleWithPromotions): SalePromotionSnapshotView[] {
  // Stored rows win completely. The JSON is read only when there are none, and the two are never
  // mixed.
  if (sale.promotionSnapshots.length > 0) return sale.promotionSnapshots.map(viewOfRow);
  const onLines = sale.items.flatMap((item) =>
    entriesOf(item.promotionSnapshot).map((entry) => viewOfEntry(entry, item.id)),
  );
  // An entry with a `lineKey` belongs to a line and was already taken from its item above; keeping
  // it would show the discount twice.
  const onCart = entriesOf(sale.promotionSnapshot)
    .filter((entry) => !entry.lineKey)
    .map((entry) => viewOfEntry(entry, null));
  // Line promotions come before those of the cart, and unusable entries, which are null, drop out.
  return [...onLines, ...onCart].filter((view) => view !== null);
}

const viewOfRow = (row: Row<"SalePromotionSnapshot">): SalePromotionSnapshotView => ({
  saleItemId: row.saleItemId,
  promotionId: row.promotionId,
  promotionCodeId: row.promotionCodeId,
  promotionCodeBatchId: row.promotionCodeBatchId,
  promotionCodeMasked: row.promotionCodeMasked,
  promotionName: row.promotionName,
  promotionCodeLabel: row.promotionCodeLabel,
  scope: row.scope,
  discountType: row.discountType,
  discountValue: discountValueText(row.discountValue),
  discountAmountCents: row.discountAmountCents,
  applicationLevel: row.saleItemId ? "LINE" : "CART",
});

/**
 * Anything but a list gives no entries, and members that are not objects are left out.
 */
function entriesOf(json: string | null): JsonObject[] {
  const entries = readJson(json);
  return Array.isArray(entries) ? entries.filter(isRecord) : [];
}

function viewOfEntry(entry: JsonObject, saleItemId: string | null): SalePromotionSnapshotView | null {
  const { discountAmountCents } = entry;
  const promotionName = textOrNull(entry.promotionName);
  // Without a name or a positive discount there is nothing to show, so the entry is dropped rather
  // than filled with defaults.
  if (!promotionName || typeof discountAmountCents !== "number" || discountAmountCents <= 0) return null;
  const codeMasked = textOrNull(entry.codeMasked);
  // What the entry lacks is filled from where it was found: with an item id the scope defaults to
  // PRODUCT, without one to CART.
  return {
    saleItemId,
    promotionId: textOrNull(entry.promotionId),
    promotionCodeId: null,
    promotionCodeBatchId: null,
    promotionCodeMasked: codeMasked,
    promotionName,
    promotionCodeLabel: codeMasked ? `Code ${codeMasked}` : null,
    scope: textOrNull(entry.scope) ?? (saleItemId ? "PRODUCT" : "CART"),
    discountType: textOrNull(entry.discountType) ?? "FIXED_AMOUNT",
    discountValue: discountValueText(entry.discountValue),
    discountAmountCents,
    applicationLevel: saleItemId ? "LINE" : "CART",
  };
}

/**
 * Values of another type are not converted: a number becomes null, not its text.
 */
const textOrNull = (value: unknown): string | null => (typeof value === "string" ? value : null);

/** Basis points become a percentage, cents become currency units. */
function discountValueText(value: unknown): string {
  // Both units are hundredths, so one conversion serves: 1500 gives "15.00", whether a percentage
  // or an amount. The discount type tells which.
  if (typeof value === "number") return decimalFromCents(value);
  return typeof value === "string" && value.trim() !== "" ? value : "0.00";
}
