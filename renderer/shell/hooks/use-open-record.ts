import { useCallback, useState } from "react";
import { isSameValue } from "../same-value.ts";

export interface SearchedList {
  items: readonly { id: string }[];
  isLoading: boolean;
}

/**
 * What is open beside a list. It stays until somebody opens another one, or sets a search that doesn't find it: then `next`
 * opens, such as the first that was found.
 * `search` is what was last asked for, in texts that find more the shorter they are: empty ones find all, on whatever page.
 */
export function useOpenRecord<Opened extends { id: string }>(
  { items, isLoading }: SearchedList,
  search: readonly string[],
  next?: Opened,
  first?: Opened,
) {
  const [opened, setOpened] = useState(first);
  const [last, setLast] = useState({ opened, search });
  const isFound =
    items.some(({ id }) => id === opened?.id) || search.every((text, index) => last.search[index]?.startsWith(text));
  // The answer to what was asked for before the press opens nothing.
  if (opened !== last.opened) setLast({ opened, search });
  else if (!isLoading && (opened ? !isFound : next)) setOpened(next);
  else if (!isLoading && !isSameValue(search, last.search)) setLast({ opened, search });
  /** For a press, and for what was saved, unless another one was opened since the save began. */
  const open = useCallback((one: Opened) => setOpened((now) => (now === opened ? one : now)), [opened]);
  return [opened, open] as const;
}
