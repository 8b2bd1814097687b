// Run it after adding a migration: records the digest of each migration and the resulting schema fingerprints.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import Sqlite from "better-sqlite3";
import { schemaFingerprint, triggerFingerprint } from "../main/database/migration/fingerprint.ts";
import { sha256 } from "../main/database/migration/packaged.ts";

const root = path.resolve(import.meta.dirname, "..");
const folder = path.join(root, "schema/migrations");
/**
 * Structures are recorded only after these numbers of migrations. With 54 migrations that makes
 * five entries: 33, 37, 52, 53 and 54.
 */
const isRecognised = (count: number) => count === 33 || count === 37 || count >= 52;

const connection = new Sqlite(":memory:");
/**
 * The sorted folder names decide the order in which the migrations run and are listed, so a new
 * one must sort after all the others.
 */
const names = readdirSync(folder).sort();
const digests: string[] = [];
const structures: string[] = [];
const triggers: string[] = [];
let lastTriggers = "";
/**
 * Adds an entry only when the triggers differ from the last ones, so an entry holds until the
 * count of the next.
 */
function recordTriggers(count: number) {
  const found = triggerFingerprint(connection);
  if (found !== lastTriggers) triggers.push(`  [${count}, "${found}"],\n`);
  lastTriggers = found;
}
recordTriggers(0);
for (const [index, name] of names.entries()) {
  // Read as bytes, so that the digest covers the file exactly as it is on disk; only exec gets
  // decoded text.
  const sql = readFileSync(path.join(folder, name, "migration.sql"));
  connection.exec(sql.toString());
  digests.push(`  ["${name}", "${sha256(sql)}"],\n`);
  if (isRecognised(index + 1)) structures.push(`  [${index + 1}, "${schemaFingerprint(connection)}"],\n`);
  recordTriggers(index + 1);
}

// Reached only after each migration has run without an error, so a failing one leaves the existing
// file as it was.
writeFileSync(
  path.join(root, "main/database/migration/released.ts"),
  `// Written by scripts/record-migrations.ts. A migration that shops have had never changes again.

/** Every migration in its order, with the SHA-256 of its SQL. */
// biome-ignore format: one a line
export const expectedMigrations: readonly (readonly [name: string, checksum: string])[] = [
${digests.join("")}];

/** The fingerprints by which a database is recognised after so many migrations. */
export const structures: ReadonlyMap<number, string> = new Map([
${structures.join("")}]);

/** The fingerprints of the triggers, each with the number of migrations from which on a database holds them. */
export const releasedTriggers: readonly (readonly [count: number, fingerprint: string])[] = [
${triggers.join("")}];
`,
);
console.log(`${names.length} migrations, ${structures.length} structures.`);
