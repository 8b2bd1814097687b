import { useEffect, useEffectEvent } from "react";

/**
 * For a list that is paged without `usePagedList`: turns back to the last page when there are fewer now, as after the
 * last row of the wanted one has been removed. `totalPages` is that of the answer that is shown.
 */
export function useExistingPage(
  wantedPage: number,
  totalPages: number | undefined,
  turnTo: (page: number) => void,
): void {
  const lastPage = totalPages ?? wantedPage;
  const turnBack = useEffectEvent(() => turnTo(lastPage));
  useEffect(() => {
    if (wantedPage > lastPage) turnBack();
  }, [wantedPage, lastPage]);
}
