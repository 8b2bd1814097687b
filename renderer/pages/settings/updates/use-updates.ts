/*
 * Reads the updater's status through the service and runs its actions. The reply to a check or a
 * download replaces the held status and is announced in a toast, while a call that throws is left
 * to `useAction` and the page's failure.
 */
import { useState } from "react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { type ReplyOf, service } from "../../../shell/service.ts";
import { canAccessSettingsSection } from "../sections.ts";

type UpdateStatus = ReplyOf<"updates:getStatus">;
export type UpdateState = UpdateStatus["state"] | "UNKNOWN";
export type UpdateAction = "check" | "download" | "install";

export interface Updates {
  /** That of the last reply; null until there is one. */
  status: UpdateStatus | null;
  running: UpdateAction | null;
  run: (action: UpdateAction) => void;
}

/**
 * Each state but one is its own label key: IDLE gives `settings.updates.state.IDLE`. A new state
 * therefore needs a translation of that name.
 */
export const updateStateLabel = (state: UpdateState): LabelKey =>
  `settings.updates.state.${state === "UNSUPPORTED" ? "DEV_UNAVAILABLE" : state}`;

/** Belongs to the page, so that a download goes on while another section is shown. */
export function useUpdates(failure: Failure): Updates {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  // Without the right to open the section no status is requested. It is also a dependency below,
  // so a changed permission is taken into account.
  const mayRead = canAccessSettingsSection(useAuth().can, "updates");
  const status = useLatest(mayRead ? () => service.updates.getStatus({ token }) : null, [token, mayRead], {
    ignoresNews: true,
  });
  const updating = useAction(failure);
  // `useAction` tells only that something runs, and this tells what. It keeps its value
  // afterwards, so it counts only together with `isBusy`.
  const [lastAction, setLastAction] = useState<UpdateAction | null>(null);

  async function send(action: UpdateAction) {
    setLastAction(action);
    // Returns early, so an install neither changes the held status nor shows a toast.
    if (action === "install") return service.updates.install({ token });
    const reply = await service.updates[action]({ token });
    status.setData(reply);
    // A reply in state ERROR doesn't throw, so it arrives here and gets its own tone. Only a
    // finished download has a special text; a check that finds DOWNLOADED shows the plain state
    // label.
    const hasDownloaded = action === "download" && reply.state === "DOWNLOADED";
    const text = t(hasDownloaded ? "settings.updates.downloadedToast" : updateStateLabel(reply.state));
    notify(text, reply.state === "ERROR" ? "bad" : "good");
  }

  return {
    status: status.data,
    running: updating.isBusy ? lastAction : null,
    run: (action) => void updating.run(() => send(action), { failed: errorMessage }),
  };
}
