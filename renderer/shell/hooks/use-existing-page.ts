import { useEffect, useEffectEvent } from "react";

/** For a pager: turns back to the last page when there are fewer now, as after the last row of its page has been removed. */
export function useExistingPage(page: number, totalPages: number, onPage: (page: number) => void): void {
  const turnBack = useEffectEvent(() => onPage(totalPages));
  useEffect(() => {
    if (page > totalPages) turnBack();
  }, [page, totalPages]);
}
