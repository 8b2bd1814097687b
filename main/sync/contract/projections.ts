// A business projection is the text of a payload without local bookkeeping. Two payloads with the same projection hold
// the same data. A payload without one is invalid or ambiguous.
import { z } from "zod";
import { canonicalJson, compareCollated } from "../../../shared/canonical-json.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { collectionChunkSize, payloadSchemaVersion } from "./envelope.ts";
import { type EnvelopedEventType, eventTypes } from "./event-types.ts";

/**
 * Compares UTF-16 code units, so the order does not depend on a locale: "Z" comes before "a".
 * Equal strings give 0.
 */
export const compareCodeUnits = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);

/** JSON with the members of every object in code-unit order. Null if anything inside is not a JSON value. */
export function stableJson(value: unknown, ancestors: readonly unknown[] = []): string | null {
  // JSON null becomes the text "null". A null result is something else: it means that there is no
  // projection.
  if (value === null || typeof value === "string" || typeof value === "boolean") return JSON.stringify(value);
  // Number.isFinite converts nothing, so undefined, functions, symbols and bigints end here as
  // null, like NaN and Infinity.
  if (typeof value !== "object") return Number.isFinite(value) ? JSON.stringify(value) : null;
  // The ancestors are only the path from the root to this value. A cycle therefore gives null
  // instead of endless recursion, while an object that appears twice side by side is written
  // twice.
  if (ancestors.includes(value)) return null;
  const within = [...ancestors, value];
  if (Array.isArray(value)) {
    // Array.from visits holes as undefined, so a sparse array gives null. With map the holes would
    // stay and be joined as empty text.
    const items = Array.from(value, (item) => stableJson(item, within));
    return items.includes(null) ? null : `[${items.join(",")}]`;
  }
  // Only plain objects pass. A Date, a Map or an instance of a class gives null, where
  // JSON.stringify would write something for it and hide the difference.
  if (![Object.prototype, null].includes(Object.getPrototypeOf(value))) return null;
  const members: string[] = [];
  // The default sort goes by code units, so {b: 1, a: 2} and {a: 2, b: 1} both become
  // {"a":2,"b":1}.
  for (const name of Object.keys(value).sort()) {
    // A member that is present but undefined makes the whole result null. JSON.stringify would
    // drop it instead.
    const text = stableJson((value as JsonObject)[name], within);
    if (text === null) return null;
    members.push(`${JSON.stringify(name)}:${text}`);
  }
  return `{${members.join(",")}}`;
}

const text = z.string().min(1);
const nonBlank = (maxLength: number) => z.string().max(maxLength).regex(/\S/);
/**
 * Accepts what Date.parse can read and leaves the text as it was written.
 */
const dateText = z.string().refine((value) => !Number.isNaN(Date.parse(value)));
const areDistinct = (values: readonly unknown[]) => new Set(values).size === values.length;

/**
 * The two literals tie a schema to its event type: a payload with another module or schema version
 * fails and gets no projection.
 */
const head = (type: EnvelopedEventType) => ({
  schemaVersion: z.literal(payloadSchemaVersion),
  module: z.literal(eventTypes[type].module),
  cloudStoreId: nonBlank(120),
});

/** Only tests the payload: a projection keeps the members that its schema does not name. */
const fits = <Schema extends z.ZodType>(schema: Schema, payload: unknown): payload is z.infer<Schema> =>
  schema.safeParse(payload).success;

/** These members differ between workstations that hold the same data. */
export const localMembers = ["storeId", "syncStatus", "updatedAt"];

/**
 * Copies the row and drops the three members at its top level only, so nested records have to be
 * passed through one by one. The names are those of localMembers, written out again: a change
 * there does not reach this function.
 */
export const withoutLocalMembers = ({ storeId: _, syncStatus: __, updatedAt: ___, ...row }: JsonObject) => row;

/**
 * These objects are not strict. A member that is not named here passes the test and reaches the
 * projection, where it counts as a difference in the data.
 */
const catalogSchema = z.object({
  ...head("CATALOG_SNAPSHOT_V1"),
  rows: z
    .array(
      z.discriminatedUnion("entity", [
        z.object({
          entity: z.enum(["CATEGORY", "PRODUCT"]),
          id: nonBlank(300),
          kind: z.enum(["PRODUCT", "SERVICE"]).optional(),
        }),
        z.object({ entity: z.literal("VARIANT"), id: nonBlank(300) }),
      ]),
    )
    .max(collectionChunkSize),
});

export function catalogBusinessProjection(payload: unknown): string | null {
  if (!fits(catalogSchema, payload)) return null;
  // A missing kind and "PRODUCT" give the same text, while "SERVICE" gives another. This also
  // holds for categories.
  const rows = payload.rows.map((row) => ({
    identity: JSON.stringify([row.entity, row.id]),
    // Senders from before services give no kind.
    business: withoutLocalMembers(row.entity === "VARIANT" ? row : { ...row, kind: row.kind ?? "PRODUCT" }),
  }));
  // With the same entity and id twice, nothing tells which row counts. A category and a product
  // may share an id.
  if (!areDistinct(rows.map(({ identity }) => identity))) return null;
  // The order of the rows in the payload has no meaning, so it must not show in the text. The
  // identities are distinct here, which leaves exactly one order.
  rows.sort((one, other) => compareCodeUnits(one.identity, other.identity));
  return stableJson({ ...payload, rows: rows.map(({ business }) => business) });
}

