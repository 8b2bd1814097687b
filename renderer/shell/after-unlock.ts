import { isRefusedByLock } from "./errors.ts";
import { unlockedEvent } from "./window-events.ts";

/**
 * For requests that read: one that the lock refuses is sent again after unlocking, so that whoever comes back finds what
 * the page should show and not why it could not.
 */
export async function readAfterUnlock<Reply>(read: () => Promise<Reply>): Promise<Reply> {
  try {
    return await read();
  } catch (error) {
    if (!isRefusedByLock(error)) throw error;
    await new Promise((resolve) => window.addEventListener(unlockedEvent, resolve, { once: true }));
    return readAfterUnlock(read);
  }
}
