import { isRefusedByLock } from "./errors.ts";
import { unlockedEvent } from "./window-events.ts";

/**
 * For requests that nobody would press for again, such as all that read: one that the lock refuses is sent again after
 * unlocking, so that whoever comes back finds what the page should show and not why it could not.
 */
export async function askAfterUnlock<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  try {
    return await ask();
  } catch (error) {
    if (!isRefusedByLock(error)) throw error;
    await new Promise((resolve) => window.addEventListener(unlockedEvent, resolve, { once: true }));
    return askAfterUnlock(ask);
  }
}
