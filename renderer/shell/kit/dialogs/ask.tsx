import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { ConfirmDialog, type ConfirmDialogProps } from "./confirm-dialog.tsx";

export interface Question
  extends Pick<ConfirmDialogProps, "title" | "icon" | "confirmLabel" | "cancelLabel" | "closeLabel" | "tone"> {
  text?: ReactNode;
}

interface AskedQuestion extends Question {
  answer: (isYes: boolean) => void;
}

let waiting: readonly AskedQuestion[] = [];
const watchers = new Set<() => void>();

function setWaiting(questions: readonly AskedQuestion[]) {
  waiting = questions;
  for (const watcher of watchers) watcher();
}

/** Asks a yes or no question: `if (await ask({ title: "Vider le panier", tone: "danger" })) empty()`. */
export function ask(question: Question): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  setWaiting([...waiting, { ...question, answer: resolve }]);
  return promise;
}

function answer(question: AskedQuestion, isYes: boolean) {
  setWaiting(waiting.filter((other) => other !== question));
  question.answer(isYes);
}

/** Shows what `ask` asks, one question at a time. Stands once, at the root of the interface. */
export function Questions() {
  const [question] = useSyncExternalStore(watchQuestions, () => waiting);
  useEffect(() => refuseAll, []);
  if (!question) return null;
  const { text, answer: _, ...dialog } = question;
  return (
    <ConfirmDialog {...dialog} open onConfirm={() => answer(question, true)} onCancel={() => answer(question, false)}>
      {text}
    </ConfirmDialog>
  );
}

/** Nobody can answer any more, as after signing out: the answer is no. */
function refuseAll() {
  for (const question of waiting) answer(question, false);
}

function watchQuestions(watcher: () => void) {
  watchers.add(watcher);
  return () => void watchers.delete(watcher);
}
