import { useCallback, useState } from "react";
import { isLastingRefusal } from "../errors.ts";
import { useLatest } from "./use-latest.ts";

/**
 * The record that is open beside a list. It stays open when the list no longer holds it, as after another search or a
 * change elsewhere, and is then read by itself.
 */
export function useOpenRecord<Item extends { id: string }>(
  id: string | null,
  items: readonly Item[],
  read: (id: string) => Promise<Item>,
) {
  const listed = items.find((item) => item.id === id);
  const apart = useLatest(id !== null && !listed ? () => read(id) : null, [id, listed === undefined]);
  const arrived = listed ?? (apart.data?.id === id ? apart.data : null);
  const [last, setLast] = useState({ arrived, record: arrived });
  if (arrived && arrived !== last.arrived) setLast({ arrived, record: arrived });

  const isGone = !listed && isLastingRefusal(apart.error);
  const record = last.record?.id === id ? last.record : arrived;
  return {
    /** Null while nothing is open, and once it is gone altogether. */
    record: isGone ? null : record,
    error: apart.error,
    /** Shows the reply to a save until the record is read again. */
    show: useCallback((saved: Item) => setLast((now) => ({ ...now, record: saved })), []),
  };
}
