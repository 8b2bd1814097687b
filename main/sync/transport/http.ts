// One HTTP exchange with a time-out and a bounded reply. It is made once: its caller decides what a failure means.
import { noReplyMessages } from "../../../shared/cloud/messages.ts";

/** No complete reply came: the time-out expired, the host was not reached, or the connection broke. */
export class NoReplyError extends Error {
  readonly isTimeout: boolean;
  constructor(isTimeout: boolean, cause?: unknown) {
    super(isTimeout ? noReplyMessages.timedOut : noReplyMessages.unreachable, { cause });
    this.name = "NoReplyError";
    this.isTimeout = isTimeout;
  }
}

/** For small requests and for those that move bulk data. Tests shorten them. */
export const timeoutsMs = { small: 8000, bulk: 60_000 };
export type Timeout = keyof typeof timeoutsMs;

/**
 * A redirect comes back as the reply that it is: followed, it would take the shop's data to another host. The time-out
 * covers `read` too, and begins anew with each piece that arrives: a slow line may take minutes for a page of the journal.
 * `read` should only read: whatever it throws is reported as a `NoReplyError`.
 */
export async function exchange<T>(
  url: string | URL,
  request: RequestInit,
  timeout: Timeout,
  read: (response: Response, onPiece: () => void) => T | Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeoutsMs[timeout]);
  try {
    const response = await fetch(url, { ...request, redirect: "manual", signal: controller.signal });
    return await read(response, () => timer.refresh());
  } catch (error) {
    throw new NoReplyError(controller.signal.aborted, error);
  } finally {
    clearTimeout(timer);
    // Frees the connection of a reply that was not read to its end.
    controller.abort();
  }
}

/** Stops reading once the text is longer than `maxLength`. */
export async function readBoundedText(
  response: Response,
  maxLength: number,
  onPiece: () => void,
): Promise<{ text: string; isCut: boolean }> {
  let text = "";
  for await (const piece of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    onPiece();
    text += piece;
    if (text.length > maxLength) return { text: text.slice(0, maxLength), isCut: true };
  }
  return { text, isCut: false };
}
