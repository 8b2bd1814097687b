// File helpers. The functions named "durable" survive a power cut.
import { randomUUID } from "node:crypto";
import {
  closeSync,
  fsyncSync,
  lstatSync,
  openSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** Like `lstat`, but returns undefined if the path does not exist. */
export const lstatIfExists = (file: string): Stats | undefined => lstatSync(file, { throwIfNoEntry: false });

/**
 * Whether there is something to read, itself or through a link. Reading a named pipe blocks a thread for ever, so ask
 * before you read what a person may have put there.
 */
export const isOrdinaryFile = (file: string): boolean => statSync(file, { throwIfNoEntry: false })?.isFile() ?? false;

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

// Virus scanners briefly lock new files, and Windows cannot move or replace a file that another program has open.
const transientCodes = ["EPERM", "EACCES", "EBUSY"];
const retryDelaysMs = [50, 100, 200, 400, 800];

/** Tries to rename, and yields how long to wait before each further try. */
function* renameAttempts(from: string, to: string): Generator<number> {
  for (const delayMs of retryDelaysMs) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (!transientCodes.includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
    }
    yield delayMs;
  }
  renameSync(from, to);
}

/** Blocks the thread while another program holds the file. For steps between which nothing else may run. */
export function durableRename(from: string, to: string): void {
  for (const delayMs of renameAttempts(from, to)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs);
  flushFolderOf(to);
}

/** Like `durableRename`, but the service goes on answering while it waits. */
export async function renameWithTransientRetry(from: string, to: string, { isDurable = true } = {}): Promise<void> {
  for (const delayMs of renameAttempts(from, to)) await wait(delayMs);
  if (isDurable) flushFolderOf(to);
}

function flushFolderOf(file: string): void {
  if (process.platform === "win32") return; // Windows cannot open a folder to flush it.
  const folder = openSync(path.dirname(file), "r");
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
