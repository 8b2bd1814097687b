import { useEffect, useEffectEvent } from "react";
import { useBeforeUnload, useBlocker } from "react-router";
import type { Translate } from "../../../shared/translations/index.ts";
import { ask, type Question } from "../kit/ask.tsx";

/** Asks before unsaved changes are lost with the page; closing the window is refused until they are saved or dropped. */
export function useLeaveGuard(hasChanges: boolean, question: Question): void {
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) => hasChanges && currentLocation.pathname !== nextLocation.pathname,
  );
  const askToLeave = useEffectEvent(async () => {
    const leaves = await ask(question);
    if (blocker.state !== "blocked") return;
    if (leaves) blocker.proceed();
    else blocker.reset();
  });
  useEffect(() => {
    if (blocker.state === "blocked") void askToLeave();
  }, [blocker.state]);

  useBeforeUnload((event) => {
    if (hasChanges) event.preventDefault();
  });
}

export const unsavedChangesQuestion = (t: Translate): Question => ({
  title: t("common.status.unsavedChanges"),
  text: t("settings.page.changesQuestion"),
  confirmLabel: t("settings.page.leave"),
  tone: "danger",
});
