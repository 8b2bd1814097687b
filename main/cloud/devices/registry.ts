// The store's own list of its devices. Every activation code adds one. The cloud has its own list: activated-devices.ts.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, is, isTaken } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { clearedText, requiredText } from "../../runtime/schemas.ts";
import { normalizeCode } from "../activation/code-rules.ts";
import { recordIdSchema } from "../activation/codes.ts";
import { refreshStatusesIfPossible } from "../activation/grant-statuses.ts";
import { loadActiveRole, loadActiveStore, loadActiveUser } from "../activation/targets.ts";
import { deviceListPermissions, requireAnyAuth } from "../permissions.ts";
import { summarizeActivation } from "./activation-summary.ts";

/**
 * Input outside these two lists is refused. A stored value outside them is replaced when a view is
 * read.
 */
const typeSchema = z.enum(["POS", "ADMIN", "BACKOFFICE", "STOCK", "TECH"]);
const statusSchema = z.enum(["PENDING", "ACTIVE", "SUSPENDED", "REVOKED"]);
const referenceSchema = z.string().trim().min(1);
/**
 * A role or user that is left out becomes null, which clears it on a change. A status that is left
 * out stays undefined, so that `saveDevice` can tell it from a chosen one.
 */
const deviceSchema = z.object({
  id: referenceSchema.optional(),
  storeId: referenceSchema.optional(),
  roleId: referenceSchema.nullable().default(null),
  userId: referenceSchema.nullable().default(null),
  name: requiredText("Le nom", 120),
  code: requiredText("Le code", 40),
  type: typeSchema,
  status: statusSchema.optional(),
  cloudExternalId: clearedText(120),
  notes: clearedText(500),
});

const notFoundMessage = "Poste introuvable.";

/**
 * The type follows from what `readDeviceViews` returns, so a field added or removed there changes
 * what all the functions here give their callers.
 */
export type StoreDeviceView = ReturnType<typeof readDeviceViews>[number];

export async function listDevices(token: string): Promise<StoreDeviceView[]> {
  const { storeId } = requireAnyAuth(token, deviceListPermissions);
  // The codes marked ACTIVE or REVOKED have their status refreshed first. The ids that come back
  // go into the activation summaries as confirmed revocations.
  const unused = getDatabaseClient().many("ActivationCode", { storeId, status: is({ in: ["ACTIVE", "REVOKED"] }) });
  return readDeviceViews(storeId, await refreshStatusesIfPossible(unused));
}

/** With an id it changes that device. An optional field that is left out is cleared, except for the status. */
export function saveDevice(token: string, device: z.input<typeof deviceSchema>): StoreDeviceView {
  const session = requireAuth(token, "devices.manage");
  // The store may be left out and is then the session's. If it is given, it must be that same
  // store.
  const { id, storeId = session.storeId, ...form } = deviceSchema.parse(device);
  if (storeId !== session.storeId) {
    throw new AppError("STORE_SCOPE_UNSUPPORTED", "La V1 utilise uniquement le magasin local courant.");
  }
  // The normalized form is what gets stored and compared, so "Caisse 2" and "caisse-2" are one
  // code. A text of which nothing remains is refused.
  const code = normalizeCode(form.code, 40);
  if (!code) throw new AppError("DEVICE_CODE_INVALID", "Code poste invalide.");
  const db = getDatabaseClient();
  // There is no search for the code beforehand: the database's own refusal of a duplicate decides.
  // The error is translated out here, once the transaction has ended, and other errors pass
  // through unchanged.
  try {
    // The checks, the write and the audit entry share one transaction, so an error in one of them
    // undoes the whole save.
    return transaction(() => {
      loadActiveStore(storeId);
      if (form.roleId) loadActiveRole(form.roleId);
      if (form.userId) loadActiveUser(storeId, form.userId);
      // With an id the device must exist in this store and not be deleted, otherwise this throws
      // and nothing is inserted.
      const before = id ? loadDevice(storeId, id) : null;
      // The chosen status comes first, then the present one, then PENDING. A suspended device that
      // is saved without a status stays SUSPENDED, and a new one starts as PENDING. The normalized
      // code must come after the spread to replace the typed one.
      const fields = { ...form, storeId, code, status: form.status ?? before?.status ?? "PENDING" };
      const after = before ? db.updateOne("StoreDevice", { id: before.id }, fields) : db.insert("StoreDevice", fields);
      auditDevice(session, before ? "updated" : "created", before, after);
      return getDeviceView(storeId, after.id);
    });
  } catch (error) {
    if (!isTaken(error, "StoreDevice", "code")) throw error;
    throw new AppError("DEVICE_CODE_CONFLICT", "Ce code poste existe déjà pour ce magasin.");
  }
}

