// File operations that hold through a power cut.
import { randomUUID } from "node:crypto";
import { closeSync, constants, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { copyFile, open } from "node:fs/promises";
import path from "node:path";

/** What the database engine keeps beside a database file. */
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

export function durableRename(from: string, to: string): void {
  renameSync(from, to);
  if (process.platform === "win32") return; // It can't open a folder, and needs no push.
  const folder = openSync(path.dirname(to), "r");
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}

/** A new file, on disk when this returns; fails when it exists. */
export function writeNewFile(file: string, content: string | Uint8Array, mode?: number): void {
  writeFileSync(file, content, { flag: "wx", flush: true, mode });
}

export function durableWriteJson(file: string, value: unknown): void {
  const temporary = `${file}.${randomUUID()}.tmp`;
  try {
    writeNewFile(temporary, `${JSON.stringify(value, null, 2)}\n`);
    durableRename(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

export function removeDatabaseFile(file: string): void {
  for (const suffix of ["", ...sidecarSuffixes]) rmSync(`${file}${suffix}`, { force: true });
}
