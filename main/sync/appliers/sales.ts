// A sale arrives whole and as an outline, in either order. Neither moves stock, a balance or points; those follow
// their own events. Nothing that a received sale omits is removed.
import { z } from "zod";
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import { unfinishedInboxStatuses } from "../../../shared/cloud/queue-statuses.ts";
import {
  isMobileMoneyProviderId,
  isValidMobileMoneyCustomerPhone,
  normalizeMobileMoneyCustomerPhone,
} from "../../../shared/settings/mobile-money-config.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { countKnownReturns } from "../../cash/returns/returnable-sale.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { optionalDependencyId, requiredMappedId } from "../identity/dependencies.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { itemOf } from "./items.ts";
import { countRedemptions } from "./promotions.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows } from "./received-event.ts";
import {
  date,
  disambiguatedReference,
  fieldsOf,
  localIdOf,
  rowExists,
  synced,
  writeRecord,
  writeRow,
} from "./row-writing.ts";

/**
 * Both ids are this till's own. The rows of a sale hang on saleId, which can differ from the id
 * that the sender gave the sale.
 */
interface SaleScope {
  storeId: string;
  saleId: string;
}

/**
 * Read from the row itself in a whole sale, but from the nested totals in an outline, so a name
 * added here is taken from both forms.
 */
const totalFields = [
  "subtotalCents",
  "discountTotalCents",
  "promotionTotalCents",
  "taxTotalCents",
  "totalCents",
  "amountPaidCents",
  "amountRemainingCents",
  "status",
] as const;

/**
 * What the tax lines of a sale and of an item have in common. A sale's line adds baseAmountCents,
 * where an item's line adds taxableAmountCents and the tax mode.
 */
const taxRateFields = ["taxNameSnapshot", "taxCodeSnapshot", "rateBpsSnapshot", "taxAmountCents"] as const;
/** Of the tax line of a sold item or of a return. */
export const taxLineFields = [...taxRateFields, "taxableAmountCents", "taxModeSnapshot"] as const;

/**
 * Writes each sale before its items, payments, tax lines and promotion records, since these carry
 * its local id. It also completes a sale that an outline has created: the totals are written
 * again, and the items and payments gain the fields that an outline does not give them.
 */
export function applySaleAggregate(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "SALE_AGGREGATE_V1");
  for (const row of rows) {
    const saleId = localIdOf("Sale", row);
    const sale = { storeId, saleId };
    const reference = disambiguatedReference("Sale", row.reference, saleId);
    const fields = fieldsOf("Sale", row, [...totalFields, "taxModeSnapshot", "promotionSnapshot"]);
    const identity = { reference, ...fieldsOf("Sale", row, ["clientRequestId"]) };
    writeRecord("Sale", row, saleId, { ...partiesOf(row, sale), ...fields, ...synced }, identity);
    for (const item of receivedRows(row.items)) applyItem(item, sale);
    for (const payment of receivedRows(row.payments)) applyPayment(payment, sale);
    for (const line of receivedRows(row.taxLines)) {
      const amounts = fieldsOf("SaleTaxLine", line, [...taxRateFields, "baseAmountCents"]);
      writeRow("SaleTaxLine", line.id, amounts, { saleId, createdAt: date(line.createdAt) });
    }
    for (const snapshot of receivedRows(row.promotionSnapshots)) applyPromotionSnapshot(snapshot, sale);
    for (const redemption of receivedRows(row.promotionRedemptions)) applyRedemption(redemption, sale);
    // The count is kept under the local ids, but the check is given row.id: a return that still
    // waits in the inbox names the sale by the sender's id in its payload.
    countKnownReturns(storeId, saleId, () => areReturnsHere(row.id));
  }
}

/** A new return may wait for a while, as for the user who has made it. */
const areReturnsHere = (sentSaleId: string): boolean =>
  parseStoredModules(ensureLocalSettings().modulesJson).syncReturnsRefunds &&
  getDatabaseClient().countFrom(sql`
    SyncInbox WHERE status ${among(unfinishedInboxStatuses)} AND changeType = 'RETURN_AGGREGATE_V1'
      AND payloadJson ->> '$.rows[0].saleId' = ${sentSaleId}
      AND NOT EXISTS (SELECT 1 FROM SaleReturn WHERE id = aggregateId)`) === 0;

