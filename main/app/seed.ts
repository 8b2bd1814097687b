import { ensureSeedData } from "../access/first-run-seed.ts";
import { ensureAuthorizationCatalog } from "../access/roles/system-roles.ts";
import { withDatabaseClient } from "../database/client.ts";
import { ensureTrainingSeedData } from "../training/seed.ts";

/** Inserts the rows that every shop needs. Existing rows are kept. */
export async function seedDatabase(databasePath: string): Promise<void> {
  await withDatabaseClient(databasePath, async () => {
    ensureAuthorizationCatalog();
    await ensureSeedData();
    await ensureTrainingSeedData();
  });
}