const equivalentUnder =
  (project: (payload: unknown) => string | null) =>
  (left: unknown, right: unknown): boolean => {
    // An invalid payload is equivalent to nothing, not even to itself. Without the null test, two
    // invalid payloads would count as the same data.
    const projection = project(left);
    return projection !== null && projection === project(right);
  };

export const catalogBusinessEquivalent = equivalentUnder(catalogBusinessProjection);

const nullableText = z.string().nullable();
/**
 * syncStatus and storeId are named only because the row objects are strict and would refuse them.
 * The projection removes both.
 */
const accessRow = {
  id: text,
  active: z.boolean(),
  createdAt: dateText,
  updatedAt: dateText,
  syncStatus: z.string().optional(),
  storeId: z.string().optional(),
  lastLoginAt: dateText.nullish(),
};

/**
 * Strict, unlike the catalogue: one unknown member refuses the whole payload. The cloudStoreId
 * after the spread replaces the one from head, so here the test is only that it is not empty.
 */
export const usersRbacEnvelopeSchema = z.strictObject({
  ...head("USERS_RBAC_SNAPSHOT_V1"),
  cloudStoreId: text,
  rows: z
    .array(
      z.discriminatedUnion("entity", [
        z.strictObject({
          entity: z.literal("ROLE"),
          ...accessRow,
          name: text,
          description: nullableText,
          permissionKeys: z.array(text),
        }),
        z.strictObject({
          entity: z.literal("USER"),
          ...accessRow,
          username: text,
          roleId: nullableText,
          fullName: text,
          email: nullableText,
          phone: nullableText,
          passwordHash: nullableText,
          pinHash: nullableText,
          deletedAt: dateText.nullable(),
        }),
      ]),
    )
    .max(collectionChunkSize),
});

export function usersRbacBusinessProjection(payload: unknown): string | null {
  if (!fits(usersRbacEnvelopeSchema, payload)) return null;
  // The prefix lets a role and a user have the same id.
  const identityOf = ({ entity, id }: { entity: string; id: string }) => `${entity}:${id}`;
  // User names must differ across all users, permission keys only within one role. The comparison
  // is exact, so "ana" and "Ana" are two names.
  const isUnambiguous =
    areDistinct(payload.rows.map(identityOf)) &&
    areDistinct(payload.rows.flatMap((row) => (row.entity === "USER" ? [row.username] : []))) &&
    payload.rows.every((row) => row.entity === "USER" || areDistinct(row.permissionKeys));
  if (!isUnambiguous) return null;
  // toSorted and map make copies, so the caller's payload keeps its order. Permission keys ["b",
  // "a"] and ["a", "b"] give the same text, and a login alone makes no difference because
  // lastLoginAt is dropped.
  const rows = payload.rows
    .toSorted((one, other) => compareCollated(identityOf(one), identityOf(other)))
    .map((row) => (row.entity === "ROLE" ? { ...row, permissionKeys: row.permissionKeys.toSorted() } : row))
    .map(({ lastLoginAt: _, ...row }) => withoutLocalMembers(row));
  return canonicalJson({ ...payload, rows });
}

export const usersRbacBusinessEquivalent = equivalentUnder(usersRbacBusinessProjection);

const cents = z.int().min(0);
/**
 * A repeated id refuses the whole list. With an empty shape, an id is all that an item needs.
 */
const identifiedList = <Shape extends z.ZodRawShape>(shape: Shape) =>
  z.array(z.object({ id: text }).extend(shape)).refine((list) => areDistinct(list.map((item: JsonObject) => item.id)));

/**
 * The tuple demands exactly one row: such an event carries one record with its parts, never a
 * collection.
 */
const operation = <Shape extends z.ZodRawShape>(type: EnvelopedEventType, shape: Shape) =>
  z.object({
    ...head(type),
    rows: z.tuple([z.object({ id: text.max(300), registerId: text, createdAt: dateText, ...shape })]),
  });

const saleSchema = operation("SALE_AGGREGATE_V1", {
  userId: text,
  status: z.enum(["PAID", "PARTIAL", "UNPAID", "CANCELLED", "REFUNDED", "PARTIALLY_REFUNDED"]),
  items: identifiedList({ productId: text, quantity: z.int().positive() }).min(1),
  payments: identifiedList({ amountCents: cents }),
  subtotalCents: cents,
  discountTotalCents: cents,
  taxTotalCents: cents,
  totalCents: cents,
  amountPaidCents: cents,
  amountRemainingCents: cents,
});

const cashSessionSchema = operation("CASH_SESSION_AGGREGATE_V1", {
  status: z.enum(["OPEN", "CLOSED"]),
  openedById: text,
  openedAt: dateText,
  cashOperations: identifiedList({}).optional(),
  cashDrawerEvents: identifiedList({}).optional(),
});

/** Only sales and cash sessions have one. */
export function operationalBusinessProjection(eventType: string, payload: unknown): string | null {
  // A sale that does not fit falls through to the next test, which returns null for it.
  if (eventType === "SALE_AGGREGATE_V1" && fits(saleSchema, payload)) {
    return canonicalJson({ ...payload, rows: payload.rows.map(withoutLocalMembers) });
  }
  if (eventType !== "CASH_SESSION_AGGREGATE_V1" || !fits(cashSessionSchema, payload)) return null;
  const [session] = payload.rows;
  // The two lists come after the spread, so their stripped copies replace the originals.
  const business = {
    ...withoutLocalMembers(session),
    cashOperations: session.cashOperations?.map(withoutLocalMembers),
    cashDrawerEvents: session.cashDrawerEvents?.map(withoutLocalMembers),
  };
  return canonicalJson({ ...payload, rows: [business] });
}
