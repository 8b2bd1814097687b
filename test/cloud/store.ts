// What the tests' cloud knows of its one store: the devices, and a journal of events without gaps.
// It imports nothing of the till, so that a mistake in the till's contract or digests shows.
import { createHash, randomUUID } from "node:crypto";

export interface CloudDevice {
  id: string;
  /**
   * A fresh random value for each device, unless the caller of `addDevice` gives one.
   */
  token: string;
  capabilities: string[];
  isRevoked: boolean;
  /** The last revision that the device acknowledged. */
  appliedRevision: string | null;
  /** What a device has that joined by itself. */
  name?: string;
  installationId?: string;
  grant?: Grant;
  /** Newest first. */
  capabilityChanges?: object[];
}

interface Snapshot {
  baseRevision: string;
  checksum: string;
  eventKeys: string[];
}

export interface Grant {
  codeHash: string;
  assignedUserExternalId: string;
  assignedRoleExternalId: string;
  bootstrapSnapshotId: string;
  deviceCapabilities: string[];
  expiresAt: string | null;
  usedAt: string | null;
  revokedAt: string | null;
  /** The device that the code has enrolled. */
  deviceId: string | null;
}

export interface PushedEvent {
  id?: string;
  eventType: string;
  aggregateType: string | null;
  aggregateId: string | null;
  schemaVersion?: number;
  operationId?: string | null;
  actorUserId?: string | null;
  baseAggregateVersion?: string | null;
  idempotencyKey: string;
  payload: Record<string, unknown>;
}

/**
 * `Required` makes the optional members of a push mandatory here, so `append` has to fill each of
 * them with a default. The sender's own `id` and its base version are not kept.
 */
export interface JournalEvent extends Required<Omit<PushedEvent, "id" | "baseAggregateVersion">> {
  cloudEventId: string;
  storeId: string;
  deviceId: string;
  storeRevision: string;
  aggregateVersion: string | null;
  payloadHash: string;
}

/**
 * Matches the start of a type, so every type beginning with one of these words is included. Such
 * events skip the check of the base version in `receive`.
 */
const appendOnlyTypes = /^(REFERENCE_ALIASES|AUDIT_LOG|CUSTOMER_LEDGER|SALE_CREATED|STOCK_MOVEMENT)/;
/**
 * The first pattern that matches decides, and a type that none matches falls to "operations". So
 * "SUPPLIERS_SNAPSHOT_V1" needs `sync:write:master-data`, and "SALE_CREATED" needs
 * `sync:write:operations`.
 */
const writeScopes = [
  [/^USERS_RBAC/, "users"],
  [/^(AUDIT_LOG|CLOUD_BACKUP|REGISTERS_DEVICES|STORE_)/, "configuration"],
  [/^(CATALOG|CUSTOMERS|PRODUCT_IMAGE|PROMOTIONS|SUPPLIERS|TAXES)/, "master-data"],
] as const;

/**
 * The older, wider right `sync:write:administration` stands in for users and configuration only.
 * It opens neither master data nor operations.
 */
export const isAllowed = ({ capabilities }: CloudDevice, capability: string): boolean =>
  capabilities.includes("*") ||
  capabilities.includes(capability) ||
  (/^sync:write:(users|configuration)$/.test(capability) && capabilities.includes("sync:write:administration"));

export class CloudStore {
  readonly organizationId = "org-1";
  readonly id = "cloud-store-1";
  readonly devices: CloudDevice[] = [];
  /** By the digest of their code. */
  readonly grants = new Map<string, Grant>();
  readonly snapshots = new Map<string, Snapshot>();
  /** The event at index n has revision n + 1. */
  readonly journal: JournalEvent[] = [];
  readonly #byKey = new Map<string, JournalEvent>();
  readonly #newestOfAggregate = new Map<string, JournalEvent>();

  /**
   * The given members are spread last, so a test can replace any default, the numbered id
   * included.
   */
  addDevice(device: Partial<CloudDevice> = {}): CloudDevice {
    const id = `device-${this.devices.length + 1}`;
    const added = { id, token: randomUUID(), capabilities: ["*"], isRevoked: false, appliedRevision: null, ...device };
    this.devices.push(added);
    return added;
  }

  eventWithKey = (idempotencyKey: string) => this.#byKey.get(idempotencyKey);
  newestOf = (aggregate: Pick<PushedEvent, "aggregateType" | "aggregateId">) =>
    this.#newestOfAggregate.get(aggregateKey(aggregate));

