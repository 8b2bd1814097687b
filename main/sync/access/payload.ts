// The rows in which users and roles travel.
import { z } from "zod";
import { readJson } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { isChunkOf } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import { usersRbacBusinessProjection, usersRbacEnvelopeSchema } from "../contract/projections.ts";
import { positiveRevision } from "../contract/revisions.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isVersionOf } from "../queue/stored-events.ts";

export const accessEventType = "USERS_RBAC_SNAPSHOT_V1";
export const { aggregateType: accessAggregateType, module: accessModule } = eventTypes[accessEventType];

// What is published may hold nothing unknown. What is received may: such members are dropped.
const [publishedRole, publishedUser] = usersRbacEnvelopeSchema.shape.rows.element.options;
const bookkeeping = { syncStatus: true, storeId: true, lastLoginAt: true } as const;
const roleSchema = z.object(publishedRole.omit(bookkeeping).shape);
const userSchema = z.object(publishedUser.omit(bookkeeping).shape);
const rowsSchema = z.array(z.discriminatedUnion("entity", [roleSchema, userSchema]));

export type RoleRow = z.infer<typeof roleSchema>;
export type UserRow = z.infer<typeof userSchema>;
export type AccessRow = RoleRow | UserRow;
export type AccessEntityType = "Role" | "User";
export type AccessPayload = z.infer<typeof usersRbacEnvelopeSchema>;

export const rolesOf = (rows: readonly AccessRow[]) => rows.filter((row) => row.entity === "ROLE");
export const usersOf = (rows: readonly AccessRow[]) => rows.filter((row) => row.entity === "USER");
export const entityTypeOf = ({ entity }: AccessRow): AccessEntityType => (entity === "ROLE" ? "Role" : "User");
export const identityOf = ({ entity, id }: Pick<AccessRow, "entity" | "id">): string => `${entity}:${id}`;

export const invalidAccessData = (message: string) => new AppError("SYNC_USERS_RBAC_INVALID", message);

export function readRows(value: unknown, refusal: string): AccessRow[] {
  const rows = rowsSchema.safeParse(value).data;
  if (!rows) throw invalidAccessData(refusal);
  return rows;
}

/** A copy of the payload, or null if it is malformed, ambiguous or of another cloud store than the given one. */
export function readAccessPayload(value: unknown, cloudStoreId?: string): AccessPayload | null {
  if (!usersRbacBusinessProjection(value)) return null;
  const payload = usersRbacEnvelopeSchema.parse(value);
  return payload.cloudStoreId === (cloudStoreId ?? payload.cloudStoreId) ? payload : null;
}

/** An inbox row that holds a complete version of a chunk of users and roles. */
export type AccessVersion = InboxRow &
  Record<"aggregateId" | "aggregateVersion" | "sourceStoreId" | "storeRevision" | "remoteId", string>;

export function validIncoming(row: InboxRow, cloudStoreId: string): row is AccessVersion {
  const { aggregateId } = row;
  return (
    isChunkOf(cloudStoreId, aggregateId) &&
    isVersionOf(row, { eventType: accessEventType, aggregateId, cloudStoreId }) &&
    Boolean(row.remoteId && positiveRevision(row.aggregateVersion) && positiveRevision(row.storeRevision)) &&
    readAccessPayload(readJson(row.payloadJson), cloudStoreId) !== null
  );
}
