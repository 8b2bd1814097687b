import { useCallback, useEffect, useEffectEvent, useState } from "react";
import { type Latest, useLatest } from "./use-latest.ts";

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
  /** Turns back from a page that has become empty, as when its last row no longer fits the filter. */
  stepsBack?: boolean;
  /** At each search, filter and page turn, such as to clear the error line. */
  onSearch?: () => void;
  /** With each answer that is shown. */
  onAnswer?: (data: Data, search: Paged<Filters>) => void;
}

/** `last` is the answer that is shown while a typed search is asked: what it holds beside the rows can be kept. */
type ListRequest<Filters, Data> = (search: Paged<Filters>, last: Data | null) => Promise<Data>;

interface Wanted<Filters, Data> {
  search: Paged<Filters>;
  /** It is asked when the typing rests. */
  isTyped?: boolean;
  settle?: (data: Data | null) => void;
}

interface Answer<Filters, Data> {
  /** Stays the same object when rows are patched, and is a new one for each answer. */
  origin: { wanted: Wanted<Filters, Data> };
  data: Data;
}

const noItems: readonly never[] = [];

/**
 * A list that the service searches and pages:
 * `const list = usePagedList({ query: "" }, (search) => service.suppliers.list({ token, ...search, pageSize: 25 }))`.
 * What is shown, filters included, comes from one answer: a search that fails or is overtaken changes nothing.
 */
export function usePagedList<Filters extends object, Data extends ListPage>(
  firstFilters: Filters,
  request: ListRequest<Filters, Data> | null,
  { typingRestMs = 250, stepsBack = false, onSearch, onAnswer }: PagedListOptions<Filters, Data> = {},
) {
  const [wanted, setWanted] = useState<Wanted<Filters, Data>>({ search: { ...firstFilters, page: 1 } });
  const [typed, setTyped] = useState<Partial<Filters>>({});
  const latest: Latest<Answer<Filters, Data>> = useLatest(
    request &&
      (async () => ({
        origin: { wanted },
        data: await request(wanted.search, wanted.isTyped ? (latest.data?.data ?? null) : null),
      })),
    [wanted, request === null],
    { delayMs: wanted.isTyped ? typingRestMs : 0 },
  );
  const { error, isLoading, patchData } = latest;
  const { origin, data = null } = latest.data ?? {};
  const shown = (origin?.wanted ?? wanted).search;

  const announce = useEffectEvent((answered: Wanted<Filters, Data>) => {
    answered.settle?.(data);
    if (!data) return;
    onAnswer?.(data, answered.search);
    if (stepsBack && data.items.length === 0 && data.total > 0 && data.page > 1) void ask({}, data.page - 1);
  });
  const giveUp = useEffectEvent(() => wanted.settle?.(null));
  useEffect(() => origin && announce(origin.wanted), [origin]);
  useEffect(() => (error ? giveUp() : undefined), [error]);
  useEffect(() => () => wanted.settle?.(null), [wanted]);

  function ask(change: Partial<Filters>, page: number, isTyped = false): Promise<Data | null> {
    onSearch?.();
    const { promise, resolve } = Promise.withResolvers<Data | null>();
    // After a failure it goes on from what the user sees: the filters of the last answer, and the text in the fields.
    const last = error ? { ...shown, ...typed } : wanted.search;
    const isInField = ([name]: [string, unknown]) => isTyped || name in typed;
    setTyped({ ...typed, ...Object.fromEntries(Object.entries(change).filter(isInField)) });
    setWanted({ search: { ...last, ...change, page }, isTyped, settle: resolve });
    return promise;
  }

  return {
    /** The whole reply; null until the first has come. */
    data,
    items: (data?.items ?? noItems) as Readonly<Data["items"]>,
    total: data?.total ?? 0,
    /** The filters and the page that the rows were asked for. */
    shown,
    /** For the controls: what was last asked for, and after a failure what is shown again. */
    filters: error ? shown : wanted.search,
    error,
    isLoading,
    isFirstLoad: isLoading && !data,
    /** Asks for page 1 at once. Gives the answer when it is shown, or null when it failed or was overtaken. */
    search: (change: Partial<Filters> = {}) => ask(change, 1),
    /** Asks for page 1 when the typing rests, unless nothing has changed. */
    type(change: Partial<Filters>) {
      const isNew = Object.entries(change).some(([name, value]) => wanted.search[name as keyof Filters] !== value);
      if (isNew) void ask(change, 1, true);
    },
    /** Asks for the same page again; true when its answer is shown. */
    reload: latest.reload,
    /** Changes what is shown, such as one row that was saved. */
    patch: useCallback(
      (change: (data: Data) => Data) => patchData((now) => ({ ...now, data: change(now.data) })),
      [patchData],
    ),
    /** For `<Pager {...list.pager} />`. */
    pager: {
      page: data?.page ?? 1,
      pageSize: data?.pageSize ?? 1,
      total: data?.total ?? 0,
      busy: isLoading,
      onPage: (page: number) => void ask({}, page),
    },
  };
}
