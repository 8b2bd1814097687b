/*
 * Checks how two replies of the cloud are read: a page of the journal by `readJournalPage`, and
 * the answers to a push by `parsedPushResults`. Both get plain objects from tables of cases, so no
 * request is made and no case depends on another. Accepted pages are compared by their next cursor
 * and bridged revision, refused ones by a piece of the French message, and push results by row and
 * status in the order of the reply.
 */
import { describe, expect, test } from "vitest";
import { readJournalPage } from "./journal-page.ts";
import { parsedPushResults } from "./push-results.ts";

describe("a page of the journal", () => {
  // `changes` comes last, so a case can spoil one field of an item that is otherwise valid for the
  // store that `read` asks for.
  const item = (revision: number, changes = {}) => ({
    cloudEventId: `event-${revision}`,
    idempotencyKey: `key-${revision}`,
    eventType: "SALE_CREATED",
    payload: {},
    storeId: "store",
    storeRevision: String(revision),
    ...changes,
  });
  // `body` overrides the defaults, even with `undefined`: that is how a case takes away
  // `protocolVersion` or `hasMore`.
  const read = (pullCursor: string | null, body: object) =>
    readJournalPage(
      { ok: true, protocolVersion: 2, items: [], hasMore: false, ...body },
      { storeId: "store", pullCursor },
    );
  // Above 2^53, where a number can no longer hold each integer exactly. It guards against
  // revisions being converted to numbers on the way.
  const huge = "90071992547409930";

  // The last two columns are the expected next cursor and bridged revision. An opaque cursor is
  // bridged to the revision just before the first item (item 41 gives 40), or to the head if there
  // are no items. The last case sends the protocol as the text "2", which still counts as protocol
  // 1.
  test.each([
    ["an empty store", null, { headRevision: "0" }, "0", null],
    ["the first page", null, { items: [item(1), item(2)], headRevision: "3", hasMore: true }, "2", null],
    ["leading zeros", "4", { items: [item(5)], nextRevision: "005", headRevision: " 05 " }, "5", null],
    ["no news beyond the safe integers", huge, { nextRevision: "7", headRevision: huge }, huge, null],
    ["an opaque position before an item", "event-40", { items: [item(41)], headRevision: "41" }, "41", "40"],
    ["an opaque position at the head", "event-73", { headRevision: "73" }, "73", "73"],
    ["protocol 1 with a position", "a", { protocolVersion: undefined, nextCursor: "b" }, "b", null],
    ["protocol 1 without", "a", { protocolVersion: "2", items: [item(9, { storeRevision: 9 })] }, "event-9", null],
  ])("is accepted: %s", (_, cursor, body, nextCursor, bridgedRevision) => {
    expect(read(cursor, body)).toMatchObject({ nextCursor, bridgedRevision });
  });

  // Each page is read after revision 4, so the first item has to be 5: a lone 4 repeats an event,
  // and 5, 6, 8 leaves a gap. With `hasMore` false, a page that ends at 5 also contradicts a head
  // of 4 or 6.
  test.each([
    [{ ok: "true" }, "pas un journal valide"],
    [{ items: [item(5), item(6, { payload: [] })] }, "incomplet"],
    [{ items: [item(5, { idempotencyKey: " " })] }, "incomplet"],
    [{ protocolVersion: 3 }, "non compatible: v3."],
    [{ items: [item(5), item(6), item(8)], headRevision: "8" }, "non contigu"],
    [{ items: [item(4)], headRevision: "4" }, "non contigu"],
    [{ items: [item(5, { storeId: "other" })], headRevision: "5" }, "hors magasin"],
    [{ nextRevision: "6", headRevision: "6" }, "incohérentes"],
    [{ items: [item(5)], nextRevision: "3", headRevision: "5" }, "incohérentes"],
    [{ items: [item(5)], headRevision: "4" }, "incohérentes"],
    [{ items: [item(5)], headRevision: "6" }, "incohérentes"],
    [{ headRevision: "4", hasMore: undefined }, "incohérentes"],
    [{}, "incohérentes"],
  ])("after revision 4 is refused: %j", (body, message) => {
    expect(() => read("4", body)).toThrow(message);
  });
});

describe("the results of a push", () => {
  // The two rows differ in kind: `users` needs an aggregate version from protocol 2 on, while
  // `sale` is accepted without one.
  const rows = [
    { id: "users", idempotencyKey: "users-key", eventType: "USERS_RBAC_SNAPSHOT_V1" },
    { id: "sale", idempotencyKey: "sale-key", eventType: "SALE_CREATED" },
  ];
  const accepted = { status: "ACCEPTED", aggregateVersion: "1" };
  const rejected = { status: "REJECTED", reason: "event_domain_capability_missing" };

  test.each([
    [
      "a row is found by id or by key",
      [
        { idempotencyKey: "sale-key", ...accepted },
        { id: "users", ...accepted, status: "duplicate" },
      ],
      ["sale ACCEPTED", "users DUPLICATE"],
    ],
    [
      "id and key must agree",
      [{ id: "users", idempotencyKey: "sale-key", ...accepted }, { id: "other", ...accepted }, null],
      [],
    ],
    [
      "only a fact needs no version",
      [
        { id: "users", status: "ACCEPTED" },
        { id: "sale", status: "ACCEPTED" },
      ],
      ["sale ACCEPTED"],
    ],
    [
      "the first usable entry counts",
      [
        { id: "sale", status: "LOST" },
        { id: "sale", status: "CONFLICT" },
        { id: "sale", ...accepted },
      ],
      ["sale CONFLICT"],
    ],
    [
      "a rejection must name a capability of the row",
      rows.map(({ id }) => ({ id, ...rejected, requiredCapability: "sync:write:administration" })),
      ["users REJECTED"],
    ],
    [
      "and the missing capability as its reason",
      [{ id: "sale", status: "REJECTED", requiredCapability: "sync:write:operations" }],
      [],
    ],
  ])("%s", (_, results, expected) => {
    const matched = parsedPushResults({ ok: true, protocolVersion: 2, results }, rows);
    expect(matched.map(({ row, status }) => `${row.id} ${status}`)).toEqual(expected);
  });

  test("only protocol 1 may accept a push without naming its events", () => {
    // Only the first body passes, and it confirms both rows. The second names protocol 2, and the
    // last two lack `ok: true`.
    const bodies = [{ ok: true }, { ok: true, protocolVersion: 2 }, {}, null];
    expect(bodies.map((body) => parsedPushResults(body, rows).length)).toEqual([2, 0, 0, 0]);
  });
});
