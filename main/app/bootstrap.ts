import { type MigrationResult, migrateDatabase } from "../database/migration/migrate.ts";
import { seedDatabase } from "./seed.ts";

/** The only way to a usable database: created or brought up to date, filled, and verified. */
export const bootstrapDatabase = (): Promise<MigrationResult> => migrateDatabase({ seed: seedDatabase });
