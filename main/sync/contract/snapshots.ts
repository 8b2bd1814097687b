// The payloads of the four oldest event types. Unlike the others they list the members of their records. What a later
// version of the application adds to a record is left out.
import { z } from "zod";
import { parseReceiptConfigJson, type ReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import { readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { instantSchema } from "../../runtime/schemas.ts";
import { collectionChunkSize, payloadSchemaVersion } from "./envelope.ts";
import { eventTypes } from "./event-types.ts";

const text = z.string();
const nullableText = text.nullable();
const id = text.min(1);
const times = { createdAt: instantSchema, updatedAt: instantSchema, deletedAt: instantSchema.nullable() };
/**
 * An empty chunk is valid. Repeated ids are not looked for here.
 */
const chunkOf = <Row extends z.ZodType>(row: Row) => z.array(row).max(collectionChunkSize);

/**
 * The id is trimmed before its length is tested, so blanks alone fail. Trimming changes the value:
 * the trimmed id is in the parsed result, not in the input.
 */
const head = (module: string) => ({
  schemaVersion: z.literal(payloadSchemaVersion),
  module: z.literal(module),
  cloudStoreId: text.trim().min(1).max(120),
});

/**
 * Strictness differs by level. An unknown member beside store or settings refuses the payload,
 * while one inside them is silently dropped from the parsed result. So a record can grow without
 * breaking older readers, but the envelope cannot. receiptConfig is tested only as text: what it
 * contains is left to the functions below.
 */
export const storeSettingsSnapshotSchema = z.strictObject({
  ...head(eventTypes.STORE_SETTINGS_SNAPSHOT_V1.module),
  store: z.object({
    code: text,
    name: text,
    address: nullableText,
    city: nullableText,
    country: nullableText,
    phone: nullableText,
    email: nullableText,
    currency: text,
    notes: nullableText,
  }),
  settings: z.object({
    companyName: text,
    address: nullableText,
    phone: nullableText,
    currency: text,
    taxMode: text,
    globalTaxRateBps: z.int(),
    receiptFooterMessage: nullableText,
    receiptConfig: text,
    showCashierOnReceipt: z.boolean(),
    showTaxOnReceipt: z.boolean(),
    posProductTilesEnabled: z.boolean(),
    paymentQuickAmountsCents: text,
    enabledPaymentMethods: text,
  }),
});

/**
 * Here too an unknown member of a row is dropped, and one beside rows is refused. Nullable members
 * must still be present: null passes, a missing one does not.
 */
export const supplierSnapshotSchema = z.strictObject({
  ...head(eventTypes.SUPPLIERS_SNAPSHOT_V1.module),
  rows: chunkOf(
    z.object({
      id,
      supplierCode: text,
      name: text,
      contactName: nullableText,
      phone: nullableText,
      email: nullableText,
      address: nullableText,
      notes: nullableText,
      isActive: z.boolean(),
      ...times,
    }),
  ),
});

/** Balance and points are absent: they travel as ledger entries. */
export const customerSnapshotSchema = z.strictObject({
  ...head(eventTypes.CUSTOMERS_SNAPSHOT_V1.module),
  rows: chunkOf(
    z.object({
      id,
      customerCode: text,
      name: text,
      salutation: text,
      customerType: text,
      companyName: nullableText,
      phone: text,
      email: nullableText,
      address: nullableText,
      city: nullableText,
      district: nullableText,
      country: nullableText,
      landmark: nullableText,
      creditLimitCents: z.int().nullable(),
      notes: nullableText,
      active: z.boolean(),
      ...times,
    }),
  ),
});

/**
 * Carries a single row instead of a chunk, with createdAt as its only time.
 */
export const auditLogEventSchema = z.strictObject({
  ...head(eventTypes.AUDIT_LOG_APPENDED_V1.module),
  row: z.object({
    id,
    action: text,
    entityType: text,
    entityId: nullableText,
    userId: nullableText,
    before: nullableText,
    after: nullableText,
    metadata: nullableText,
    createdAt: instantSchema,
  }),
});

/** The workstations of a store share their receipt, except for the paper width: that belongs to each one's printer. */
export const receiptConfigForSync = (storedJson: string | null): string => withWidth(storedJson, undefined);

/**
 * Everything but the width comes from the received text. The order of the arguments matters:
 * swapped, the till would keep its old receipt and take over the width of another one's printer.
 */
export const mergeSyncedReceiptConfig = (receivedJson: string, storedJson: string | null): string =>
  withWidth(receivedJson, parseReceiptConfigJson(storedJson).appearance.width);

/**
 * width stands after the spread, so it replaces the one in the text. When it is undefined,
 * JSON.stringify leaves the member out, and the text that is sent has no width at all.
 */
function withWidth(json: string | null, width: ReceiptConfig["appearance"]["width"] | undefined): string {
  // Works on the raw record and not on a parsed configuration, so members that this version does
  // not know survive the round trip.
  const config = recordOrEmpty(readJson(json));
  return JSON.stringify({ ...config, appearance: { ...recordOrEmpty(config.appearance), width } });
}
