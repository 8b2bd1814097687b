// File operations on a database and its sidecar files (write-ahead log, shared memory, rollback journal).
import { constants, rmSync } from "node:fs";
import { copyFile, open } from "node:fs/promises";
import { durableRename, lstatIfExists } from "../runtime/files.ts";

export const sidecarSuffixes = ["-wal", "-shm", "-journal"] as const;

export async function fsyncFile(file: string): Promise<void> {
  // Opened for writing as well, because Windows refuses to flush a handle that can only read.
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

export function renameDatabaseFile(from: string, to: string): void {
  // SQLite finds a sidecar by the database's name, so a log left under the old name would be lost
  // to the moved file, with any commits still in it.
  for (const suffix of ["", ...sidecarSuffixes]) {
    if (lstatIfExists(`${from}${suffix}`)) durableRename(`${from}${suffix}`, `${to}${suffix}`);
  }
}

/** Compares the shared memory file too, if there is one: it only costs another copy. */
export async function isSameDatabase(one: string, other: string): Promise<boolean> {
  for (const suffix of ["", ...sidecarSuffixes]) {
    if (!(await isSameFile(`${one}${suffix}`, `${other}${suffix}`))) return false;
  }
  return true;
}

const chunkBytes = 1024 * 1024;

async function isSameFile(one: string, other: string): Promise<boolean> {
  const size = lstatIfExists(one)?.size;
  // Two missing files both give undefined and get past this line; one missing file doesn't.
  if (size !== lstatIfExists(other)?.size) return false;
  if (size === undefined) return true;
  const files = [await open(one), await open(other)] as const;
  try {
    for (let position = 0; position < size; position += chunkBytes) {
      // Buffers start zeroed, so the unread end of the last chunk is equal on both sides. A file
      // of 1.5 MiB takes two rounds, the second half filled.
      const [a, b] = await Promise.all(
        files.map(async (file) => (await file.read(Buffer.alloc(chunkBytes), 0, chunkBytes, position)).buffer),
      );
      if (!a || !b?.equals(a)) return false;
    }
    return true;
  } finally {
    for (const file of files) await file.close();
  }
}

export function removeDatabaseFile(file: string): void {
  // With `force`, a file that doesn't exist is no error.
  for (const suffix of ["", ...sidecarSuffixes]) rmSync(`${file}${suffix}`, { force: true });
}
