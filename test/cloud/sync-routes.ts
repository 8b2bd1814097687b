// The routes of a sync run.
import { ok, pageOf, type Route } from "./route.ts";
import { aggregateKey, type CloudStore, type PushedEvent } from "./store.ts";

export const syncRoutes = (store: CloudStore): Route[] => [
  {
    name: "GET /api/health",
    isPublic: true,
    answer: () =>
      ok({
        status: "ready",
        syncProtocol: { minimum: 1, maximum: 2 },
        storage: { r2Configured: true, imageAssets: "cloudflare-r2" },
      }),
  },
  {
    name: "GET /sync/head",
    answer: ({ device }) => ok({ headRevision: String(store.journal.length), capabilities: device.capabilities }),
  },
  {
    name: "POST /sync/push",
    // Events are received one after another in the order sent, so a later event of a push can
    // build on the version that an earlier one has just made. One refused event does not stop the
    // rest.
    answer: ({ device, body }) =>
      ok({
        protocolVersion: 2,
        results: body.events.map((event: PushedEvent) => ({
          id: event.id,
          idempotencyKey: event.idempotencyKey,
          ...store.receive(device, event),
        })),
      }),
  },
  {
    name: "GET /sync/events",
    answer({ device, query }) {
      // Revision n lies at index n - 1, so a slice from `after` starts with the next revision.
      // With 5 events, `afterRevision` 2 and a limit of 2, the page holds revisions 3 and 4,
      // `nextRevision` is "4" and `hasMore` is true.
      const after = Number(query.afterRevision ?? 0);
      const items = pageOf(store.journal.slice(after), query.limit);
      return ok({
        protocolVersion: 2,
        items,
        nextRevision: String(after + items.length),
        headRevision: String(store.journal.length),
        hasMore: after + items.length < store.journal.length,
        capabilities: device.capabilities,
        referenceAliasesVersion: 1,
      });
    },
  },
  {
    name: "POST /sync/ack",
    answer({ device, body }) {
      device.appliedRevision = body.appliedRevision;
      return ok();
    },
  },
  {
    name: "GET /sync/checkpoints",
    answer({ query: { atRevision, cursor = "0", limit } }) {
      // Cutting at `atRevision` keeps the list the same from page to page while the journal grows.
      const versioned = store.journal.slice(0, Number(atRevision)).filter((event) => event.aggregateVersion);
      // A map keeps the last event set for a key, but in the place where the key first appeared.
      // The cursor is a plain offset into this order.
      const newest = [...new Map(versioned.map((event) => [aggregateKey(event), event])).values()];
      const checkpoints = newest.map((event) => ({
        aggregateType: event.aggregateType,
        aggregateId: event.aggregateId,
        aggregateVersion: event.aggregateVersion,
        payloadHash: event.payloadHash,
        lastEventId: event.cloudEventId,
        lastStoreRevision: event.storeRevision,
      }));
      const items = pageOf(checkpoints.slice(Number(cursor)), limit);
      const next = Number(cursor) + items.length;
      return ok({ atRevision, items, hasMore: next < checkpoints.length, nextCursor: String(next) });
    },
  },
];
