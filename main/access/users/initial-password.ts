// Chooses the root user's first password, and disables the development password in production.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { buildSetting } from "../../runtime/build-settings.ts";
import { isPackagedRun, isTrainingMode } from "../../runtime/profile.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { secretMatches } from "../secrets.ts";
import { noPasswordFailures } from "../session/lockout.ts";

const developmentPassword = () => buildSetting("development_password");

const isDevelopmentRun = () => !isPackagedRun() && process.env.NODE_ENV !== "production";

export interface InitialPassword {
  /** Null when the initial setup has to ask for a password. */
  password: string | null;
  mode: "env" | "development-default" | "disabled";
}

export function chooseInitialPassword(): InitialPassword {
  const given = process.env.ORVELA_POS_INITIAL_ADMIN_PASSWORD?.trim();
  const known = developmentPassword();
  if (given && (isDevelopmentRun() || given !== known)) return { password: given, mode: "env" };
  if (isDevelopmentRun()) return { password: known, mode: "development-default" };
  return { password: null, mode: "disabled" };
}

let rootPasswordCheck = Promise.resolve();

/** Comparing hashes is slow, so the check runs in the background while the window opens. Sign-in waits for it. */
export function startRootPasswordCheck(): void {
  rootPasswordCheck = disableKnownDefaultRootPasswordInProduction();
  // Callers of `rootPasswordsChecked` receive the failure.
  rootPasswordCheck.catch(() => {});
}

export const rootPasswordsChecked = (): Promise<void> => rootPasswordCheck;

/** A database copied from a development run must not keep the publicly known password. */
export async function disableKnownDefaultRootPasswordInProduction(): Promise<void> {
  if (isDevelopmentRun() || isTrainingMode()) return;
  const known = developmentPassword();
  const roots = getDatabaseClient().many("User", { isRootSuperAdmin: true, passwordHash: is({ not: null }) });
  await Promise.all(
    roots.map(async (root) => {
      if (await secretMatches(known, root.passwordHash)) disablePassword(root);
    }),
  );
}

function disablePassword({ id, storeId, username }: { id: string; storeId: string; username: string }): void {
  transaction(() => {
    getDatabaseClient().update("User", { id }, { passwordHash: null, ...noPasswordFailures });
    writeAuditLog({
      storeId,
      action: "ROOT_DEFAULT_PASSWORD_DISABLED",
      entityType: "User",
      entityId: id,
      metadata: { username, reason: "KNOWN_DEFAULT_PASSWORD" },
    });
  });
}
