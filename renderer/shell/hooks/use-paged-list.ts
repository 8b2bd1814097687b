import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { askAfterUnlock } from "../after-unlock.ts";
import { answerOrRefusal } from "../errors.ts";
import { typingAtRest } from "../hands.ts";
import { isSameValue } from "../same-value.ts";
import { useNews } from "./use-news.ts";

/** What every paged reply of the service has. */
interface ListPage {
  items: readonly unknown[];
  total: number;
  page: number;
  pageSize: number;
}

export type Paged<Filters> = Filters & { page: number };

interface PagedListOptions<Filters, Data> {
  /** How long the typing must rest before `type` asks. */
  typingRestMs?: number;
  /** At each search, filter and page turn, such as to clear the error line. */
  onSearch?: () => void;
  /** With each answer to the user that is shown. */
  onAnswer?: (data: Data, search: Paged<Filters>) => void;
}

/** `last` is the answer that is shown while a typed search is asked: what it holds beside the rows can be kept. */
type ListRequest<Filters, Data> = (search: Paged<Filters>, last: Data | null) => Promise<Data>;

interface ListState<Filters, Data> {
  /** What was last asked for. */
  wanted: Paged<Filters>;
  /** What `data` was asked for; what is wanted until the first answer has come. */
  shown: Paged<Filters>;
  data: Data | null;
  error: unknown;
  isLoading: boolean;
}

const noItems: readonly never[] = [];

/**
 * A list that the service searches and pages:
 * `const list = usePagedList({ query: "" }, (search) => service.suppliers.list({ token, ...search, pageSize: 25 }))`.
 * What is shown, filters included, comes from one answer: a search that fails or is overtaken changes nothing. The list
 * also follows what other tills change.
 */
export function usePagedList<Filters extends object, Data extends ListPage>(
  firstFilters: Filters & { page?: number },
  request: ListRequest<Filters, Data>,
  { typingRestMs = 250, onSearch, onAnswer }: PagedListOptions<Filters, Data> = {},
) {
  const [list, setList] = useState<ListState<Filters, Data>>(() => {
    const first = { page: 1, ...firstFilters };
    return { wanted: first, shown: first, data: null, error: null, isLoading: true };
  });
  const { wanted, shown, data, error, isLoading } = list;
  const turn = useRef(0);
  /** The filters that are typed into a field. It keeps its text when a search fails. */
  const typedNames = useRef(new Set<string>());
  // An answer meets the page as it is then, not as it was when it was asked for.
  const newest = useRef({ list, request, onAnswer });
  useLayoutEffect(() => {
    newest.current = { list, request, onAnswer };
  });

  /** Gives the answer that is shown, or null when it failed or was overtaken. */
  async function ask(wanted: Paged<Filters>, isTyped = false): Promise<Data | null> {
    const ownTurn = ++turn.current;
    const isLate = () => ownTurn !== turn.current;
    setList((now) => ({ ...now, wanted, shown: now.data ? now.shown : wanted, error: null, isLoading: true }));
    if (isTyped) await typingAtRest(typingRestMs);
    if (isLate()) return null;
    try {
      const data = await askAfterUnlock(() =>
        newest.current.request(wanted, isTyped ? newest.current.list.data : null),
      );
      if (isLate()) return null;
      setList({ wanted, shown: wanted, data, error: null, isLoading: false });
      newest.current.onAnswer?.(data, wanted);
      return data;
    } catch (error) {
      if (!isLate()) setList((now) => ({ ...now, error, isLoading: false }));
      return null;
    }
  }

  const start = useEffectEvent(() => void ask(wanted));
  useEffect(() => {
    start();
    return () => {
      turn.current += 1;
    };
  }, []);

  useNews(() => {
    const [ownTurn, before] = [turn.current, newest.current.list];
    return {
      ask: () => answerOrRefusal(newest.current.request(before.wanted, null)),
      show(answer) {
        if (before.isLoading || ownTurn !== turn.current || before !== newest.current.list) return false;
        if ("refusal" in answer) {
          setList({ ...before, error: answer.refusal });
          return true;
        }
        const { data } = answer;
        const isNew = before.error !== null || !isSameValue(before.data, data);
        if (isNew) setList({ ...before, shown: before.wanted, data, error: null });
        return true;
      },
    };
  });

  function change(filters: Partial<Filters>, page = 1, isTyped = false) {
    onSearch?.();
    const now = newest.current.list;
    // After a failure it goes on from what the user sees: the filters of the last answer, and the typed texts.
    const texts = Object.entries(now.wanted).filter(([name]) => typedNames.current.has(name));
    const last = now.error ? { ...now.shown, ...Object.fromEntries(texts) } : now.wanted;
    return ask({ ...last, ...filters, page }, isTyped);
  }

  return {
    /** The whole reply; null until the first has come. */
    data,
    items: (data?.items ?? noItems) as Readonly<Data["items"]>,
    total: data?.total ?? 0,
    /** The filters and the page that the rows were asked for. */
    shown,
    /** For the controls: what was last asked for, and after a failure what is shown again. */
    filters: error ? shown : wanted,
    error,
    isLoading,
    isFirstLoad: isLoading && !data,
    /** Nothing has arrived and the last request has failed: the page shows the error alone, and calls nothing empty. */
    isMissing: error !== null && !data,
    /** Asks for page 1 at once. Gives the answer that is shown, or null when it failed or was overtaken. */
    search: (filters: Partial<Filters> = {}) => change(filters),
    /** Asks for page 1 when the typing rests, unless nothing has changed. */
    type(filters: Partial<Filters>) {
      const isNew = Object.entries(filters).some(([name, value]) => wanted[name as keyof Filters] !== value);
      for (const name of Object.keys(filters)) typedNames.current.add(name);
      if (isNew) void change(filters, 1, true);
    },
    /** Asks for the same page again; true when its answer is shown. */
    reload: async () => (await ask(newest.current.list.wanted)) !== null,
    /** Changes what is shown, such as one row that was saved. Putting in equal data overtakes no answer on its way. */
    patch: useCallback((patched: (data: Data) => Data) => {
      setList((now) => {
        const data = now.data && patched(now.data);
        return isSameValue(now.data, data) ? now : { ...now, data };
      });
    }, []),
    /** For `<Pager {...list.pager} />`. */
    pager: {
      page: data?.page ?? 1,
      pageSize: data?.pageSize ?? 1,
      total: data?.total ?? 0,
      busy: isLoading,
      onPage: (page: number) => void change({}, page),
    },
  };
}
