/*
 * Puts the cashier, the supervisor and the trainer of the training shop back into a known state.
 * The hashing is asynchronous and comes first, so that `ensureTrainingAccounts` can write
 * everything synchronously with the finished hashes. The trainer is set on the existing root user,
 * and the other two are created or reset by their username.
 */
import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import { trainingAccounts, trainingPassword } from "../../shared/training/accounts.ts";
import { systemRoleTemplates } from "../access/roles/role-templates.ts";
import { reconcileRolePermissions } from "../access/roles/system-roles.ts";
import { hashSecret } from "../access/secrets.ts";
import { noPasswordFailures, noPinFailures } from "../access/session/lockout.ts";
import { getDatabaseClient } from "../database/client.ts";
import { is, oldestFirst } from "../database/layer/index.ts";
import { trainingLocal } from "./dataset.ts";

type Account = keyof typeof trainingAccounts;
export type TrainingSecrets = Record<Account, { passwordHash: string; pinHash: string }>;

/** Call it before the transaction that writes the accounts. */
export async function hashTrainingSecrets(): Promise<TrainingSecrets> {
  // The accounts share one password, which is hashed once, but each has the hash of its own PIN.
  const [passwordHash, cashier, supervisor, trainer] = await Promise.all([
    hashSecret(trainingPassword),
    hashSecret(trainingAccounts.cashier.pin),
    hashSecret(trainingAccounts.supervisor.pin),
    hashSecret(trainingAccounts.trainer.pin),
  ]);
  return {
    cashier: { passwordHash, pinHash: cashier },
    supervisor: { passwordHash, pinHash: supervisor },
    trainer: { passwordHash, pinHash: trainer },
  };
}

/** Resets the training accounts at each start, whatever trainees did to them. */
export function ensureTrainingAccounts(storeId: string, secrets: TrainingSecrets) {
  // Has to come before the other accounts. If trainees gave the root user the cashier's username,
  // the upsert below would find it by that name and turn it into the cashier.
  const trainerId = ensureTrainer(secrets.trainer);
  const db = getDatabaseClient();
  const ensureAccount = (name: "cashier" | "supervisor", id: string, fullName: string, roleId: string) => {
    // Serves both to create and to update, so an existing account gets back its name, role,
    // password and PIN, and a deleted one is restored.
    const account = { storeId, fullName, roleId, deletedAt: null, ...secrets[name], ...fresh };
    // If an earlier account was renamed, it still holds the fixed id.
    const freeId = db.count("User", { id }) === 0 ? id : undefined;
    const { username } = trainingAccounts[name];
    // The id is given only on creation: an account that is found by its username keeps the id it
    // has, and that is the one returned.
    return db.upsert("User", ["username"], { id: freeId, username, ...account }, account).id;
  };
  const cashierId = ensureAccount(
    "cashier",
    "training-user-cashier",
    "Camille Démonstration",
    ensureTrainingCashierRole(),
  );
  ensureAccount("supervisor", "training-user-manager", "Sacha Démonstration", db.get("Role", { name: "MANAGER" }).id);
  return { cashierId, trainerId };
}

/**
 * Spread last into all three accounts, so that a trainee who was locked out or deactivated can
 * sign in again.
 */
const fresh = { active: true, ...noPasswordFailures, ...noPinFailures, ...trainingLocal } as const;

/** The trainer is the root user. */
function ensureTrainer(secrets: TrainingSecrets["trainer"]): string {
  const db = getDatabaseClient();
  // Taking the oldest makes the choice the same at each start, even if there are several root
  // users.
  const root = db.get("User", { isRootSuperAdmin: true }, { orderBy: oldestFirst });
  const roleId = db.get("Role", { isSuperAdminRole: true }, { orderBy: oldestFirst }).id;
  const { username } = trainingAccounts.trainer;
  // Trainees may have renamed the trainer and given the name to another user.
  for (const { id } of db.many("User", { username, id: is({ not: root.id }) })) {
    // The id at the end keeps the new name distinct. This has to precede the update of the root
    // user, which takes the name.
    db.update("User", { id }, { username: `${username}-${id}` });
  }
  const trainer = { username, fullName: "Formateur Orvela POS", roleId, ...secrets, ...fresh };
  db.update("User", { id: root.id }, trainer);
  return root.id;
}

/** The training cashier may also sell on credit and take returns. */
const cashierKeys: readonly PermissionKey[] = [
  ...systemRoleTemplates.CASHIER,
  "payments.credit",
  "payments.loyalty",
  "payments.refund",
  "cash_session.view_difference",
  "returns.read",
  "returns.create",
  "returns.partial",
  "returns.full",
];

/**
 * The role is found by its name, and its description and flags are put back each time, as are its
 * permissions from `cashierKeys`.
 */
function ensureTrainingCashierRole(): string {
  const role = { description: "Caissier du profil de formation", active: true, isProtected: true };
  const { id } = getDatabaseClient().upsert("Role", ["name"], { name: "TRAINING_CASHIER", ...role }, role);
  reconcileRolePermissions(id, cashierKeys);
  return id;
}
