import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";

/** The codes of the system, of SQLite and of the migrations that mean each trouble. */
export const storageErrorCodes = {
  // The last is what SQLite says when it can't open the database, since its shared memory is a file as well.
  full: /^(ENOSPC|EDQUOT|SQLITE_FULL|SQLITE_IOERR_SHMSIZE)/,
  forbidden: /^(EACCES|EPERM|EROFS|SQLITE_READONLY)/,
  locked: /^(EBUSY|SQLITE_BUSY|SQLITE_LOCKED)/,
  newer: /^DATABASE_NEWER/,
};
const kinds = ["full", "forbidden", "locked", "newer"] as const;

/** What the user can do about a failure that began in the till's own files; null for any other. */
export function storageTroubleOf(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  const { code = "" } = error as NodeJS.ErrnoException;
  const kind = kinds.find((name) => storageErrorCodes[name].test(code));
  return kind ? storageTroubles[kind] : storageTroubleOf(error.cause);
}
