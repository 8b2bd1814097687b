// How the application ends: once, in order, and never in the middle of work on the shop's files.
import { disconnectDatabaseClient } from "../database/client.ts";
import { getDesktop } from "../desktop/desktop.ts";
import { stopCloudSyncScheduler } from "../sync/scheduler.ts";
import { technicalLogger } from "./technical-log.ts";

const unfinished = new Set<Promise<unknown>>();
let shutdown: Promise<void> | null = null;
const { promise: ended, resolve: end } = Promise.withResolvers<void>();

export const whenEnded = (): Promise<void> => ended;

/** For a backup, a restore, a migration: quitting waits until the work has ended, whatever its outcome. */
export async function finishBeforeQuit<T>(work: Promise<T>): Promise<T> {
  unfinished.add(work);
  try {
    return await work;
  } finally {
    unfinished.delete(work);
  }
}

export const isQuitting = (): boolean => shutdown !== null;

/** Ends the application; a second call waits for the first. */
export function quit(): Promise<void> {
  shutdown ??= shutDown();
  return shutdown;
}

async function shutDown(): Promise<void> {
  stopCloudSyncScheduler();
  await technicalLogger.info({
    category: "lifecycle",
    event: "application.stopping",
    message: "Orvela POS is stopping.",
  });
  while (unfinished.size > 0) await Promise.allSettled(unfinished);
  try {
    await disconnectDatabaseClient();
  } catch (error) {
    await technicalLogger.error({
      category: "database",
      event: "database.disconnect_failed",
      message: "The database client could not be disconnected during shutdown.",
      error,
    });
  }
  await technicalLogger.flush();
  try {
    await getDesktop().stop();
  } finally {
    end();
  }
}