/** Revoking a device revokes its codes on this workstation only. Blocking its activation tells the cloud. */
export function setDeviceStatus(token: string, deviceId: string, to: z.input<typeof statusSchema>): StoreDeviceView {
  const session = requireAuth(token, "devices.manage");
  const { storeId } = session;
  const id = recordIdSchema.parse(deviceId);
  const status = statusSchema.parse(to);
  const db = getDatabaseClient();
  return transaction(() => {
    const device = loadDevice(storeId, id);
    // A device can be revoked even when its store is no longer active, but the other statuses need
    // an active store. Revoking touches the codes that are still ACTIVE. The rest keep their
    // status and date.
    if (status !== "REVOKED") loadActiveStore(storeId, "STORE_NOT_FOUND");
    else db.update("ActivationCode", { deviceId: id, status: "ACTIVE" }, { status, revokedAt: now() });
    // The state of the store is read for the audit entry, which records it next to the device as
    // it was before the change.
    const { active, deletedAt } = db.get("Store", { id: storeId });
    const after = db.updateOne("StoreDevice", { id }, { status });
    auditDevice(session, "status_changed", { ...device, store: { active, deletedAt } }, after);
    return getDeviceView(storeId, id);
  });
}

/**
 * The change ends up in the name of the action, as in `store_devices.created`. `before` is null
 * for a new device.
 */
function auditDevice({ storeId, userId }: SessionContext, change: string, before: unknown, after: Row<"StoreDevice">) {
  const action = `store_devices.${change}`;
  writeAuditLog({ storeId, userId, action, entityType: "StoreDevice", entityId: after.id, before, after });
}

/**
 * The store is part of the search, so a device of another store is reported like one that is
 * deleted or does not exist.
 */
export const loadDevice = (storeId: string, id: string, message = notFoundMessage): Row<"StoreDevice"> =>
  assertFound(getDatabaseClient().one("StoreDevice", { id, storeId, deletedAt: null }), message);

/**
 * No confirmed revocations are passed here. The summary returned after a save or a change of
 * status can therefore differ from the one in the list, which asks for them first.
 */
export const getDeviceView = (storeId: string, id: string): StoreDeviceView =>
  assertFound(readDeviceViews(storeId, [], id)[0], notFoundMessage);

/**
 * Without an id this reads the devices of the whole store that are not deleted. With one, the
 * result has one view or none.
 */
function readDeviceViews(storeId: string, confirmedRevokedIds: readonly string[], id?: string) {
  const devices = getDatabaseClient().many(
    "StoreDevice",
    { storeId, id: ifGiven(id), deletedAt: null },
    {
      orderBy: { status: "asc", name: "asc", id: "asc" },
      with: { store: true, role: true, user: true, activationCodes: true },
    },
  );
  return devices.map((device) => {
    // The two counts in the view differ in kind: `activationCodeCount` includes codes of any
    // status, while `activeActivationCodeCount` is the number that the summary finds available at
    // this moment.
    const activationSummary = summarizeActivation(device.activationCodes, confirmedRevokedIds, now());
    return {
      id: device.id,
      storeId,
      storeName: device.store.name,
      roleId: device.roleId,
      roleName: device.role?.name ?? null,
      userId: device.userId,
      userName: device.user?.fullName ?? null,
      name: device.name,
      code: device.code,
      // A newer workstation may have sent a value that this one does not know.
      type: typeSchema.catch("POS").parse(device.type),
      status: statusSchema.catch("PENDING").parse(device.status),
      cloudExternalId: device.cloudExternalId,
      lastSeenAt: device.lastSeenAt,
      lastSyncAt: device.lastSyncAt,
      notes: device.notes,
      syncStatus: device.syncStatus,
      createdAt: device.createdAt,
      updatedAt: device.updatedAt,
      deletedAt: device.deletedAt,
      activationCodeCount: device.activationCodes.length,
      activeActivationCodeCount: activationSummary.available,
      activationSummary,
    };
  });
}
