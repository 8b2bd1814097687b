// Initial setup: the first person at a new till becomes its root user. Until then nobody can sign in.

import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { fullNameSchema, passwordSchema, pinSchema, usernameSchema } from "../../../shared/access/user-rules.ts";
import { isEnrolmentUnfinished } from "../../../shared/cloud/enrolment-state.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is, oldestFirst } from "../../database/layer/index.ts";
import { getDesktop } from "../../desktop/desktop.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { findUserByUsername } from "../identity.ts";
import { resolveOperationalStore } from "../operational-store.ts";
import { findSuperAdminRoles } from "../roles/system-roles.ts";
import { hashSecret } from "../secrets.ts";
import { noPasswordFailures, noPinFailures } from "../session/lockout.ts";
import { writeGenericAuthAudit } from "../session/sign-in.ts";
import { rootPasswordsChecked } from "./initial-password.ts";

const initialSetupSchema = z.object({
  fullName: fullNameSchema,
  username: usernameSchema,
  password: passwordSchema.max(200),
  confirmPassword: z.string().min(1),
  pin: pinSchema.nullish(),
});

const cloudConnection = () => getDatabaseClient().one("CloudConnectionSettings", { id: "local" });

export async function getSetupStatus(): Promise<{ required: boolean }> {
  await rootPasswordsChecked();
  return { required: isSetupRequired() };
}

export function isSetupRequired(): boolean {
  const db = getDatabaseClient();
  const users = { storeId: resolveOperationalStore().id, active: true, deletedAt: null };
  const hasPassword = { passwordHash: is({ not: null }) };
  // An enrolled till has received its users from the cloud. Whether synchronisation is enabled is ignored on purpose:
  // otherwise, switching it off would let anybody at the till become the root user.
  const isEnrolled = cloudConnection()?.bootstrapState === "COMPLETE";
  const canSignIn = { or: [hasPassword, { pinHash: is({ not: null }) }] };
  if (isEnrolled && db.count("User", { ...users, isRootSuperAdmin: false, ...canSignIn }) > 0) {
    return false;
  }
  return db.count("User", { ...users, isRootSuperAdmin: true, ...hasPassword }) === 0;
}

export async function completeInitialSetup(payload: z.input<typeof initialSetupSchema>) {
  const { fullName, username, password, confirmPassword, pin } = initialSetupSchema.parse(payload);
  if (password !== confirmPassword) {
    refuse(
      "PASSWORD_CONFIRMATION_MISMATCH",
      "SETUP_PASSWORD_MISMATCH",
      "La confirmation du mot de passe ne correspond pas.",
    );
  }
  resolveRootAccount(username);
  const passwordHash = await hashSecret(password);
  const pinHash = pin ? await hashSecret(pin) : null;

  // Check again: another request may have finished the setup while the secrets were hashed.
  const { storeId, roleId, rootId } = resolveRootAccount(username);
  transaction(() => {
    const db = getDatabaseClient();
    const account = {
      roleId,
      username,
      fullName,
      passwordHash,
      pinHash,
      active: true,
      isRootSuperAdmin: true,
      ...noPasswordFailures,
      ...noPinFailures,
    };
    const { id } = rootId ? db.updateOne("User", { id: rootId }, account) : db.insert("User", { storeId, ...account });
    writeAuditLog({
      storeId,
      userId: id,
      action: "INITIAL_SUPER_ADMIN_SETUP_COMPLETED",
      entityType: "User",
      entityId: id,
      metadata: { username, pinConfigured: pinHash !== null },
    });
    keepFirstLanguage(storeId);
    abandonEnrolment();
  });
  return { ok: true as const };
}

/** A new till goes on in the language that was chosen on its first screen. */
export function keepFirstLanguage(storeId: string): void {
  getDatabaseClient().update("CompanySettings", { storeId }, { displayLanguage: getDesktop().shopLanguage() });
}

/** An attempt to join another shop that came to nothing would otherwise stop every later synchronisation. */
function abandonEnrolment(): void {
  if (!isEnrolmentUnfinished(cloudConnection())) return;
  const proposal = { apiUrl: null, deviceId: null, encryptedDeviceToken: null };
  const progress = { bootstrapState: "IDLE", bootstrapStartedAt: null, lastError: null } as const;
  getDatabaseClient().update("CloudConnectionSettings", { id: "local" }, { ...proposal, ...progress });
}

/** Once a till has taken its identity in another shop it may hold some of that shop's data, and must finish joining. */
function isHalfJoined(): boolean {
  const connection = cloudConnection();
  return isEnrolmentUnfinished(connection) && connection?.storeId !== null;
}

/** Returns the store, role and existing account for the root user. Throws if setup is not allowed. */
function resolveRootAccount(username: string) {
  if (isHalfJoined()) {
    throw new AppError(
      "CLOUD_ACTIVATION_RECOVERY_REQUIRED",
      "Une activation Cloud est en cours ou doit être reprise avant de créer un nouveau magasin.",
    );
  }
  if (!isSetupRequired()) {
    refuse("SETUP_NOT_REQUIRED", "SETUP_NOT_REQUIRED", "La première configuration est déjà terminée.");
  }
  const storeId = resolveOperationalStore().id;
  const isSuperAdmin = ({ isSuperAdminRole, name }: Row<"Role">) => isSuperAdminRole || name === "SUPER_ADMIN";
  const role = assertFound(findSuperAdminRoles().find(isSuperAdmin), "Rôle SUPER_ADMIN introuvable.");
  const root = getDatabaseClient().one(
    "User",
    { storeId, isRootSuperAdmin: true, deletedAt: null },
    { orderBy: oldestFirst },
  );
  const holder = findUserByUsername(username);
  if (holder && holder.id !== root?.id) {
    refuse("USERNAME_CONFLICT", "USERNAME_CONFLICT", "Ce nom utilisateur existe déjà.");
  }
  return { storeId, roleId: role.id, rootId: root?.id };
}

function refuse(reason: string, code: string, message: string): never {
  writeGenericAuthAudit("INITIAL_SUPER_ADMIN_SETUP_FAILED", { reason });
  throw new AppError(code, message);
}
