// An alias says: on the sending workstation, this local id is the record with that cloud id. It names the received
// snapshot that proves the cloud id.
import { z } from "zod";
import { collectionChunkSize, payloadSchemaVersion } from "./envelope.ts";
import { eventTypes } from "./event-types.ts";

/** What can have aliases, with the type of the event that proves it and the tag of its rows there. */
export const referenceTypes = {
  Register: { proofType: "REGISTERS_DEVICES_SNAPSHOT_V1", entity: "REGISTER" },
  User: { proofType: "USERS_RBAC_SNAPSHOT_V1", entity: "USER" },
  Product: { proofType: "CATALOG_SNAPSHOT_V1", entity: "PRODUCT" },
  ProductVariant: { proofType: "CATALOG_SNAPSHOT_V1", entity: "VARIANT" },
} as const;

export type ReferenceType = keyof typeof referenceTypes;
export const referenceTypeNames = Object.keys(referenceTypes) as ReferenceType[];

export const identifierSchema = z.string().regex(/^[A-Za-z0-9_.:-]{1,240}$/);
const revisionSchema = z.string().refine((text) => /^[1-9]\d{0,18}$/.test(text) && BigInt(text) < 2n ** 63n);

export const aliasSchema = z.strictObject({
  id: identifierSchema,
  entityType: z.enum(referenceTypeNames),
  cloudId: identifierSchema,
  sourceEventId: identifierSchema,
  sourceRevision: revisionSchema,
  sourceEventType: z.enum(Object.values(referenceTypes).map(({ proofType }) => proofType)),
});

export type Alias = z.infer<typeof aliasSchema>;

export const aliasPayloadSchema = z.strictObject({
  schemaVersion: z.literal(payloadSchemaVersion),
  module: z.literal(eventTypes.REFERENCE_ALIASES_V1.module),
  cloudStoreId: identifierSchema.max(120),
  sourceDeviceId: identifierSchema,
  rows: z.array(aliasSchema).min(1).max(collectionChunkSize),
});

/** Whether the alias says nothing, or an earlier one of the list is about the same local id. */
export const isRedundantAlias = (alias: Alias, index: number, all: readonly Alias[]): boolean =>
  alias.id === alias.cloudId ||
  all.findIndex(({ entityType, id }) => entityType === alias.entityType && id === alias.id) < index;
