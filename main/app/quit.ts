// Shuts the application down once, in order, and only after work on data files has finished.
import { disconnectDatabaseClient } from "../database/client.ts";
import { getDesktop } from "../desktop/desktop.ts";
import { beginQuitting, waitForUnfinishedWork } from "../runtime/quitting.ts";
import { technicalLogger } from "../runtime/technical-log.ts";

let shutdown: Promise<void> | null = null;
const { promise: ended, resolve: end } = Promise.withResolvers<void>();

export const whenEnded = (): Promise<void> => ended;

/** Ends the application; a second call waits for the first. */
export function quit(): Promise<void> {
  shutdown ??= shutDown();
  return shutdown;
}

async function shutDown(): Promise<void> {
  beginQuitting();
  await technicalLogger.info({
    category: "lifecycle",
    event: "application.stopping",
    message: "Orvela POS is stopping.",
  });
  await waitForUnfinishedWork();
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
