// Listing and revoking activation codes. Only the cloud knows whether a code was used.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { ifGiven, newestFirst } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { activationCodeListPermissions, requireAnyAuth } from "../permissions.ts";
import { type CodeRow, effectiveActivationStatus, isUsed } from "./code-rules.ts";
import { refreshStatusesIfPossible } from "./grant-statuses.ts";
import { revokeCloudActivationGrant } from "./grants.ts";

/**
 * The text is trimmed before its length is checked, so an id made of spaces is refused as empty.
 */
export const recordIdSchema = z.string().trim().min(1).max(120);

const notFoundMessage = "Code d'activation introuvable.";

/**
 * Derived from the reader below, so a field added there becomes part of what every caller
 * receives.
 */
export type ActivationCodeView = ReturnType<typeof readCodeViews>[number];

export async function listActivationCodes(token: string): Promise<ActivationCodeView[]> {
  const { storeId } = requireAnyAuth(token, activationCodeListPermissions);
  // Only codes stored as ACTIVE are asked about. The refresh writes to the database and must end
  // before the views are read; when it fails, the list shows what is stored.
  await refreshStatusesIfPossible(getDatabaseClient().many("ActivationCode", { storeId, status: "ACTIVE" }));
  return readCodeViews(storeId);
}

export async function revokeActivationCode(token: string, codeId: string): Promise<ActivationCodeView> {
  const session = requireAuth(token, "activation_codes.manage");
  return revokeCode(session, recordIdSchema.parse(codeId));
}

/** The code counts as revoked only once the cloud has confirmed it. */
export async function revokeCode({ storeId, userId }: SessionContext, id: string): Promise<ActivationCodeView> {
  // The code is loaded first so that an unknown or used one is refused without a request. The
  // request stays outside the transaction, which opens only once the cloud has agreed.
  await revokeCloudActivationGrant(loadUnusedCode(storeId, id).codeHash, storeId);
  return transaction(() => {
    // Read again: a listing may have learnt meanwhile that the code was used.
    const { revokedAt } = loadUnusedCode(storeId, id);
    const before = getCodeView(storeId, id);
    // A time that a refresh stored in the meantime is kept, so revoking twice does not move the
    // date.
    getDatabaseClient().update("ActivationCode", { id }, { status: "REVOKED", revokedAt: revokedAt ?? now() });
    const after = getCodeView(storeId, id);
    const entity = { entityType: "ActivationCode", entityId: id };
    writeAuditLog({ storeId, userId, action: "activation_codes.revoked", ...entity, before, after });
    return after;
  });
}

/**
 * The store is part of the search, so a code of another store is reported as not found.
 */
function loadUnusedCode(storeId: string, id: string): CodeRow {
  const code = assertFound(getDatabaseClient().one("ActivationCode", { id, storeId }), notFoundMessage);
  if (isUsed(code)) throw new AppError("ACTIVATION_CODE_USED", "Un code déjà utilisé ne peut pas être révoqué.");
  return code;
}

export const getCodeView = (storeId: string, id: string): ActivationCodeView =>
  assertFound(readCodeViews(storeId, id)[0], notFoundMessage);

/** Newest first. The digest never leaves the service. */
function readCodeViews(storeId: string, id?: string) {
  const db = getDatabaseClient();
  const storeName = db.get("Store", { id: storeId }).name;
  const codes = db.many(
    "ActivationCode",
    { storeId, id: ifGiven(id) },
    { orderBy: newestFirst, with: { device: true, role: true, user: true, createdBy: true } },
  );
  // The fields are listed one by one, so a new column stays private until it is added here. The
  // status is worked out: a row stored as ACTIVE whose expiry has passed is shown as EXPIRED.
  return codes.map((code) => ({
    id: code.id,
    storeId,
    storeName,
    deviceId: code.deviceId,
    deviceName: code.device.name,
    roleId: code.roleId,
    roleName: code.role?.name ?? null,
    userId: code.userId,
    userName: code.user?.fullName ?? null,
    codePreview: code.codePreview,
    status: effectiveActivationStatus(code, now()),
    expiresAt: code.expiresAt,
    usedAt: code.usedAt,
    revokedAt: code.revokedAt,
    createdByUserId: code.createdByUserId,
    createdByUserName: code.createdBy?.fullName ?? null,
    syncStatus: code.syncStatus,
    createdAt: code.createdAt,
    updatedAt: code.updatedAt,
  }));
}
