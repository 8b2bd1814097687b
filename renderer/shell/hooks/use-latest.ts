import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { withinTimeLimit } from "../../../shared/runtime/time-limit.ts";
import { askAfterUnlock } from "../after-unlock.ts";
import { answerOrRefusal, TranslatedError } from "../errors.ts";
import { isSameValue } from "../same-value.ts";
import { type NewsOptions, useNews } from "./use-news.ts";

interface Answer<Data> {
  /** The newest answer; stays while the next one is on its way. */
  data: Data | null;
  /** Why the last request failed, for `errorMessage`. */
  error: unknown;
  isLoading: boolean;
}

export interface Latest<Data> extends Answer<Data> {
  /** Nothing has arrived and the last request has failed: the page shows the error alone, and calls nothing empty. */
  isMissing: boolean;
  /** Asks again at once; true when the answer has arrived and counts. */
  reload: () => Promise<boolean>;
  /** Puts in what a change has answered, without asking again. */
  setData: (data: Data) => void;
  /** Changes what is shown, such as one row that was saved; an answer on its way still replaces it. */
  patchData: (change: (data: Data) => Data) => void;
}

interface LatestOptions extends NewsOptions {
  /** How long the inputs must rest, as while somebody types. */
  delayMs?: number;
  timeoutMs?: number;
  /** What people read when the time is over. */
  timeoutText?: string;
  /** Forgets the old answer when the inputs change, so that nobody takes it for the new one. */
  forgets?: boolean;
  /** For what other tills don't change, and what is shown as it was when somebody asked for it. */
  ignoresNews?: boolean;
}

/**
 * Asks whenever the inputs change and drops what arrives late. It also follows what other tills change.
 * `const products = useLatest(token ? () => service.products.list({ token, query }) : null, [token, query])`
 * A request of null asks nothing and shows nothing. `isFollowUp` tells it that its answer is shown already and only followed.
 */
export function useLatest<Data>(
  request: ((isFollowUp?: boolean) => Promise<Data>) | null,
  inputs: readonly unknown[],
  options: LatestOptions = {},
): Latest<Data> {
  const { delayMs = 0, timeoutMs, timeoutText = "", forgets = false, ignoresNews = false } = options;
  const [answer, setAnswer] = useState<Answer<Data>>({ data: null, error: null, isLoading: request !== null });
  const newest = useRef({ request, answer, turn: 0, lastAsked: null as typeof request });
  useLayoutEffect(() => {
    newest.current.request = request;
    newest.current.answer = answer;
  });

  const reload = useCallback(async () => {
    const { request: send } = newest.current;
    if (!send) return false;
    const turn = ++newest.current.turn;
    newest.current.lastAsked = send;
    const isLate = () => turn !== newest.current.turn;
    setAnswer(asking);
    try {
      const tooSlow = () => new TranslatedError(timeoutText);
      const data = await askAfterUnlock(() => (timeoutMs ? withinTimeLimit(send(), timeoutMs, tooSlow) : send()));
      if (isLate()) return false;
      setAnswer({ data, error: null, isLoading: false });
      return true;
    } catch (error) {
      if (!isLate()) setAnswer((old) => ({ ...old, error, isLoading: false }));
      return false;
    }
  }, [timeoutMs, timeoutText]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says which inputs matter
  useEffect(() => {
    const current = newest.current;
    if (!request) {
      current.lastAsked = null;
      setAnswer({ data: null, error: null, isLoading: false });
      return;
    }
    setAnswer((old) => asking(forgets ? { ...old, data: null } : old));
    const timer = delayMs > 0 ? setTimeout(reload, delayMs) : undefined;
    if (!timer) void reload();
    return () => {
      clearTimeout(timer);
      current.turn += 1;
    };
  }, [...inputs]);

  useNews(() => {
    // What the page would ask now can differ from what it shows, as while a period is being typed.
    const { lastAsked, turn, answer: shown } = newest.current;
    if (!lastAsked || ignoresNews) return null;
    return {
      ask: () => answerOrRefusal(lastAsked(shown.error === null)),
      show(answer) {
        if (shown.isLoading || turn !== newest.current.turn || shown !== newest.current.answer) return false;
        if ("refusal" in answer) setAnswer({ ...shown, error: answer.refusal });
        else if (shown.error !== null || !isSameValue(shown.data, answer.data))
          setAnswer({ data: answer.data, error: null, isLoading: false });
        return true;
      },
    };
  }, options);

  const setData = useCallback((data: Data) => {
    newest.current.turn += 1;
    setAnswer({ data, error: null, isLoading: false });
  }, []);
  const patchData = useCallback((change: (data: Data) => Data) => {
    setAnswer((old) => (old.data === null ? old : { ...old, data: change(old.data) }));
  }, []);
  const isMissing = answer.error !== null && answer.data === null;
  return { ...answer, isMissing, reload, setData, patchData };
}

/** Returns the same object when it is loading already, so that a page is not drawn again for each key that is typed. */
const asking = <Data>(old: Answer<Data>): Answer<Data> =>
  old.isLoading && old.error === null ? old : { ...old, error: null, isLoading: true };
