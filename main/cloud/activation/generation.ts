// A new code lets one workstation join the store. It is shown once, and stored only as a digest and a preview.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { forbidden, resolveUserPermissionKeys } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { prepareCloudStoreBootstrap } from "../snapshot/publication.ts";
import {
  buildActivationCode,
  buildActivationDeviceCode,
  type CodeRow,
  grantCapabilities,
  hashActivationCode,
  previewActivationCode,
} from "./code-rules.ts";
import { getCodeView, recordIdSchema } from "./codes.ts";
import { publishCloudActivationGrant, revokeCloudActivationGrant } from "./grants.ts";
import { type ActivationTarget, loadActivationTarget } from "./targets.ts";

/**
 * A missing or null expiry means that the code has none, while an empty text is refused. Whether
 * the text is a date is checked later, with an error of its own.
 */
const generateActivationCodeSchema = z.object({
  userId: recordIdSchema,
  expiresAt: z.string().trim().min(1).nullish(),
});

/**
 * The order limits what a failure can leave behind: permissions, expiry and target are checked
 * before the cloud is asked, the store is published before any code exists, and the grant goes out
 * last. From then on, a failure withdraws the code.
 */
export async function generateActivationCode(token: string, input: z.input<typeof generateActivationCodeSchema>) {
  const session = requireAuth(token, "activation_codes.manage");
  if (!can(session, "users.read")) throw forbidden();
  const { storeId } = session;
  const { userId, ...typed } = generateActivationCodeSchema.parse(input);
  const expiresAt = typed.expiresAt ? parseExpiry(typed.expiresAt) : null;
  // Loading the target here refuses an unsuitable user early, and the transaction keeps the
  // clean-up and its audit entry together.
  transaction(() => deleteOrphanedActivationDevices(session, loadActivationTarget(storeId, userId).user));

  // The grant carries the id of this snapshot, so it has to exist first.
  const { bootstrapSnapshotId } = await prepareCloudStoreBootstrap(session.userId, storeId);
  // The target is checked again, since publishing the store can take minutes.
  const { code, plainCode, grant } = transaction(() =>
    createCode(session, loadActivationTarget(storeId, userId), expiresAt),
  );
  try {
    const { deviceCapabilities, ...identity } = grant;
    await publishCloudActivationGrant({ ...identity, bootstrapSnapshotId, deviceCapabilities });
    // Inside the `try` on purpose: if this update fails, the published grant is withdrawn as well.
    getDatabaseClient().updateOne("ActivationCode", { id: code.id }, { syncStatus: "SYNCED" });
  } catch (error) {
    // Awaited before the error goes on, so the caller learns of the failure once the clean-up is
    // over.
    await withdrawCode(code);
    throw error;
  }
  return { activationCode: getCodeView(storeId, code.id), plainCode };
}

function parseExpiry(text: string): Date {
  const expiresAt = new Date(text);
  if (Number.isNaN(expiresAt.getTime())) throw new AppError("ACTIVATION_EXPIRY_INVALID", "Date d’expiration invalide.");
  // An expiry equal to the present moment is refused too, since such a code would already count as
  // expired.
  if (expiresAt <= now()) throw new AppError("ACTIVATION_EXPIRY_PAST", "La date d’expiration doit être future.");
  return expiresAt;
}

/** These values mark a device as made for a code, and not recorded by an administrator. */
const activationDeviceOf = ({ id, storeId, username }: Row<"User">) =>
  ({ storeId, userId: id, type: "POS", status: "PENDING", notes: `Activation générée pour ${username}` }) as const;

/** Removes the devices that earlier attempts left without a code. */
function deleteOrphanedActivationDevices({ storeId, userId }: SessionContext, user: Row<"User">): void {
  const db = getDatabaseClient();
  const unshared = { cloudExternalId: null, syncStatus: "LOCAL_PENDING", deletedAt: null } as const;
  // The columns alone do not tell a leftover from a device recorded by hand with the same values,
  // so the code must also begin with "ACT-" and no activation code may point to the device.
  const deviceIds = db
    .many("StoreDevice", { ...activationDeviceOf(user), ...unshared }, { with: { activationCodes: true } })
    .filter(({ code, activationCodes }) => code.startsWith("ACT-") && activationCodes.length === 0)
    .map(({ id }) => id);
  // Without orphans there is no audit entry either.
  if (deviceIds.length === 0) return;
  const metadata = { deviceIds, count: db.delete("StoreDevice", { id: is({ in: deviceIds }) }) };
  const action = "activation_devices.orphans_cleaned";
  writeAuditLog({ storeId, userId, action, entityType: "User", entityId: user.id, metadata });
}

