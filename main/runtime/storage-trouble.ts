import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";

/** The codes of the system and of SQLite that mean each trouble. */
export const storageErrorCodes = {
  full: /^(ENOSPC|EDQUOT|SQLITE_FULL)/,
  forbidden: /^(EACCES|EPERM|EROFS|SQLITE_READONLY)/,
  locked: /^(EBUSY|SQLITE_BUSY|SQLITE_LOCKED)/,
};
const kinds = ["full", "forbidden", "locked"] as const;

/** What the user can do about a failure that began on the disk; null for any other. */
export function storageTroubleOf(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  const { code = "" } = error as NodeJS.ErrnoException;
  const kind = kinds.find((name) => storageErrorCodes[name].test(code));
  return kind ? storageTroubles[kind] : storageTroubleOf(error.cause);
}