/**
 * The register and the user must be known here. Otherwise the event fails, as a sale does that
 * arrives before the alias of its register, and it can be applied once that alias is here. The
 * remaining links are optional and do not hold the sale up.
 */
function partiesOf(row: JsonObject, { storeId, saleId }: SaleScope) {
  const registerId = requiredMappedId("Register", row.registerId, { storeId });
  const userId = requiredMappedId("User", row.userId, { storeId });
  return { storeId, registerId, userId, ...optionalLinks("Sale", saleId, row, { storeId, registerId }) };
}

const itemFields = [
  "productNameSnapshot",
  "skuSnapshot",
  "barcodeSnapshot",
  "quantity",
  "unitPriceCents",
  "discountCents",
  "promotionTotalCents",
  "taxAmountCents",
  "totalCents",
  "unitCostSnapshotCents",
  "costTotalSnapshotCents",
  "costSnapshotSource",
  "costSnapshotCreatedAt",
  "promotionSnapshot",
  // An outline gave the item the time of its arrival.
  "createdAt",
] as const;

/**
 * Goes through the local item id, so an item that came with the outline is written again rather
 * than added a second time. The product and variant come from itemOf, as local ids.
 */
function applyItem(row: ReceivedRow, { storeId, saleId }: SaleScope): void {
  const saleItemId = localIdOf("SaleItem", row);
  writeRecord("SaleItem", row, saleItemId, {
    saleId,
    ...itemOf(row, storeId),
    ...fieldsOf("SaleItem", row, itemFields),
  });
  // These lines hang on the local saleItemId, but keep the sender's line id, so a second arrival
  // meets the same line.
  for (const line of receivedRows(row.taxLines)) {
    const amounts = fieldsOf("SaleItemTaxLine", line, taxLineFields);
    writeRow("SaleItemTaxLine", line.id, amounts, { saleItemId, createdAt: date(line.createdAt) });
  }
}

function applyPayment(row: ReceivedRow, { storeId, saleId }: SaleScope): void {
  // Whichever way the payment's links are resolved, customerId is the one taken over here. A
  // customer who is not known yet does not stop the payment, whereas an unknown createdBy on the
  // next line does.
  const { customerId } = rowExists("Payment", row.id)
    ? { customerId: optionalDependencyId("Customer", row.customerId, { storeId }) }
    : optionalLinks("Payment", row.id, row, { storeId });
  const createdBy = requiredMappedId("User", row.createdBy, { storeId });
  const fields = fieldsOf("Payment", row, [
    "method",
    "amountCents",
    "receivedAmountCents",
    "changeAmountCents",
    "status",
    "reference",
    "note",
    "createdAt",
  ]);
  writeRow("Payment", row.id, { ...fields, ...mobileMoneyTraceForSync(row) }, { saleId, customerId, createdBy });
}

/** Only a mobile-money payment keeps a network and a phone, and each only if it is valid. */
function mobileMoneyTraceForSync({ method, mobileMoneyProviderId, customerPhone }: ReceivedRow) {
  // An empty object adds no keys to the write, so for a payment by another method these two
  // columns are not mentioned at all, rather than set to null.
  if (method !== "MOBILE_MONEY") return {};
  // Spreading false adds nothing, so the two checks are independent: a known network with an
  // invalid phone yields the network alone. The phone is stored in its normalized form, not as it
  // was sent.
  return {
    ...(isMobileMoneyProviderId(mobileMoneyProviderId) && { mobileMoneyProviderId }),
    ...(isValidMobileMoneyCustomerPhone(customerPhone) && {
      customerPhone: normalizeMobileMoneyCustomerPhone(customerPhone),
    }),
  };
}

/** The ids of promotion, code and batch stay the sender's: they are a record of the past, not references. */
function applyPromotionSnapshot(row: ReceivedRow, sale: SaleScope): void {
  const origin = fieldsOf("SalePromotionSnapshot", row, [
    "promotionId",
    "promotionCodeId",
    "promotionCodeBatchId",
    "promotionCodeMasked",
    "promotionName",
    "promotionCodeLabel",
    "scope",
    "discountType",
    "discountValue",
    "createdAt",
  ]);
  const links = optionalLinks("SalePromotionSnapshot", row.id, row, sale);
  // What the promotion did to the sale is handed to writeRow apart from where it came from: these
  // two fields go in the first group, the origin and the links in the second.
  const effect = fieldsOf("SalePromotionSnapshot", row, ["discountAmountCents", "metadata"]);
  writeRow("SalePromotionSnapshot", row.id, effect, { saleId: sale.saleId, ...links, ...origin });
}

