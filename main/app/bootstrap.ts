import { type MigrationResult, migrateDatabase } from "../database/migration/migrate.ts";
import { seedDatabase } from "./seed.ts";

/** Creates or migrates the database, seeds it and verifies it. Nothing may use the database before this. */
export const bootstrapDatabase = (): Promise<MigrationResult> => migrateDatabase({ seed: seedDatabase });
