import { type FileHandle, open } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";

/**
 * Flushes a file repeatedly while it grows. Otherwise the system would write a gigabyte at once, and a sale saved at
 * that moment would wait for all of it.
 */
export async function flushWhile<T>(file: string, growing: Promise<T>): Promise<T> {
  const stop = new AbortController();
  const flushing = flushUntil(file, stop.signal);
  try {
    return await growing;
  } finally {
    stop.abort();
    await flushing;
  }
}

async function flushUntil(file: string, stopped: AbortSignal): Promise<void> {
  let handle: FileHandle | undefined;
  while (!stopped.aborted) {
    // The file may not exist yet. Errors are ignored here because its writer does the final flush.
    handle ??= await open(file, "r+").catch(() => undefined);
    await handle?.datasync().catch(() => {});
    await wait(10);
  }
  await handle?.close();
}
