import { useEffect, useState } from "react";

/** A button that is enabled later than this has become free for another reason. */
const longestReadMs = 5000;

let disabledByRequest: Element | null = null;

/** Takes note of a control that has lost the focus because it is disabled during a request. */
export function noteDisabledControl(control: Element | null): void {
  disabledByRequest = control;
}

/** Gives the focus back to what opened this part of the page, once it is closed. */
export function useFocusReturn(): void {
  // Read before anything is drawn: a field may take the focus at once.
  const [opener] = useState(findOpener);
  useEffect(() => () => giveFocusBack(opener), [opener]);
}

/** A dialog that follows a request opens while its button is still disabled. */
function findOpener(): Element | null {
  const isLost = document.activeElement === document.body && disabledByRequest?.matches(":disabled");
  return isLost ? disabledByRequest : document.activeElement;
}

/** Unless the focus has already been sent elsewhere, as the till does to its scan field. */
export function giveFocusBack(element: Element | null): void {
  const isFree = !document.activeElement || document.activeElement === document.body;
  if (!isFree || !(element instanceof HTMLElement) || !element.isConnected) return;
  element.focus({ preventScroll: true });
  // After a save, the button that opened the dialog is disabled until the page has read its record again. After an
  // unlock, a dialog is inert for a moment longer than the lock card is there.
  const obstacle = element.closest("[disabled], [inert]");
  if (!obstacle) return;
  const enabling = new MutationObserver(() => {
    enabling.disconnect();
    giveFocusBack(element);
  });
  enabling.observe(obstacle, { attributeFilter: ["disabled", "inert"] });
  setTimeout(() => enabling.disconnect(), longestReadMs);
}
