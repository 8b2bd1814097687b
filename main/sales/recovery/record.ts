// The durable form of one ticket, from its first line until the cashier has seen its sale.
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { dayMs } from "../../../shared/days.ts";
import { recoveryStates } from "../../../shared/sales/cart-recovery.ts";
import {
  type CartRecoveryDraft,
  cartRecoveryDraftInputSchema,
  centsSchema,
  recoveredSaleInputSchema,
  safeIdentifierSchema,
} from "../../../shared/sales/cart-recovery-draft.ts";
import { now } from "../../runtime/clock.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";

const LEGACY_SUSPENDED_DURATION_MS = dayMs;

const isoDateSchema = z.iso.datetime({ offset: true });
const digestSchema = z.string().regex(/^[0-9a-f]{64}$/);
const shortText = (maxLength: number) => z.string().trim().min(1).max(maxLength);
export const revisionSchema = z.int().min(1);

// In the order in which a file holds them.
const members = {
  schemaVersion: z.literal(1),
  draftId: z.guid(),
  revision: revisionSchema,
  state: z.enum(recoveryStates),
  storeId: safeIdentifierSchema,
  registerId: safeIdentifierSchema,
  cashSessionId: safeIdentifierSchema,
  userId: safeIdentifierSchema,
  createdAt: isoDateSchema,
  updatedAt: isoDateSchema,
  expiresAt: isoDateSchema.nullish(),
  draft: cartRecoveryDraftInputSchema.refine((draft) => draft.items.length > 0, { path: ["items"] }),
  clientRequestId: shortText(120).nullable(),
  requestHash: digestSchema.nullable(),
  frozenSale: recoveredSaleInputSchema.nullable(),
  saleId: safeIdentifierSchema.nullable(),
  saleReference: shortText(180).nullable(),
  saleTotalCents: centsSchema.nullable(),
  saleCreatedAt: isoDateSchema.nullable(),
  quarantineReason: shortText(120).nullable(),
};
export type CartRecoveryRecord = z.output<z.ZodObject<typeof members>>;
export type NewRecoveryRecord = Omit<CartRecoveryRecord, "revision">;

const recordDataSchema = z.strictObject(members).superRefine(validateRecoveryRecord);
const persistedRecordSchema = z
  .strictObject({ ...members, checksum: digestSchema })
  .superRefine(validateRecoveryRecord);

/** Ties the members of a submission and of its sale to the state. */
function validateRecoveryRecord(record: CartRecoveryRecord, context: z.RefinementCtx): void {
  const { state, clientRequestId, frozenSale } = record;
  const isSet = (value: unknown) => value !== null;
  const submission = [clientRequestId, record.requestHash, frozenSale];
  const sale = [record.saleId, record.saleReference, record.saleTotalCents, record.saleCreatedAt];
  const refuse = (message: string) => context.addIssue({ code: "custom", message });
  if ((state === "SUBMITTING" || state === "COMPLETED") && !submission.every(isSet)) {
    refuse("SUBMITTING/COMPLETED recovery metadata is incomplete.");
  }
  if (
    (state === "DRAFT" || state === "SUSPENDED") &&
    [...submission, record.saleId, record.saleReference].some(isSet)
  ) {
    refuse("Editable recovery contains submission metadata.");
  }
  if (state === "COMPLETED" && !sale.every(isSet)) refuse("COMPLETED recovery metadata is incomplete.");
  if (state !== "COMPLETED" && sale.some(isSet)) refuse("Non-completed recovery contains a sale result.");
  if (isSet(record.quarantineReason) !== (state === "QUARANTINED")) refuse("Quarantine reason is inconsistent.");
  if (frozenSale && frozenSale.clientRequestId !== clientRequestId) refuse("Frozen sale key is inconsistent.");
}

/** The digest of the canonical JSON, as for a request: the order of the members in a file does not matter. */
const cartRecoveryChecksum = (record: CartRecoveryRecord): string => idempotencyRequestHash(record);

/** The text of a record's file. Fails on a record that breaks a rule. */
export function serializeRecord(data: CartRecoveryRecord): string {
  const record = recordDataSchema.parse(data);
  return `${JSON.stringify({ ...record, checksum: cartRecoveryChecksum(record) })}\n`;
}

/** Fails unless the text is a valid record with the right checksum. */
export function parseRecord(text: string): CartRecoveryRecord {
  const { checksum, ...record } = persistedRecordSchema.parse(JSON.parse(text));
  if (checksum !== cartRecoveryChecksum(record)) throw new Error("Recovery checksum mismatch.");
  return record;
}

export const withoutSubmission = {
  clientRequestId: null,
  requestHash: null,
  frozenSale: null,
  saleId: null,
  saleReference: null,
  saleTotalCents: null,
  saleCreatedAt: null,
  quarantineReason: null,
} as const;

export function createEmptyRecoveryRecord(
  { storeId, userId }: Pick<CartRecoveryRecord, "storeId" | "userId">,
  { registerId, cashSessionId }: Pick<CartRecoveryRecord, "registerId" | "cashSessionId">,
  draft: CartRecoveryDraft,
): NewRecoveryRecord {
  const createdAt = now().toISOString();
  return {
    schemaVersion: 1,
    draftId: randomUUID(),
    state: "DRAFT",
    storeId,
    registerId,
    cashSessionId,
    userId,
    createdAt,
    updatedAt: createdAt,
    draft,
    ...withoutSubmission,
  };
}

/**
 * A ticket on which money was taken never expires: somebody has to give it back. Older suspended records store no expiry
 * and last one day.
 */
export function suspendedRecoveryExpiresAt({ state, expiresAt, updatedAt, draft }: CartRecoveryRecord): string | null {
  if (state !== "SUSPENDED" || draft.payments.length > 0) return null;
  return expiresAt ?? new Date(Date.parse(updatedAt) + LEGACY_SUSPENDED_DURATION_MS).toISOString();
}

export function isSuspensionExpired(record: CartRecoveryRecord): boolean {
  const expiresAt = suspendedRecoveryExpiresAt(record);
  return expiresAt !== null && Date.parse(expiresAt) <= now().getTime();
}

/** A user has at most one active record: the ticket on the till. */
export const isActive = ({ state }: CartRecoveryRecord): boolean => state !== "SUSPENDED" && state !== "QUARANTINED";
