// A queued row is due while it is pending, or has failed and its retry time has come.
import { capabilityRequiredMessage } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { appendOnlySyncEventTypes } from "../contract/event-types.ts";
import { refusedEventTypes } from "../kept-changes.ts";
import type { AggregateKey } from "./checkpoints.ts";
import type { OutboxRow } from "./rows.ts";

/** No retry delay and no lease is this long. A later end was stored while the clock was ahead. */
const longestWaitMs = 60 * 60_000;

const isOver = (end: Sql): Sql =>
  sql`(${end} IS NULL OR ${end} <= ${now()} OR ${end} > ${new Date(now().getTime() + longestWaitMs)})`;

/**
 * One condition for each status, to be asked one at a time: each then reads its rows in order from an index and stops
 * at its limit. Together they would sort the whole backlog.
 */
export const dueConditions = (): Sql[] => [
  sql`status = 'PENDING'`,
  sql`status = 'FAILED' AND ${isOver(sql`nextRetryAt`)}`,
];

/** For the outbox rows: a sale that this workstation may not send waits until it may. Unary + keeps SQLite on the order. */
export const isTakenFromHere = (): Sql => sql`NOT +eventType ${among(refusedEventTypes())}`;

/** The outbox rows of a push that never recorded its result. */
export const expiredClaims = (): Sql => sql`status = 'SYNCING' AND ${isOver(sql`leaseExpiresAt`)}`;

/** The errors of rows that the cloud refused because the device lacks a capability. */
export const capabilityRefusals = ["operations", "master-data", "users", "configuration", "administration"].map(
  (scope) => capabilityRequiredMessage(`sync:write:${scope}`),
);

/** The states of an aggregate that the cloud has not confirmed and that nothing has replaced. */
export const waitingStates = ({ aggregateType, aggregateId }: AggregateKey) =>
  getDatabaseClient().query<Pick<OutboxRow, "id" | "status" | "lastError">>(sql`
    SELECT id, status, lastError FROM SyncOutbox
    WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId}
      AND status NOT IN ('SYNCED', 'SUPERSEDED') AND NOT eventType ${among(appendOnlySyncEventTypes)}`);

/** A refused sale or cash day does not count: it is money, and stays for a person. */
export const isRefusedState = ({ status, lastError }: Pick<OutboxRow, "status" | "lastError">): boolean =>
  status === "QUARANTINED" &&
  lastError !== capabilityRequiredMessage("sync:write:operations") &&
  capabilityRefusals.includes(String(lastError));
