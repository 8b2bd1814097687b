import { ensureSeedData } from "../access/first-run-seed.ts";
import { ensureAuthorizationCatalog } from "../access/system-roles.ts";
import { ensureTrainingSeedData } from "../reports/training/seed.ts";
import { withDatabaseClient } from "./client.ts";

/** Fills the file with what no shop can do without. What is there already stays. */
export async function seedDatabase(databasePath: string): Promise<void> {
  await withDatabaseClient(databasePath, async () => {
    ensureAuthorizationCatalog();
    await ensureSeedData();
    await ensureTrainingSeedData();
  });
}
