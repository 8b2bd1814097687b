import { useEffect, useEffectEvent } from "react";
import { useBeforeUnload, useBlocker } from "react-router";
import type { Translate } from "../../../shared/translations/index.ts";
import { ask, type Question } from "../kit/dialogs/ask.tsx";
import { useBusy } from "./use-busy.ts";

/** The question of the page that has unsaved changes. */
let pageQuestion: (() => Promise<boolean>) | null = null;

/** Call it before a way out that is no navigation, such as signing out. True when nothing is lost, or may be. */
export const mayLeavePage = async (): Promise<boolean> => pageQuestion === null || pageQuestion();

/**
 * Asks before unsaved changes are lost with the page: by going elsewhere, signing out or closing the window. For the ways
 * out that only the page knows, it returns a function: `leave(() => openAnother(id))`.
 */
export function useLeaveGuard(
  hasChanges: boolean,
  question: Question,
  /** Where the page has several addresses: how they all begin. */
  ownPath?: string,
): (leave: () => void) => Promise<void> {
  const blocker = useBlocker(({ currentLocation, nextLocation: { pathname } }) => {
    const stays = ownPath ? pathname.startsWith(ownPath) : pathname === currentLocation.pathname;
    return hasChanges && !stays;
  });
  const askToLeave = useEffectEvent(async () => {
    const leaves = await ask(question);
    if (blocker.state !== "blocked") return;
    if (leaves) blocker.proceed();
    else blocker.reset();
  });
  useEffect(() => {
    if (blocker.state === "blocked") void askToLeave();
  }, [blocker.state]);

  const askNow = useEffectEvent(() => ask(question));
  useEffect(() => {
    if (!hasChanges) return;
    pageQuestion = () => askNow();
    return () => {
      pageQuestion = null;
    };
  }, [hasChanges]);

  const [, whileAsking] = useBusy();
  const askToClose = () =>
    whileAsking(async () => {
      if (await ask(question)) window.close();
    });
  useBeforeUnload((event) => {
    if (!hasChanges) return;
    event.preventDefault();
    // The page can show nothing until the browser has been told that the window stays open.
    setTimeout(askToClose);
  });

  return async (leave) => {
    if (!hasChanges || (await ask(question))) leave();
  };
}

export const unsavedChangesQuestion = (t: Translate): Question => ({
  title: t("common.status.unsavedChanges"),
  text: t("settings.page.changesQuestion"),
  confirmLabel: t("settings.page.leave"),
  tone: "danger",
});