/**
 * A redemption is written once. One that is already here is neither changed nor counted again, so
 * a repeated sale leaves the code's count alone.
 */
function applyRedemption(row: ReceivedRow, { storeId, saleId }: SaleScope): void {
  if (rowExists("PromotionCodeRedemption", row.id)) return;
  const promotionId = requiredMappedId("Promotion", row.promotionId, { storeId });
  // Each id that is found narrows the next lookup: the batch must belong to the promotion, and the
  // code to both. An id that does not resolve stops the event before anything is inserted for this
  // redemption.
  const batchId = requiredMappedId("PromotionCodeBatch", row.batchId, { storeId, promotionId });
  const promotionCodeId = requiredMappedId("PromotionCode", row.promotionCodeId, { storeId, promotionId, batchId });
  getDatabaseClient().insert("PromotionCodeRedemption", {
    id: row.id,
    saleId,
    promotionId,
    batchId,
    promotionCodeId,
    ...optionalLinks("PromotionCodeRedemption", row.id, row, { storeId }),
    cashierUserId: requiredMappedId("User", row.cashierUserId, { storeId }),
    ...fieldsOf("PromotionCodeRedemption", row, ["discountAmountCents", "redeemedAt"]),
  });
  // Has to follow the insert, so that the new redemption is there to be counted.
  countRedemptions(promotionCodeId);
}

/**
 * Only the id and the presence of totals are checked here. The loose objects let the other keys
 * through, and these are picked out below by fieldsOf and receivedRows.
 */
const outlineSchema = z.looseObject({ saleId: z.string().min(1).max(200), totals: z.looseObject({}) });

/** Creates the sale from its outline, unless it is already here. The names of its items are the local ones. */
export function applyLegacySaleCreated(event: ReceivedEvent): void {
  const db = getDatabaseClient();
  const outline = outlineSchema.parse(JSON.parse(event.payloadJson));
  const { saleId } = outline;
  const storeId = resolveLocalCloudStore(event.sourceStoreId ?? String(outline.storeId ?? "")).id;
  // Checks both the alias and the id itself. An outline that comes after the whole sale, or comes
  // twice, thus ends here and can't put its poorer data over what is stored.
  if (mappedLocalId("Sale", saleId) || rowExists("Sale", saleId)) return;
  // The inserted row is read back for its userId: the payments below are entered under the sale's
  // user.
  const { userId } = db.insert("Sale", {
    id: saleId,
    reference: disambiguatedReference("Sale", outline.saleReference, saleId),
    ...partiesOf(outline, { storeId, saleId }),
    ...fieldsOf("Sale", outline, ["clientRequestId", "createdAt"]),
    ...fieldsOf("Sale", outline.totals, totalFields),
    ...synced,
  });
  // The outline's id becomes the local one, and is remembered as its own alias, so that the whole
  // sale finds this row when it arrives.
  rememberCloudEntityId("Sale", saleId, saleId);
  for (const row of receivedRows(outline.items)) {
    const item = itemOf(row, storeId);
    // Read with the local product id that itemOf has resolved, not with the sender's.
    const { name, sku, barcode } = db.get("Product", { id: item.productId });
    const names = { productNameSnapshot: name, skuSnapshot: sku, barcodeSnapshot: barcode };
    const amounts = fieldsOf("SaleItem", row, ["quantity", "unitPriceCents", "totalCents"]);
    db.insert("SaleItem", { id: row.id, saleId, ...item, ...names, ...amounts });
    rememberCloudEntityId("SaleItem", row.id, row.id);
  }
  // The customer is resolved from the outline, not from the payment row. The payment keeps the
  // sender's id, under which applyPayment looks for it later, so no alias is remembered for it.
  for (const row of receivedRows(outline.payments)) {
    db.insert("Payment", {
      id: row.id,
      saleId,
      ...optionalLinks("Payment", row.id, outline, { storeId }),
      ...fieldsOf("Payment", row, ["method", "amountCents", "status", "reference"]),
      ...mobileMoneyTraceForSync(row),
      createdBy: userId,
    });
  }
}
