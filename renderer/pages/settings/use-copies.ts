import { useRef, useState } from "react";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";

export interface Copies {
  /** What the controls show and change. */
  draft: SettingsDetail;
  /** As the service last returned it. */
  saved: SettingsDetail;
}

export type UpdateCopies = ReturnType<typeof useCopies>[1];

/** An update runs at once on the latest copies and returns the result, or null when the page has been left. */
export function useCopies(loaded: SettingsDetail) {
  const [copies, setCopies] = useState<Copies>({ draft: loaded, saved: loaded });
  const latest = useRef(copies);
  const isMounted = useIsMounted();

  function update(change: (copies: Copies) => Copies): Copies | null {
    latest.current = change(latest.current);
    setCopies(latest.current);
    return isMounted() ? latest.current : null;
  }
  return [copies, update] as const;
}
