// File operations on a database and its sidecar files (write-ahead log, shared memory, rollback journal).
import { constants, rmSync } from "node:fs";
import { copyFile, open } from "node:fs/promises";

export const sidecarSuffixes = ["-wal", "-shm", "-journal"] as const;

export async function fsyncFile(file: string): Promise<void> {
  const handle = await open(file, "r+");
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Fails when the destination exists. */
export async function copyDatabaseFile(source: string, destination: string): Promise<void> {
  await copyFile(source, destination, constants.COPYFILE_EXCL);
  await fsyncFile(destination);
}

export function removeDatabaseFile(file: string): void {
  for (const suffix of ["", ...sidecarSuffixes]) rmSync(`${file}${suffix}`, { force: true });
}
