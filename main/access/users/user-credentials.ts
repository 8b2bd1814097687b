// Lets an administrator reset a user's password or PIN.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { passwordSchema, pinSchema } from "../../../shared/access/user-rules.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import type { UserWithRole } from "../identity.ts";
import { hashSecret } from "../secrets.ts";
import { noPasswordFailures, noPinFailures } from "../session/lockout.ts";
import { requireAuth, type SessionContext } from "../session/session.ts";
import { rootProtected } from "./user-changes.ts";
import { auditUser, loadStoreUser, loadUserDetail, parseUserInput, type UserDetail } from "./users.ts";

/**
 * The root is refused before the slow hashing starts. There is no check for one's own account, so
 * an administrator with this permission may reset their own password.
 */
export async function resetPassword(token: string, userId: string, newPassword: string): Promise<UserDetail> {
  const session = requireAuth(token, "users.reset_password");
  // Wrapping the value in an object gives a validation fault the field name `password`, which the
  // form needs to show it in the right place.
  const { password } = parseUserInput(z.object({ password: passwordSchema }), { password: newPassword });
  const user = loadStoreUser(session, userId);
  refuseForRoot(session, user, "USER_PASSWORD_RESET_DENIED");
  const passwordHash = await hashSecret(password);
  return writeCredential(session, user, "USER_PASSWORD_RESET", { passwordHash, ...noPasswordFailures });
}

/**
 * The parsed PIN is hashed, not the one received: " 2468 " is stored as the hash of "2468".
 * Clearing the PIN failures also ends a running lock.
 */
export async function resetPin(token: string, userId: string, newPin: string): Promise<UserDetail> {
  const session = requireAuth(token, "users.reset_pin");
  const { pin } = parseUserInput(z.object({ pin: pinSchema }), { pin: newPin });
  const user = loadStoreUser(session, userId);
  refuseForRoot(session, user, "USER_PIN_RESET_DENIED");
  const pinHash = await hashSecret(pin);
  return writeCredential(session, user, "USER_PIN_RESET", { pinHash, ...noPinFailures });
}

/**
 * The refused attempt is recorded before the error is thrown. No transaction surrounds the two
 * here, so the throw does not undo the entry.
 */
function refuseForRoot(session: SessionContext, { id, username, isRootSuperAdmin }: UserWithRole, action: string) {
  if (!isRootSuperAdmin) return;
  const refusal = rootProtected();
  auditUser(session, id, action, { metadata: { username, reason: refusal.code } });
  throw refusal;
}

function writeCredential(
  session: SessionContext,
  { id }: UserWithRole,
  action: "USER_PASSWORD_RESET" | "USER_PIN_RESET",
  changes: Partial<Row<"User">>,
): UserDetail {
  // Only the given credential and its own counters change: a new PIN leaves the password and its
  // failures alone. The audit entry names the action without any value.
  transaction(() => {
    getDatabaseClient().update("User", { id }, changes);
    auditUser(session, id, action);
  });
  return loadUserDetail(session, id);
}
