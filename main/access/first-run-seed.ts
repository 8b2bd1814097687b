/*
 * Fills a database that has no users with what the shop needs to start, and leaves one with users
 * alone. The password is chosen and hashed first; then the records and the log entry about them
 * are written in one transaction, so a failure leaves no half-made shop behind.
 */
import type { Row } from "../../schema/tables.ts";
import { placeholderAddress } from "../../shared/settings/settings.ts";
import { getDatabaseClient, transaction } from "../database/client.ts";
import { resolveOperationalStore } from "./operational-store.ts";
import { findSuperAdminRoles } from "./roles/system-roles.ts";
import { hashSecret } from "./secrets.ts";
import { chooseInitialPassword } from "./users/initial-password.ts";

const registerCode = "REG-001";

/** Creates the store, register, settings and root user in a database that has no user yet. */
export async function ensureSeedData(): Promise<void> {
  if (getDatabaseClient().count("User") > 0) return;
  const { password, mode } = chooseInitialPassword();
  // Hashing is awaited here because the transaction's callback is synchronous and can't wait for
  // it.
  const passwordHash = password && (await hashSecret(password));
  transaction(() => {
    const db = getDatabaseClient();
    // A database without users may already have a store, which is then used instead of a second
    // one.
    const store = db.count("Store") === 0 ? createStore() : resolveOperationalStore();
    db.insertOrKeep("Register", { storeId: store.id, code: registerCode, name: "Caisse principale" });
    db.insertOrKeep("CompanySettings", {
      storeId: store.id,
      companyName: "Ma boutique",
      address: placeholderAddress,
      phone: "",
      receiptFooterMessage: "Merci de votre achat.",
    });
    const root = db.insert("User", {
      storeId: store.id,
      roleId: findSuperAdminRoles()[0]?.id,
      username: "admin",
      fullName: "Super Admin",
      passwordHash,
      isRootSuperAdmin: true,
    });
    recordSeed(store, root, mode);
  });
}

function createStore() {
  return getDatabaseClient().insert("Store", {
    code: "MAIN",
    name: "Boutique principale",
    address: placeholderAddress,
    phone: "",
  });
}

/**
 * Records how the shop was set up, including the way the password was chosen but not the password
 * itself.
 */
function recordSeed(store: Row<"Store">, root: Row<"User">, initialPasswordMode: string): void {
  const metadata = {
    defaultUser: root.username,
    defaultStore: store.code,
    defaultRegister: registerCode,
    initialPasswordMode,
  };
  const db = getDatabaseClient();
  const entry = { action: "seed.initialized", entityType: "System", entityId: store.id };
  // The same `entry` serves the check and the insert, so a store gets this record once.
  if (db.count("AuditLog", { storeId: store.id, ...entry }) > 0) return;
  // `writeAuditLog` is bypassed because it would redact the password mode as if it were a password.
  db.insert("AuditLog", { storeId: store.id, userId: root.id, ...entry, metadata: JSON.stringify(metadata) });
}
