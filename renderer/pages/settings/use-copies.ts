import { useRef, useState } from "react";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";
import { useNews } from "../../shell/hooks/use-news.ts";
import { isSameValue } from "../../shell/same-value.ts";

export interface Copies {
  /** What the controls show and change. */
  draft: SettingsDetail;
  /** As the service last returned it. */
  saved: SettingsDetail;
}

export type UpdateCopies = ReturnType<typeof useCopies>[1];

/**
 * An update runs at once on the latest copies and returns the result, or null when the page has been left. Both copies
 * follow what other tills change, unless something is being edited here.
 */
export function useCopies(loaded: SettingsDetail, read: () => Promise<SettingsDetail>) {
  const [copies, setCopies] = useState<Copies>({ draft: loaded, saved: loaded });
  const latest = useRef(copies);
  const isMounted = useIsMounted();
  useNews(() => {
    const before = latest.current;
    if (!isSameValue(before.draft, before.saved)) return null;
    return {
      ask: read,
      show(stored) {
        if (latest.current !== before) return false;
        if (!isSameValue(before.saved, stored)) update(() => ({ draft: stored, saved: stored }));
        return true;
      },
    };
  });

  function update(change: (copies: Copies) => Copies): Copies | null {
    latest.current = change(latest.current);
    setCopies(latest.current);
    return isMounted() ? latest.current : null;
  }
  return [copies, update] as const;
}
