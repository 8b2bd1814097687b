// Conflicts in states that two healthy tills don't reach by themselves, written directly into the queues.
import { describe, expect, test } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { auditedAs } from "../../../test/fixtures/audit.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { insertConflict, insertInboxRow, insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sha256 } from "../contract/digests.ts";
import { envelopeOf } from "../contract/envelope.ts";
import { type EnvelopedEventType, eventTypes } from "../contract/event-types.ts";
import { storeCheckpoint } from "../queue/checkpoints.ts";
import { holdingSingleFlight } from "../run/single-flight.ts";
import { convergeEqualConflicts } from "./convergence.ts";
import type { Resolution } from "./resolvable.ts";

/**
 * Filled in by the callback below, so they can be read inside a test or a helper that it calls,
 * but not while the tests are being declared.
 */
let shop: TestShop;
let cloud: TestCloud;
connectShopForEachTest([], (ready) => ({ shop, cloud } = ready));

const db = getDatabaseClient;
type Arranged = ReturnType<typeof arrange>;

/** A local event on version 0 that met the cloud's version 1. */
function arrange(eventType: EnvelopedEventType, localRows: object[] = [], remoteRows = localRows) {
  // Each row that the helpers write concerns this one aggregate. The sale further down carries the
  // same id.
  const aggregate = { aggregateType: eventTypes[eventType].aggregateType, aggregateId: "one" };
  const json = (rows: object[]) => JSON.stringify(envelopeOf(eventType, cloud.store.id, rows));
  const sent = { eventType, ...aggregate, baseAggregateVersion: "0" };
  // Adds another local state of the same aggregate. The given fields come last and win over the
  // shared ones.
  const queue = (fields: Partial<Row<"SyncOutbox">>) =>
    insertOutboxRow({ ...sent, payloadJson: json(localRows), ...fields });
  // The event id follows from the version: `receive("2")` writes `event-2` beside the `event-1`
  // that is already there.
  const receive = (aggregateVersion: string, fields: Partial<Row<"SyncInbox">> = {}) =>
    insertInboxRow({
      changeType: eventType,
      ...aggregate,
      aggregateVersion,
      remoteId: `event-${aggregateVersion}`,
      sourceStoreId: cloud.store.id,
      payloadJson: json(remoteRows),
      ...fields,
    });
  // Puts a received event in the state it has once applied. The row and the checkpoint change
  // together, and the checkpoint names the same version, event and payload hash, because the code
  // under test compares the two.
  const confirm = ({ id, aggregateVersion, remoteId, payloadJson }: Row<"SyncInbox">) => {
    db().update("SyncInbox", { id }, { status: "APPLIED", appliedAt: new Date() });
    const receipt = {
      aggregateVersion: String(aggregateVersion),
      cloudEventId: remoteId,
      payloadHash: sha256(payloadJson),
    };
    storeCheckpoint({ ...aggregate, ...receipt });
  };
  const [local, remote] = [queue({ status: "CONFLICT" }), receive("1")];
  // The conflict itself stores only the reason for the refusal. The cloud's rows stand in the
  // inbox, where `remoteEventId` leads to them; deleting or changing that row is how several cases
  // below break the link.
  const { id } = insertConflict({
    ...sent,
    outboxId: local.id,
    localPayloadJson: local.payloadJson,
    currentAggregateVersion: "1",
    remoteEventId: remote.remoteId,
    remotePayloadJson: JSON.stringify({ conflictReason: "AGGREGATE_VERSION" }),
  });
  return { id, local, remote, queue, receive, confirm, json };
}

/**
 * The empty filter matches every row of the table, so this and the next helper fit only while
 * `arrange` has written the only conflict or event.
 */
const changeConflict = (changes: Partial<Row<"SyncConflict">>) => db().update("SyncConflict", {}, changes);
const changeInbox = (changes: Partial<Row<"SyncInbox">>) => db().update("SyncInbox", {}, changes);

