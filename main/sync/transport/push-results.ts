// Matches the cloud's answers to the events of a push. An answer that can't be trusted leaves its event unconfirmed.
import { hashValue, isRecord, type JsonObject, stringValue } from "../../../shared/untrusted.ts";
import { capabilitiesCovering, requiresAggregateConcurrency } from "../contract/event-types.ts";
import { canonicalRevision } from "../contract/revisions.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { replyProtocol } from "./reply.ts";

/**
 * Must stay in upper case, because the status of an entry is converted to upper case before it is
 * compared.
 */
const statuses = ["ACCEPTED", "DUPLICATE", "CONFLICT", "REJECTED"] as const;

type Pushed = Pick<OutboxRow, "id" | "idempotencyKey" | "eventType">;

export interface PushEventResult<Row = OutboxRow> {
  row: Row;
  status: (typeof statuses)[number];
  cloudEventId: string | null;
  /** The version that the event became; for a conflict, the one that stands in its way. */
  aggregateVersion: string | null;
  storeRevision: string | null;
  currentPayloadHash: string | null;
  currentEventId: string | null;
  /**
   * Filled in whatever the status is, with AGGREGATE_VERSION as the default, so check for CONFLICT
   * before relying on it.
   */
  conflictReason: "AGGREGATE_VERSION" | "IDEMPOTENCY_KEY_REUSED";
  requiredCapability: string | null;
}

/** In the order of the reply, at most one for each row. */
export function parsedPushResults<Row extends Pushed>(body: JsonObject | null, rows: Row[]): PushEventResult<Row>[] {
  const protocol = replyProtocol(body);
  if (!Array.isArray(body?.results)) {
    // The first protocol accepts a push as a whole.
    return body?.ok === true && protocol === 1 ? rows.map((row) => resultOf(row, "ACCEPTED", {})) : [];
  }
  // A map keeps the order of insertion, which gives the results the order of the reply rather than
  // that of `rows`.
  const results = new Map<Row, PushEventResult<Row>>();
  for (const entry of body.results.filter(isRecord)) {
    const row = rowNamedBy(entry, rows);
    const status = statuses.find((known) => typeof entry.status === "string" && known === entry.status.toUpperCase());
    // An entry that is skipped does not use up its row. For one sale, LOST, CONFLICT and ACCEPTED
    // in turn give CONFLICT: the first is unknown, and the third comes too late.
    if (!row || !status || results.has(row)) continue;
    const result = resultOf(row, status, entry);
    // This holds for duplicates and conflicts as well as for accepted events.
    const lacksVersion = protocol >= 2 && requiresAggregateConcurrency(row.eventType) && !result.aggregateVersion;
    if (status === "REJECTED" ? isCapabilityRefusal(entry, row) : !lacksVersion) results.set(row, result);
  }
  return [...results.values()];
}

/**
 * One matching identifier is enough, even if the other is absent or unknown. If they lead to two
 * different rows, neither is chosen, since confirming the wrong event would be worse than
 * confirming none.
 */
function rowNamedBy<Row extends Pushed>(entry: JsonObject, rows: Row[]): Row | undefined {
  const byId = rows.find(({ id }) => id === entry.id);
  const byKey = rows.find(({ idempotencyKey }) => idempotencyKey === entry.idempotencyKey);
  return byId && byKey && byId !== byKey ? undefined : (byId ?? byKey);
}

/**
 * Both parts have to fit. A rejection for another reason, or with a capability that does not cover
 * the event type, gives the row no result at all.
 */
const isCapabilityRefusal = ({ reason, requiredCapability }: JsonObject, { eventType }: Pushed): boolean =>
  reason === "event_domain_capability_missing" &&
  capabilitiesCovering(eventType).some((capability) => capability === requiredCapability);

const resultOf = <Row>(row: Row, status: PushEventResult["status"], entry: JsonObject): PushEventResult<Row> => ({
  row,
  status,
  cloudEventId: stringValue(entry.cloudEventId),
  aggregateVersion: canonicalRevision(stringValue(entry.aggregateVersion)),
  storeRevision: canonicalRevision(entry.storeRevision),
  currentPayloadHash: hashValue(entry.currentPayloadHash),
  currentEventId: stringValue(entry.currentEventId),
  conflictReason: entry.conflictReason === "IDEMPOTENCY_KEY_REUSED" ? entry.conflictReason : "AGGREGATE_VERSION",
  requiredCapability: stringValue(entry.requiredCapability),
});
