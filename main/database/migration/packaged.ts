// Lists the packaged migrations and checks them against the recorded list.
import { createHash } from "node:crypto";
import { readdirSync, readFileSync, realpathSync } from "node:fs";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { isInside, lstatIfExists } from "../../runtime/files.ts";
import { expectedMigrations } from "./released.ts";

export interface Migration {
  readonly name: string;
  /**
   * SHA-256 of the bytes of migration.sql, in hex. readJournal compares it with the journal, so
   * editing a released migration would make existing databases fail.
   */
  readonly checksum: string;
  readonly sqlPath: string;
}
export interface PackagedMigrations {
  readonly root: string;
  readonly schemaPath: string;
  readonly items: readonly Migration[];
}

const packagedFolder = fileURLToPath(new URL("../../../schema/migrations", import.meta.url));
/**
 * The fixed 14 digits make a plain text sort follow the numbers, and as no comma is allowed, the
 * joined lists below can't match by accident.
 */
const migrationNamePattern = /^\d{14}_[a-z0-9_]+$/;

export const sha256 = (content: Buffer | string): string => createHash("sha256").update(content).digest("hex");

export function readPackagedMigrations(folder: string = packagedFolder): PackagedMigrations {
  if (!lstatIfExists(folder)?.isDirectory()) throw new Error("Dossier des migrations introuvable.");
  // Resolved once, so that the real path of each migration folder is compared with a real root.
  const root = realpathSync(folder);
  const entries = readdirSync(root, { withFileTypes: true });
  if (entries.some((entry) => entry.isSymbolicLink())) throw new Error("Lien symbolique interdit dans les migrations.");
  // Files beside the folders are ignored. The sort is needed because the order of a directory
  // listing is not guaranteed.
  const names = entries.flatMap((entry) => (entry.isDirectory() ? [entry.name] : [])).sort();
  if (!names.every((name) => migrationNamePattern.test(name))) throw new Error("Nom de migration non conforme.");
  // Compares names and order at once, so a missing, extra or misplaced migration fails here before
  // any SQL is read.
  if (names.join() !== expectedMigrations.map(([name]) => name).join()) {
    throw new Error("Inventaire de migrations incomplet, supplémentaire ou désordonné.");
  }

  const items = expectedMigrations.map(([name, checksum]) => {
    assertPathInDirectory(realpathSync(path.join(root, name)), root);
    const sqlPath = path.join(root, name, "migration.sql");
    if (!isFilledFile(sqlPath)) throw new Error(`Migration absente, vide ou non régulière: ${name}`);
    if (sha256(readFileSync(sqlPath)) !== checksum) throw new Error(`Checksum de migration divergent: ${name}`);
    return { name, checksum, sqlPath };
  });

  // The schema file is expected next to the migrations folder, not in it.
  const schemaPath = path.join(path.dirname(root), "tables.ts");
  if (!isFilledFile(schemaPath)) throw new Error("Schéma de la base absent ou non sûr.");
  return { root, schemaPath, items };
}

export function assertPathInDirectory(candidate: string, directory: string): void {
  if (!isInside(candidate, directory)) throw new Error("Chemin de migration non sûr.");
}

/**
 * An empty file would run as a migration that does nothing, so it counts as absent.
 */
function isFilledFile(file: string): boolean {
  const found = lstatIfExists(file);
  return found?.isFile() === true && found.size > 0;
}
