// Classifies a database file and verifies that it can be used as the live database.
import { lstatIfExists } from "../../runtime/files.ts";
import { type Connection, quoted, tableNames, withDatabase } from "../connection.ts";
import { schemaFingerprint, triggerFingerprint } from "./fingerprint.ts";
import { invalid, readJournal } from "./journal.ts";
import type { Migration } from "./packaged.ts";
import { releasedTriggers, structures } from "./released.ts";

export interface Classification {
  readonly kind: "new" | "journaled" | "legacy";
  readonly appliedCount: number;
}

// Several migration counts can share a fingerprint. The lowest count wins, so that data-only migrations still run.
const legacyFingerprints = new Map([...structures].reverse().map(([count, fingerprint]) => [fingerprint, count]));
// With fewer migrations than this, the journal is trusted without comparing the schema.
const firstCheckedCount = 52;

const nothingYet: Classification = { kind: "new", appliedCount: 0 };

export function classifyDatabase(databasePath: string, items: readonly Migration[]): Classification {
  const found = lstatIfExists(databasePath);
  if (!found) return nothingYet;
  if (!found.isFile()) throw new Error("Le chemin de base n’est pas un fichier régulier sûr.");
  if (found.size === 0) return nothingYet;
  return withDatabase(databasePath, (connection) => {
    assertDatabaseIntegrity(connection);
    if (tableNames(connection).length === 0) return nothingYet;
    const journaled = readJournal(connection, items);
    return journaled < 0 ? recognise(connection) : checkJournaled(connection, journaled);
  });
}

function checkJournaled(connection: Connection, appliedCount: number): Classification {
  if (appliedCount >= firstCheckedCount) assertStructure(connection, appliedCount);
  assertOwnTriggers(connection, appliedCount);
  return { kind: "journaled", appliedCount };
}

function recognise(connection: Connection): Classification {
  const fingerprint = schemaFingerprint(connection);
  const appliedCount = legacyFingerprints.get(fingerprint);
  if (appliedCount === undefined) throw new Error(`Base historique non reconnue (${fingerprint.slice(0, 12)}).`);
  assertOwnTriggers(connection, appliedCount);
  return { kind: "legacy", appliedCount };
}

const unknownStructure = () => new Error("L’empreinte structurelle finale diverge du schéma publié.");

function assertStructure(connection: Connection, appliedCount: number): void {
  if (schemaFingerprint(connection) !== structures.get(appliedCount)) throw unknownStructure();
}

/** A restored file can bring triggers that change what the shop writes, so they are read before the first write. */
function assertOwnTriggers(connection: Connection, appliedCount: number): void {
  const [, expected] = releasedTriggers.findLast(([count]) => count <= appliedCount) ?? [];
  if (triggerFingerprint(connection) !== expected) throw unknownStructure();
}

function assertDatabaseIntegrity(connection: Connection): void {
  if (connection.pragma("foreign_keys", { simple: true }) !== 1) {
    throw new Error("PRAGMA foreign_keys n’est pas activé.");
  }
  const findings = connection.pragma("integrity_check") as { integrity_check: string }[];
  if (findings.length !== 1 || findings[0]?.integrity_check.toLowerCase() !== "ok") {
    throw new Error("PRAGMA integrity_check a échoué.");
  }
  if ((connection.pragma("foreign_key_check") as object[]).length > 0) {
    throw new Error("PRAGMA foreign_key_check a détecté des violations.");
  }
}

export function verifyFinalDatabase(databasePath: string, items: readonly Migration[]): void {
  withDatabase(databasePath, assertDatabaseIntegrity);
  verifyCompleteness(databasePath, items);
}

/** Checks that all migrations are applied, that the schema is the expected one and that the seed rows exist. */
export function verifyCompleteness(databasePath: string, items: readonly Migration[]): void {
  withDatabase(databasePath, (connection) => {
    if (readJournal(connection, items) !== items.length) throw invalid("Le journal final est incomplet.");
    assertStructure(connection, items.length);
    assertOwnTriggers(connection, items.length);
    for (const table of ["Store", "Register", "CompanySettings", "User"]) {
      if (!connection.prepare(`SELECT 1 FROM ${quoted(table)} LIMIT 1`).get()) {
        throw new Error("Les invariants du seed ne sont pas satisfaits.");
      }
    }
  });
}

/** Moves every committed change into the main file, so that a copy of that file alone is complete. */
export function checkpointDatabase(databasePath: string): void {
  withDatabase(databasePath, (connection) => {
    const busy = connection.pragma("wal_checkpoint(TRUNCATE)", { simple: true });
    if (busy !== 0) throw Object.assign(new Error("database is locked"), { code: "SQLITE_BUSY" });
  });
}