/**
 * Must run inside the caller's transaction: the device, the code and the audit entry are stored
 * together or not at all.
 */
function createCode(session: SessionContext, { store, user, role }: ActivationTarget, expiresAt: Date | null) {
  const db = getDatabaseClient();
  const storeId = store.id;
  const device = createActivationDevice(user);
  // Plain codes are not stored, so a drawn code can only be compared with earlier ones by its
  // digest.
  const plainCode = drawUnused(
    () => buildActivationCode(store.code),
    (drawn) => db.count("ActivationCode", { codeHash: hashActivationCode(drawn) }) > 0,
  );
  if (!plainCode) {
    throw new AppError("ACTIVATION_CODE_GENERATION_FAILED", "Impossible de générer un code d'activation unique.");
  }
  const codeHash = hashActivationCode(plainCode);
  const codePreview = previewActivationCode(plainCode);
  // Shared by the row and the audit entry, so the digest is kept out of it and never reaches the
  // log.
  const shown = { codePreview, deviceId: device.id, userId: user.id, roleId: role.id };
  const code = db.insert("ActivationCode", { storeId, codeHash, ...shown, expiresAt, createdByUserId: session.userId });
  writeAuditLog({
    storeId,
    userId: session.userId,
    action: "activation_codes.generated",
    entityType: "ActivationCode",
    entityId: code.id,
    after: { id: code.id, ...shown },
  });
  // The cloud is given this till's own ids as external ids, and capabilities worked out from the
  // role as it is now.
  const grant = {
    codeHash,
    codePreview,
    targetDeviceExternalId: device.id,
    targetDeviceName: device.name,
    assignedUserExternalId: user.id,
    assignedRoleExternalId: role.id,
    expiresAt,
    deviceCapabilities: grantCapabilities(resolveUserPermissionKeys({ ...user, role })),
  };
  return { code, plainCode, grant };
}

function createActivationDevice(user: Row<"User">): Row<"StoreDevice"> {
  const db = getDatabaseClient();
  const code = drawUnused(
    () => buildActivationDeviceCode(user.username),
    (drawn) => db.count("StoreDevice", { storeId: user.storeId, code: drawn }) > 0,
  );
  if (!code) throw new AppError("DEVICE_CODE_GENERATION_FAILED", "Impossible de générer un code poste unique.");
  // A blank full name gives way to the username. The limit of 120 includes the 13 characters of
  // the prefix, which leaves 107 for the name.
  const name = `Activation - ${user.fullName.trim() || user.username}`.slice(0, 120);
  return db.insert("StoreDevice", { ...activationDeviceOf(user), roleId: user.roleId, name, code });
}

/** Draws five times before it gives up. */
const drawUnused = (draw: () => string, isTaken: (drawn: string) => boolean): string | undefined =>
  Array.from({ length: 5 }, draw).find((drawn) => !isTaken(drawn));

/** Nobody has seen the code, but the cloud may have accepted its grant before the reply was lost. */
async function withdrawCode({ id, storeId, deviceId, codeHash }: CodeRow): Promise<void> {
  // A failed revocation is ignored, so that the local rows are still removed and the caller gets
  // the error that started the withdrawal.
  await revokeCloudActivationGrant(codeHash, storeId).catch(() => {});
  const db = getDatabaseClient();
  transaction(() => {
    db.delete("ActivationCode", { id });
    // The code is deleted before this count, so only other codes can keep the device. The deletion
    // below also spares a device that is no longer pending or that the cloud already knows.
    if (db.count("ActivationCode", { deviceId }) > 0) return;
    db.delete("StoreDevice", { id: deviceId, status: "PENDING", cloudExternalId: null });
  });
}