describe("a resolution", () => {
  // Goes through the channel with a token, so permissions are checked along with the resolution
  // itself.
  const resolve = (conflictId: string, resolution: Resolution, token = shop.token) =>
    shop.request("cloudApi:resolveConflict", { token, conflictId, resolution });
  const reusedKey = { remotePayloadJson: JSON.stringify({ conflictReason: "IDEMPOTENCY_KEY_REUSED" }) };

  // Each case spoils one condition of a conflict that is otherwise complete, then expects a part
  // of the message. Confirming version 2, for example, moves the checkpoint past the version 1
  // that the conflict names.
  test.each<[string, Resolution, (conflict: Arranged) => unknown, string]>([
    ["a later local state", "USE_REMOTE", ({ queue }) => queue({}), "Une modification locale plus récente"],
    ["a later cloud version", "KEEP_LOCAL", ({ receive, confirm }) => confirm(receive("2")), "Cloud plus récente"],
    [
      "a later cloud version than the named event",
      "USE_REMOTE",
      ({ receive, confirm }) => [confirm(receive("2")), changeConflict({ currentAggregateVersion: null })],
      "Cloud plus récente",
    ],
    ["a change that is not queued yet", "USE_REMOTE", () => insertProduct({}), "Des modifications locales récentes"],
    ["a key that names another operation", "KEEP_LOCAL", () => changeConflict(reusedKey), "Cette clé d’idempotence"],
    ["no cloud version", "KEEP_LOCAL", () => changeConflict({ currentAggregateVersion: null }), "actuelle est absente"],
    ["no named event", "USE_REMOTE", () => changeConflict({ remoteEventId: null }), "pas encore disponible"],
    ["an event that has not arrived", "KEEP_LOCAL", () => db().delete("SyncInbox", {}), "doit être téléchargée"],
    ["another store's event", "USE_REMOTE", () => changeInbox({ sourceStoreId: "other" }), "ne correspond plus"],
    ["no local event", "KEEP_LOCAL", () => changeConflict({ outboxId: null }), "lié au conflit est introuvable"],
  ])("is refused with %s", async (_, resolution, disturb, refusal) => {
    const conflict = arrange("SUPPLIERS_SNAPSHOT_V1");
    disturb(conflict);
    await expect(resolve(conflict.id, resolution)).rejects.toThrow(refusal);
    // The whole row is compared, so a refusal that had already changed the status or any other
    // field would fail here.
    expect(db().get("SyncOutbox", { id: conflict.local.id })).toEqual(conflict.local);
  });

  test("needs its permission, and no run in progress", async () => {
    const { id } = arrange("SUPPLIERS_SNAPSHOT_V1");
    // The token has the permission here, so the refusal is due to the run that holds the single
    // flight.
    await holdingSingleFlight(() => expect(resolve(id, "USE_REMOTE")).rejects.toThrow("Attendez la fin"));
    await expect(resolve(id, "USE_REMOTE", shop.signInWith(["cloud_api.read"]))).rejects.toThrow(
      "Permission insuffisante",
    );
  });

  test("ends the earlier states of its aggregate too, is audited, and happens once", async () => {
    const { id, queue } = arrange("SUPPLIERS_SNAPSHOT_V1");
    // The early date places it before the conflict's own row. It gets a conflict too, which has to
    // be closed by the same decision.
    const earlier = queue({ status: "CONFLICT", createdAt: new Date(1) });
    // It is earlier as well, but is being sent at this moment, so the resolution must leave its
    // status alone.
    const inFlight = queue({ status: "SYNCING", createdAt: new Date(2) });
    insertConflict({ outboxId: earlier.id });
    const resolved = await resolve(id, "USE_REMOTE");
    // The second call asks for the opposite and still gets the first result back: a resolved
    // conflict is not decided again.
    expect(await resolve(id, "KEEP_LOCAL")).toEqual(resolved);
    expect(
      db()
        .many("SyncConflict")
        .map(({ resolution }) => resolution),
    ).toEqual(["USE_REMOTE", "USE_REMOTE"]);
    expect([earlier, inFlight].map(({ id }) => db().get("SyncOutbox", { id }).status)).toEqual([
      "SUPERSEDED",
      "SYNCING",
    ]);
    // The array must match in length, so a second audit entry from the repeated call would fail.
    // The list of ids holds the earlier row alone, neither the conflict's own nor the one in
    // flight.
    expect(auditedAs("cloud_api.sync_conflict_resolved")).toMatchObject([
      { conflictId: id, resolution: "USE_REMOTE", supersededOutboxIds: [earlier.id] },
    ]);
  });
});

describe("convergence", () => {
  // Runs the convergence over all open conflicts of the store, then reads back this one. False
  // means that it stayed open, which is the expected outcome wherever proof is lacking.
  async function converges({ id }: Arranged): Promise<boolean> {
    await convergeEqualConflicts(cloud.store.id);
    return db().get("SyncConflict", { id }).status === "RESOLVED";
  }

  // Each name gives a member of the sale such as `subtotalCents`, set to 0.
  const totals = ["subtotal", "discountTotal", "taxTotal", "total", "amountPaid", "amountRemaining"];
  const cancelled = {
    ...{ id: "one", status: "CANCELLED", registerId: "r", userId: "u", createdAt: "2026-01-05T08:00:00.000Z" },
    ...Object.fromEntries(totals.map((name) => [`${name}Cents`, 0])),
    items: [{ id: "i", productId: "rice", quantity: 1 }],
    payments: [{ id: "p", amountCents: 0 }],
  };
  // The text of `lastError` counts: the case that replaces it with "?" is otherwise the same and
  // must stay open. Whoever rewords the message has to change it here too.
  const held = {
    status: "QUARANTINED",
    failureClass: "UNKNOWN",
    lastError: "Une modification locale attend sa confirmation ou la résolution de son conflit.",
  } as const;

  // Only the first two cases may converge. In the others something contradicts the proof or leaves
  // it incomplete: a payment that differs, a local state still to be sent, or a version `01` that
  // can't be ranked beside version 1.
  test.each<[string, (conflict: Arranged) => unknown, boolean]>([
    ["the cloud's event applied", ({ remote, confirm }) => confirm(remote), true],
    ["the cloud's event held by local changes", () => changeInbox(held), true],
    ["the cloud's event in quarantine for another reason", () => changeInbox({ ...held, lastError: "?" }), false],
    ["another payment", ({ json }) => changeInbox({ payloadJson: json([{ ...cancelled, payments: [] }]) }), false],
    ["another local state that waits", ({ queue }) => queue({}), false],
    ["an unreadable version beside it", ({ receive }) => receive("01"), false],
  ])("of two cancellations with %s", async (_, disturb, expected) => {
    // The cloud's copy differs only by its `updatedAt`, which must not keep the two from being
    // equal.
    const conflict = arrange("SALE_AGGREGATE_V1", [cancelled], [{ ...cancelled, updatedAt: "later" }]);
    disturb(conflict);
    expect(await converges(conflict)).toBe(expected);
    // An event that was held back by the local change must not stay in quarantine once the
    // conflict is closed.
    if (expected) expect(db().count("SyncInbox", { status: "QUARANTINED" })).toBe(0);
  });

  test("of two equal states of a sale, as after two returns", async () => {
    // Without a third argument the cloud's rows are the local ones, so both payloads are
    // identical.
    expect(await converges(arrange("SALE_AGGREGATE_V1", [{ ...cancelled, status: "PARTIALLY_REFUNDED" }]))).toBe(true);
  });
});
