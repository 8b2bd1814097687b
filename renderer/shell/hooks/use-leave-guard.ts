import { useEffect, useEffectEvent } from "react";
import { useBeforeUnload, useBlocker, useLocation } from "react-router";
import type { Translate } from "../../../shared/translations/index.ts";
import { ask, type Question } from "../kit/dialogs/ask.tsx";
import { type Guard, guards } from "../unsaved-work.ts";
import { useBusy } from "./use-busy.ts";

const asked = new Map<Question["title"], Promise<boolean>>();

/** While a question waits, closing the window doesn't ask it a second time: one answer settles both. */
function askOnce(question: Question): Promise<boolean> {
  const answer = asked.get(question.title) ?? ask(question).finally(() => asked.delete(question.title));
  asked.set(question.title, answer);
  return answer;
}

async function mayLose(left: readonly Guard[]): Promise<boolean> {
  const questions = left.map(({ question }) => question()).toReversed();
  // Several forms of a page mostly ask the same, which one answer settles.
  for (const question of new Map(questions.map((one) => [one.title, one])).values()) {
    if (!(await askOnce(question))) return false;
  }
  return true;
}

/** Call it before a way out that is no navigation, such as signing out. True when nothing is lost, or may be. */
export const mayLeavePage = (): Promise<boolean> => mayLose(guards);

const guardsLeftBy = (from: string, to: string) =>
  guards.filter(({ ownPath }) => (ownPath ? !to.startsWith(ownPath) : to !== from));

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
  // The router asks the newest blocker only, which therefore speaks for all guards.
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) => guardsLeftBy(currentLocation.pathname, nextLocation.pathname).length > 0,
  );
  const { pathname } = useLocation();
  const askToLeave = useEffectEvent(async () => {
    const leaves = await mayLose(guardsLeftBy(pathname, blocker.location?.pathname ?? ""));
    if (blocker.state !== "blocked") return;
    if (leaves) blocker.proceed();
    else blocker.reset();
  });
  useEffect(() => {
    if (blocker.state === "blocked") void askToLeave();
  }, [blocker.state]);

  const questionNow = useEffectEvent(() => question);
  useEffect(() => {
    if (!hasChanges) return;
    const guard = { question: () => questionNow(), ownPath };
    guards.push(guard);
    return () => void guards.splice(guards.indexOf(guard), 1);
  }, [hasChanges, ownPath]);

  const [, whileAsking] = useBusy();
  const askToClose = () =>
    whileAsking(async () => {
      if (await mayLeavePage()) window.close();
    });
  useBeforeUnload((event) => {
    // Another guard that has prevented it asks for all.
    if (!hasChanges || event.defaultPrevented) return;
    event.preventDefault();
    // The page can show nothing until the browser has been told that the window stays open.
    setTimeout(askToClose);
  });

  return async (leave) => {
    if (!hasChanges || (await askOnce(question))) leave();
  };
}

export const unsavedChangesQuestion = (t: Translate): Question => ({
  title: t("common.status.unsavedChanges"),
  text: t("settings.page.changesQuestion"),
  confirmLabel: t("settings.page.leave"),
  tone: "danger",
});
