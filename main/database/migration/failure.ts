/*
 * Turns whatever stopped a migration into one kind of error with a code from a fixed list. The
 * code is found by matching patterns against the text of the failure, then the failure is logged,
 * and the new error carries it as its cause. Some patterns rest on the wording of messages thrown
 * in checks.ts, so rewording one there can change the code that comes out here.
 */
import path from "node:path";
import { storageErrorCodes } from "../../runtime/storage-trouble.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";

export type MigrationFailureCode =
  | "DATABASE_MIGRATION_LOCKED"
  | "DATABASE_READ_ONLY"
  | "DATABASE_DISK_FULL"
  | "DATABASE_LOCKED"
  | "DATABASE_CORRUPT"
  | "DATABASE_SCHEMA_UNKNOWN"
  | "DATABASE_JOURNAL_INVALID"
  | "DATABASE_MIGRATION_FAILED";

/** The database can't be used; support finds the reason in the log under the correlation id. */
export class DatabaseMigrationError extends Error {
  readonly code: MigrationFailureCode;
  readonly correlationId: string;
  /**
   * A bare file name without its folder, or null if there is no recovery copy.
   */
  readonly recoveryFileName: string | null;

  constructor(
    code: MigrationFailureCode,
    message: string,
    correlationId: string,
    { recoveryFileName = null, cause }: { recoveryFileName?: string | null; cause?: unknown } = {},
  ) {
    super(message, { cause });
    this.name = "DatabaseMigrationError";
    this.code = code;
    this.correlationId = correlationId;
    this.recoveryFileName = recoveryFileName;
  }
}

// The first pattern that matches the error's code and message wins.
const kinds: [MigrationFailureCode, RegExp][] = [
  ["DATABASE_READ_ONLY", storageErrorCodes.forbidden],
  ["DATABASE_DISK_FULL", storageErrorCodes.full],
  ["DATABASE_LOCKED", storageErrorCodes.locked],
  ["DATABASE_LOCKED", /database is locked|operations timed out/i],
  ["DATABASE_CORRUPT", /integrity_check|malformed|not a database/i],
  ["DATABASE_SCHEMA_UNKNOWN", /historique non reconnue|empreinte structurelle/i],
  ["DATABASE_JOURNAL_INVALID", storageErrorCodes.newer],
  ["DATABASE_JOURNAL_INVALID", /^DATABASE_JOURNAL_INVALID|checksum du journal/i],
];

function kindOf(failure: unknown): MigrationFailureCode {
  // Object() lets anything be thrown, even null. A thrown string "database is locked" has no
  // message property, so the string itself is used and gives DATABASE_LOCKED. Without a code the
  // text begins with a space, so the pattern anchored at DATABASE_JOURNAL_INVALID can match only a
  // code.
  const { code = "", message = failure } = Object(failure) as { code?: unknown; message?: unknown };
  return kinds.find(([, pattern]) => pattern.test(`${code} ${message}`))?.[0] ?? "DATABASE_MIGRATION_FAILED";
}

export function mapAndLogFailure(
  failure: unknown,
  correlationId: string,
  recoveryPath: string | null,
): DatabaseMigrationError {
  // An error that already has this form keeps its code and correlation id, and is not logged
  // again.
  if (failure instanceof DatabaseMigrationError) return failure;
  const code = kindOf(failure);
  // The function is synchronous, so it starts the log entry without waiting for it.
  void technicalLogger.error({
    category: "database",
    event: "database.migration_failed",
    message: "Database migration failed before business services were enabled.",
    correlationId,
    error: failure,
    data: { code, recoveryCreated: recoveryPath !== null },
  });
  return new DatabaseMigrationError(code, "La base locale n’a pas pu être migrée en toute sécurité.", correlationId, {
    recoveryFileName: recoveryPath && path.basename(recoveryPath),
    cause: failure,
  });
}
