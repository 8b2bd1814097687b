import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";

const kinds: readonly (readonly [RegExp, string])[] = [
  [/^(ENOSPC|EDQUOT|SQLITE_FULL)/, storageTroubles.full],
  [/^(EACCES|EPERM|EROFS|SQLITE_READONLY)/, storageTroubles.forbidden],
  [/^(EBUSY|SQLITE_BUSY|SQLITE_LOCKED)/, storageTroubles.locked],
];

/** What the user can do about a failure that began on the disk; null for any other. */
export function storageTroubleOf(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  const { code } = error as NodeJS.ErrnoException;
  return kinds.find(([pattern]) => pattern.test(code ?? ""))?.[1] ?? storageTroubleOf(error.cause);
}
