// What would be lost with the page. `hooks/use-leave-guard.ts` enters it here.
import { handsAtRest } from "./hands.ts";
import type { Question } from "./kit/dialogs/ask.tsx";

export interface Guard {
  question: () => Question;
  ownPath: string | undefined;
}

/** Whatever has unsaved changes: the forms of the page first, then that of a dialog over it. */
export const guards: Guard[] = [];

export const hasUnsavedWork = (): boolean => guards.length > 0;

const checkEveryMs = 500;

/** Resolves once all of it is saved or dropped, and nobody is using the page. */
export async function unsavedWorkEnds(): Promise<void> {
  while (hasUnsavedWork()) {
    await new Promise((resolve) => setTimeout(resolve, checkEveryMs));
    await handsAtRest();
  }
}
