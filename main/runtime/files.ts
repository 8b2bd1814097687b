// File helpers. The functions named "durable" survive a power cut.
import { randomUUID } from "node:crypto";
import { closeSync, fsyncSync, lstatSync, openSync, renameSync, rmSync, type Stats, writeFileSync } from "node:fs";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** Like `lstat`, but returns undefined if the path does not exist. */
export const lstatIfExists = (file: string): Stats | undefined => lstatSync(file, { throwIfNoEntry: false });

/** Whether the path is inside the folder, at any depth. The folder itself is not. */
export function isInside(file: string, folder: string): boolean {
  const way = path.relative(folder, file);
  return way !== "" && !/^\.\.($|[\\/])/.test(way) && !path.isAbsolute(way);
}

/** Creates the file and flushes it to disk. Fails if it exists; a write that fails leaves no file behind. */
export function writeNewFile(file: string, content: string | Uint8Array, mode?: number): void {
  const handle = openSync(file, "wx", mode);
  try {
    try {
      writeFileSync(handle, content);
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
  } catch (error) {
    rmSync(file, { force: true });
    throw error;
  }
}

/** Other users of the computer must not read the shop's data: a four-digit PIN is quickly found from its hash. */
export const privateDirectory = { recursive: true, mode: 0o700 } as const;

export function durableRename(from: string, to: string): void {
  renameSync(from, to);
  if (process.platform === "win32") return; // Windows cannot open a folder to flush it.
  const folder = openSync(path.dirname(to), "r");
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}

/** The file holds its old content or the whole new one, never a part. */
export function durableWrite(
  file: string,
  content: string,
  mode?: number,
  temporary = `${file}.${randomUUID()}.tmp`,
): void {
  try {
    writeNewFile(temporary, content, mode);
    durableRename(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

export const durableWriteJson = (file: string, value: unknown): void =>
  durableWrite(file, `${JSON.stringify(value, null, 2)}\n`);

const transientCodes = ["EPERM", "EACCES", "EBUSY"];

/** Retries, because virus scanners briefly lock new files and Windows cannot replace a file that is being read. */
export async function renameWithTransientRetry(
  from: string,
  to: string,
  { rename = durableRename, delaysMs = [50, 100, 200, 400, 800] } = {},
): Promise<void> {
  for (const delayMs of [...delaysMs, null]) {
    try {
      return rename(from, to);
    } catch (error) {
      if (delayMs === null || !transientCodes.includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
      await wait(delayMs);
    }
  }
}
