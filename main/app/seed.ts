import { ensureSeedData } from "../access/first-run-seed.ts";
import { ensureAuthorizationCatalog } from "../access/roles/system-roles.ts";
import { withDatabaseClient } from "../database/client.ts";
import { ensureTrainingSeedData } from "../training/seed.ts";

/** Fills the file with what no shop can do without. What is there already stays. */
export async function seedDatabase(databasePath: string): Promise<void> {
  await withDatabaseClient(databasePath, async () => {
    ensureAuthorizationCatalog();
    await ensureSeedData();
    await ensureTrainingSeedData();
  });
}