  /** The result that a push gets for this event. */
  receive(device: CloudDevice, event: PushedEvent): object {
    // A repeated push is answered before rights and versions are looked at. The device gets the
    // receipt of the first time even if the aggregate has moved on since, and nothing is added to
    // the journal.
    const known = this.eventWithKey(event.idempotencyKey);
    if (known?.payloadHash === payloadHash(event.payload)) return { status: "DUPLICATE", ...receiptOf(known) };
    const scope = writeScopes.find(([types]) => types.test(event.eventType))?.[1] ?? "operations";
    const requiredCapability = `sync:write:${scope}`;
    if (!isAllowed(device, requiredCapability)) {
      return { status: "REJECTED", reason: "event_domain_capability_missing", requiredCapability };
    }
    const current = this.newestOf(event);
    // The payload differs from the one stored under this key, or the duplicate answer above would
    // have been given.
    if (known) return conflict("IDEMPOTENCY_KEY_REUSED", current);
    // An aggregate without events counts as version "0", so its first event must name "0" as its
    // base. After one event the base must be "1". These are compared as strings, and a missing
    // base is a conflict.
    if (!appendOnlyTypes.test(event.eventType) && event.baseAggregateVersion !== (current?.aggregateVersion ?? "0")) {
      return conflict("AGGREGATE_VERSION", current);
    }
    return { status: "ACCEPTED", ...receiptOf(this.append(device.id, event)) };
  }

  /** Adds an event without any check. A test speaks as another till this way. */
  append(deviceId: string, event: PushedEvent): JournalEvent {
    // A sale has no version and never becomes the newest of its aggregate, which also keeps it out
    // of the checkpoints.
    const isVersioned = event.eventType !== "SALE_CREATED";
    const stored: JournalEvent = {
      cloudEventId: randomUUID(),
      storeId: this.id,
      deviceId,
      storeRevision: String(this.journal.length + 1),
      eventType: event.eventType,
      aggregateType: event.aggregateType,
      aggregateId: event.aggregateId,
      aggregateVersion: isVersioned ? String(Number(this.newestOf(event)?.aggregateVersion ?? 0) + 1) : null,
      schemaVersion: event.schemaVersion ?? 1,
      operationId: event.operationId ?? null,
      actorUserId: event.actorUserId ?? null,
      idempotencyKey: event.idempotencyKey,
      payload: event.payload,
      payloadHash: payloadHash(event.payload),
    };
    // The revision and the version above are counted from the state before this event, so the
    // journal and both maps may change only now. With 4 events in the journal, this one has
    // revision "5".
    this.journal.push(stored);
    this.#byKey.set(stored.idempotencyKey, stored);
    if (isVersioned) this.#newestOfAggregate.set(aggregateKey(stored), stored);
    return stored;
  }
}

/**
 * Events without an aggregate all share the key "null/null", and so one row of versions.
 */
export const aggregateKey = ({ aggregateType, aggregateId }: Pick<PushedEvent, "aggregateType" | "aggregateId">) =>
  `${aggregateType}/${aggregateId}`;

const receiptOf = ({ cloudEventId, aggregateVersion, storeRevision }: JournalEvent) => ({
  cloudEventId,
  aggregateVersion,
  storeRevision,
});

/**
 * Without a current event the version is "0" and the two last members are undefined, which JSON
 * leaves out.
 */
const conflict = (conflictReason: string, current: JournalEvent | undefined) => ({
  status: "CONFLICT",
  conflictReason,
  aggregateVersion: current?.aggregateVersion ?? "0",
  currentEventId: current?.cloudEventId,
  currentPayloadHash: current?.payloadHash,
});

/**
 * Two payloads that differ only in the order of their members have the same digest. The order
 * within an array still counts.
 */
const payloadHash = (payload: unknown): string => createHash("sha256").update(sortedJson(payload)).digest("hex");

/**
 * Sorts names by language rules and not by code units: "a" comes before "B" here, while a plain
 * sort puts "B" first. Changing this changes the digests.
 */
const collation = new Intl.Collator("en");

/**
 * The template text joins the mapped parts with commas. `{ b: 1, a: [2, null] }` becomes
 * `{"a":[2,null],"b":1}`.
 */
function sortedJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(sortedJson)}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  const members = Object.entries(value).sort(([a], [b]) => collation.compare(a, b));
  return `{${members.map(([name, member]) => `${JSON.stringify(name)}:${sortedJson(member)}`)}}`;
}
