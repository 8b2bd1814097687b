// The routes by which a till joins the store: snapshots, the grants of activation codes, and their exchange.
import { createHash } from "node:crypto";
import { type Answer, type Json, needing, ok, pageOf, type Route, refusal } from "./route.ts";
import type { CloudDevice, CloudStore, Grant } from "./store.ts";

/** Enrols the first till of the store, which no code can do. */
export const bootstrapToken = "the-operator's-bootstrap-token";

/**
 * The order of use is publish, grant, exchange: a grant must name a published snapshot, and the
 * exchange hands that snapshot's id to the new till, which then pages through its events.
 */
export const activationRoutes = (store: CloudStore): Route[] => [
  { name: "GET /sync/bootstrap/checkpoint", answer: () => ok({ baseRevision: String(store.journal.length) }) },
  needing("bootstrap:publish", "POST /sync/bootstrap/publish", ({ body }) => {
    const { bootstrapId, baseRevision, checksum, eventKeys } = body;
    // Checked before anything is stored, so a refused snapshot leaves no trace.
    if (!eventKeys.every(store.eventWithKey)) return refusal(409, "The snapshot names an unknown event.");
    store.snapshots.set(bootstrapId, { baseRevision, checksum, eventKeys });
    return ok({ bootstrapId });
  }),
  {
    name: "GET /sync/bootstrap/:bootstrapId",
    answer({ params: { bootstrapId }, query }) {
      const snapshot = store.snapshots.get(bootstrapId);
      if (!snapshot) return refusal(404, "Unknown snapshot.");
      const { eventKeys, ...manifest } = snapshot;
      const offset = Number(query.offset);
      // The page may hold fewer events than remain, so the next offset counts what was really
      // returned. With 5 keys, offset 3 and 2 items, `nextOffset` is 5 and `complete` is true.
      const items = pageOf(eventKeys.slice(offset).map(store.eventWithKey), query.limit);
      const [itemCount, nextOffset] = [eventKeys.length, offset + items.length];
      return ok({ bootstrapId, ...manifest, itemCount, offset, nextOffset, complete: nextOffset === itemCount, items });
    },
  },
  needing("activation:manage", "POST /activation/grants", ({ body }) => {
    if (!store.snapshots.has(body.bootstrapSnapshotId)) return refusal(409, "Unknown snapshot.");
    // The three nulls come after the body, so a new grant starts unused and unrevoked whatever the
    // request contains. A second grant with the same hash replaces the first.
    store.grants.set(body.codeHash, { ...(body as Grant), usedAt: null, revokedAt: null, deviceId: null });
    return ok();
  }),
  needing("activation:manage", "POST /activation/grants/revoke", ({ body }) => {
    const grant = store.grants.get(body.codeHash);
    if (!grant) return refusal(404);
    // A used code can't be revoked any more, and the till gets a status of its own for that case.
    if (grant.usedAt) return { status: 409, body: { ok: false, status: "activation_code_used" } };
    // Revoking twice succeeds and keeps the first time.
    grant.revokedAt ??= new Date().toISOString();
    return ok();
  }),
  needing("activation:manage", "POST /activation/grants/status", ({ body }) => {
    // Unknown hashes drop out, so the reply can be shorter than the question.
    const grants: Grant[] = body.codeHashes.flatMap((hash: string) => store.grants.get(hash) ?? []);
    return ok({
      items: grants.map(({ codeHash, usedAt, revokedAt, expiresAt }) => ({ codeHash, usedAt, revokedAt, expiresAt })),
    });
  }),
  { name: "POST /activation/exchange", isPublic: true, answer: ({ body }) => exchange(store, body) },
  {
    name: "POST /devices/bootstrap",
    isPublic: true,
    // Public, because the first till has no device token yet; the bootstrap token takes its place.
    // "*" is the capability list of that till.
    answer: ({ headers, body }) =>
      headers.authorization === `Bearer ${bootstrapToken}`
        ? ok(identityOf(store, enrol(store, body, { capabilities: ["*"] })))
        : refusal(401),
  },
];

/** A code serves one till, which may repeat its exchange. */
function exchange(store: CloudStore, body: Json): Answer {
  // The store knows only the hash of a code. Spaces around the code and small letters make no
  // difference, since " ab-12 " is hashed as "AB-12"; the hash in the grant must be made from that
  // same form, as lower-case hex.
  const grant = store.grants.get(createHash("sha256").update(body.code.trim().toUpperCase()).digest("hex"));
  // A code is expired from the very instant of `expiresAt`; without that time it doesn't expire.
  const isExpired = grant?.expiresAt && new Date(grant.expiresAt) <= new Date();
  if (!grant || grant.revokedAt || isExpired) return refusal(403, "Code d’activation invalide ou expiré.");
  // A till that isn't enrolled gives undefined here, which differs from the stored id, so a used
  // code is refused to it as well.
  if (grant.deviceId && grant.deviceId !== knownDevice(store, body)?.id) {
    return refusal(409, "Ce code a déjà été utilisé.");
  }
  // Reached only after all the refusals, so a refused exchange adds no device. A repeat finds the
  // same device and gives it the token just sent.
  const device = enrol(store, body, { capabilities: grant.deviceCapabilities, grant });
  grant.deviceId = device.id;
  // A repeated exchange keeps the time of the first one.
  grant.usedAt ??= new Date().toISOString();
  return ok({ ...identityOf(store, device), bootstrapSnapshotId: grant.bootstrapSnapshotId });
}

/** A till that has stored its device id sends that as its installation id. */
const knownDevice = ({ devices }: CloudStore, body: Json) =>
  devices.find(({ id, installationId }) => [id, installationId].includes(body.installationId));

/**
 * A known till keeps its device id, while its name, token and the given rights are overwritten.
 * The device is changed in place, so the store's list shows it at once.
 */
function enrol(store: CloudStore, body: Json, rights: Partial<CloudDevice>): CloudDevice {
  const device = knownDevice(store, body) ?? store.addDevice({ installationId: body.installationId });
  return Object.assign(device, { name: body.deviceName, token: body.deviceToken, ...rights });
}

const identityOf = (store: CloudStore, device: CloudDevice) => ({
  organizationId: store.organizationId,
  storeId: store.id,
  deviceId: device.id,
  deviceToken: device.token,
});
