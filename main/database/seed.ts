import { getDatabaseClient, transaction, withDatabaseClient } from "./client.ts";

/** Fills the file with what no shop can do without. What is there already stays. */
export async function seedDatabase(databasePath: string): Promise<void> {
  await withDatabaseClient(databasePath, () => transaction(ensureShop));
}

function ensureShop(): void {
  const db = getDatabaseClient();
  if (db.count("User") > 0) return;
  const { id: storeId } = db.insert("Store", { code: "MAIN", name: "Boutique principale" });
  db.insert("Register", { storeId, code: "REG-001", name: "Caisse principale" });
  db.insert("CompanySettings", { storeId, companyName: "Boutique principale" });
  db.insert("User", { storeId, username: "admin", fullName: "Super Admin", isRootSuperAdmin: true });
}
