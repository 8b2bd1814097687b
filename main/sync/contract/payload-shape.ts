/*
 * Answers yes or no to whether an outgoing payload fits its event type, going from coarse to fine.
 * The type must be known, the head must carry that type's module, and the body must then pass the
 * type's own schema or, where it has none, the one for plain identified rows.
 */
import { z } from "zod";
import { aliasPayloadSchema, isRedundantAlias, referenceTypes } from "./alias-payload.ts";
import { collectionChunkSize, identifiedRowSchema, payloadSchemaVersion } from "./envelope.ts";
import { type EventType, eventTypes, isSupportedEventType } from "./event-types.ts";

const anyObject = z.object({});
const rowsOf = (row: z.ZodType) => z.object({ rows: z.array(row).max(collectionChunkSize) });

/**
 * Only products and categories are held to the two kinds, and they may leave the kind out. Null is
 * not the same as left out and fails.
 */
const catalogRow = identifiedRowSchema.refine(
  ({ entity, kind }) =>
    (entity !== "PRODUCT" && entity !== "CATEGORY") || kind === undefined || kind === "PRODUCT" || kind === "SERVICE",
);

const anyRows = rowsOf(identifiedRowSchema);
const bodies: Partial<Record<EventType, z.ZodType>> = {
  STORE_SETTINGS_SNAPSHOT_V1: z.object({ store: anyObject, settings: anyObject }),
  AUDIT_LOG_APPENDED_V1: z.object({ row: z.object({ id: z.string() }) }),
  CATALOG_SNAPSHOT_V1: rowsOf(catalogRow),
  REFERENCE_ALIASES_V1: aliasPayloadSchema.refine(
    ({ rows }) =>
      !rows.some(isRedundantAlias) &&
      rows.every(({ entityType, sourceEventType }) => sourceEventType === referenceTypes[entityType].proofType),
  ),
};

const saleOutline = z.object({ saleId: z.string().min(1).max(200) });
const head = z.object({
  schemaVersion: z.literal(payloadSchemaVersion),
  module: z.string(),
  cloudStoreId: z.string().max(120).regex(/\S/),
});

/** Whether an outgoing payload has the shape that the cloud accepts for its type. */
export function validSyncPayload(eventType: string, payload: unknown): boolean {
  if (!isSupportedEventType(eventType)) return false;
  // This has to come before the head check: the type has no envelope and its module is null, which
  // no head could match.
  if (eventType === "SALE_CREATED") return saleOutline.safeParse(payload).success;
  // A head that fails to parse has no data, so its module is undefined and differs from the
  // expected one. One comparison thus covers both a malformed head and a wrong module.
  if (head.safeParse(payload).data?.module !== eventTypes[eventType].module) return false;
  return (bodies[eventType] ?? anyRows).safeParse(payload).success;
}
