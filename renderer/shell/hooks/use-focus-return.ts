import { useEffect, useState } from "react";
import { giveFocus } from "../double-press-guard.tsx";

/** What has the focus, or has lost it because it is disabled or covered. */
let holder: Element | null = null;

/** Whatever is disabled during a request, or covered by the lock, gets the focus back once it is free again. */
export function watchFocus(): void {
  document.addEventListener("focusin", ({ target }) => {
    holder = target as Element;
  });
  document.addEventListener("focusout", ({ target }) => {
    // It still is the active element while another program's window is in front.
    const isLeft = target !== document.activeElement && !(target as Element).closest("[disabled], [inert]");
    if (isLeft) holder = null;
  });
  const enabling = new MutationObserver(() => giveFocusBack(holder));
  enabling.observe(document, { subtree: true, attributeFilter: ["disabled", "inert"] });
}

/** Gives the focus back to what opened this part of the page, once it is closed. */
export function useFocusReturn(): void {
  // Read before anything is drawn: a field may take the focus at once.
  const [opener] = useState(holder);
  useEffect(() => () => giveFocusBack(opener, giveFocus), [opener]);
}

/** Unless the focus has already been sent elsewhere, as the till does to its scan field. */
function giveFocusBack(
  element: Element | null,
  focus = (free: HTMLElement) => free.focus({ preventScroll: true }),
): void {
  const isFree = !document.activeElement || document.activeElement === document.body;
  if (!isFree || !(element instanceof HTMLElement) || !element.isConnected) return;
  // The button that opened a dialog can be disabled until the page has read its record again.
  holder = element;
  focus(element);
}
