// The routes that list the store's devices, change their capabilities and replace their tokens.
import { randomUUID } from "node:crypto";
import { type Answer, needing, ok, type Route } from "./route.ts";
import { type CloudDevice, type CloudStore, isAllowed } from "./store.ts";

/** Small, so that three devices take two pages. */
const devicesPerPage = 2;
/**
 * Gives "sync:write:operations", "sync:write:master-data" and so on.
 */
const writeCapabilities = ["operations", "master-data", "users", "configuration"].map((scope) => `sync:write:${scope}`);
const grantable = ["sync:read", ...writeCapabilities, "activation:manage", "bootstrap:publish", "devices:manage"];

/** The id of a device's record differs from its device id, so that a till which confuses them fails. */
export const recordIdOf = ({ id }: CloudDevice): string => `record-${id}`;

/**
 * Both the list and the change of capabilities speak of a device by its record id. Rotation needs
 * no id, since it acts on the caller.
 */
export const deviceRoutes = (store: CloudStore): Route[] => [
  {
    name: "GET /devices",
    answer({ device: caller, query }) {
      // `next` is the end of this page and the start of the following one. With three devices and
      // no cursor it is 2, and the reply holds two devices and the cursor "2"; that cursor gives
      // 4, so the last device comes with a null cursor.
      const next = Number(query.cursor ?? 0) + devicesPerPage;
      return ok({
        organizationId: store.organizationId,
        storeId: store.id,
        serverTime: new Date().toISOString(),
        items: store.devices.slice(next - devicesPerPage, next).map((device) => recordOf(store, device, caller)),
        nextCursor: next < store.devices.length ? String(next) : null,
        capabilityManagementVersion: 2,
        canManageCapabilities: isAllowed(caller, "devices:manage"),
        manageableCapabilities: grantable.filter((capability) => isAllowed(caller, capability)),
      });
    },
  },
  needing("devices:manage", "POST /devices/:deviceId/capabilities", ({ device: caller, params, body }) => {
    // Looks for the record id, so a request with the plain device id finds nothing and meets the
    // conflict below.
    const target = store.devices.find((device) => recordIdOf(device) === params.deviceId);
    if (!target || target.isRevoked) return conflict("device_capabilities_unavailable");
    // The caller comes from the same list of devices, so comparing the objects is enough.
    if (target === caller) return conflict("device_capabilities_self_edit");
    // The caller must name the capabilities it last saw. If another till has changed them since,
    // the request fails instead of undoing that change.
    if (!areSame(target.capabilities, body.expectedCapabilities)) return conflict("device_capabilities_conflict");
    const serverTime = new Date().toISOString();
    const changed = !areSame(target.capabilities, body.capabilities);
    if (changed) {
      // Taken before the assignment below, which would otherwise make both sets the new one.
      const sets = { beforeCapabilities: target.capabilities, afterCapabilities: body.capabilities };
      const change = { id: randomUUID(), actorDeviceId: caller.id, createdAt: serverTime, reason: body.reason ?? null };
      // Newest first, and no more than five: a sixth change pushes out the oldest.
      target.capabilityChanges = [{ ...change, ...sets }, ...(target.capabilityChanges ?? [])].slice(0, 5);
      target.capabilities = body.capabilities;
    }
    // Asking for the capabilities a device already has succeeds with `changed` false and adds
    // nothing to its history.
    return ok({ deviceId: params.deviceId, capabilities: target.capabilities, changed, serverTime });
  }),
  {
    name: "POST /devices/self/token/rotate",
    // Open to a device whatever its capabilities. The caller is found by its token, so the old one
    // is refused from the next request on.
    answer({ device, body }) {
      device.token = body.deviceToken;
      return ok({ deviceToken: device.token, rotatedAt: new Date().toISOString() });
    },
  },
];

const conflict = (status: string): Answer => ({ status: 409, body: { ok: false, status } });
/**
 * Ignores the order of the capabilities. `toSorted` makes copies, so the stored lists keep theirs.
 */
const areSame = (a: string[], b: string[]) => String(a.toSorted()) === String(b.toSorted());

/**
 * The store keeps no times for these events, so the record says "now" for whatever has happened
 * and null for what hasn't. A device without an applied revision counts as never synced, and one
 * without events in the journal as never having pushed.
 */
function recordOf({ journal }: CloudStore, device: CloudDevice, caller: CloudDevice) {
  const at = new Date().toISOString();
  const receivedEventCount = journal.filter(({ deviceId }) => deviceId === device.id).length;
  const lastSyncAt = device.appliedRevision === null ? null : at;
  return {
    id: recordIdOf(device),
    deviceId: device.id,
    name: device.name ?? null,
    status: device.isRevoked ? "REVOKED" : "ACTIVE",
    createdAt: at,
    lastSeenAt: lastSyncAt,
    clientVersion: null,
    activatedAt: device.grant?.usedAt ?? null,
    activationMethod: device.grant ? "ACTIVATION_CODE" : "REGISTRATION",
    assignedUserId: device.grant?.assignedUserExternalId ?? null,
    assignedRoleId: device.grant?.assignedRoleExternalId ?? null,
    lastPushAt: receivedEventCount > 0 ? at : null,
    lastAcknowledgedAt: lastSyncAt,
    lastSyncAt,
    appliedRevision: device.appliedRevision,
    receivedEventCount,
    isCurrentDevice: device === caller,
    capabilities: device.capabilities,
    capabilityChanges: device.capabilityChanges ?? [],
  };
}
