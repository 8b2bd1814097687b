import { useCallback, useState } from "react";

/**
 * The record of a list that is open beside it: at first the first one, or the one with `firstId`. A search opens the first
 * that it finds, unless it has found the open one. Nothing else opens another, as the next press would meet the wrong one.
 * `search` is what the rows were asked for; with null they are no result, and what is open stays.
 */
export function useOpenRecord<Item extends { id: string }>(
  items: readonly Item[],
  search: readonly unknown[] | null,
  firstId: string | null = null,
) {
  const searched = search && JSON.stringify(search);
  const [opened, setOpened] = useState({ id: firstId, saved: undefined as Item | undefined, searched });
  const listed = items.find(({ id }) => id === opened.id);
  const isOther = opened.id === null ? items.length > 0 : searched !== opened.searched;
  if (searched && isOther) setOpened({ id: (listed ?? items[0])?.id ?? null, saved: undefined, searched });
  return {
    id: opened.id,
    /** Undefined once it has left the list, as by a change at another till. */
    record: listed ?? opened.saved,
    open: useCallback((id: string) => setOpened((now) => (now.id === id ? now : { ...now, id, saved: undefined })), []),
    /**
     * Opens what was just saved, although its name may stand on another page now, unless another one was opened since the
     * save began. It stays until there is another search than this one.
     */
    show: (saved: Item, shownIn = search) =>
      setOpened((now) => (now.id === opened.id ? { id: saved.id, saved, searched: JSON.stringify(shownIn) } : now)),
  };
}
