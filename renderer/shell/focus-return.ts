// Whatever loses the focus because it is disabled or covered gets it back once it is free again, unless something else has
// it by then.
import { closeTouchKeyboardEvent, emitWindowEvent } from "./window-events.ts";

interface Holder {
  element: HTMLElement;
  /** What has opened and taken the focus from it: a dialog, or a form in the page. */
  cover?: Node;
}

const isHeldUp = (element: Element) => element.closest("[disabled], [inert]") !== null;

export function watchFocus(): void {
  /** The last one has the focus, or has lost it. Those before it wait for their covers to close. */
  let holders: readonly Holder[] = [];
  /** What has come onto the page since the focus was moved. */
  let added: readonly Node[] = [];
  let pressed: Node | null = null;
  const findLast = () => holders.findLast(({ element }) => element.isConnected);

  function noteAdded(changes: readonly MutationRecord[]) {
    added = [...added, ...changes.flatMap(({ addedNodes }) => [...addedNodes])].filter((node) => node.isConnected);
  }
  function giveBack() {
    const last = findLast();
    if (!last || last.cover?.isConnected || isHeldUp(last.element)) return;
    const hasKeys = document.querySelector(".keyboard") !== null;
    // A dialog that opens at the same time takes the focus only after this.
    const opening = added;
    last.element.focus({ preventScroll: true });
    added = opening;
    // The touch keyboard waits for a finger.
    if (!hasKeys) emitWindowEvent(closeTouchKeyboardEvent);
  }
  const page = new MutationObserver((changes) => {
    noteAdded(changes);
    if (document.activeElement === document.body) giveBack();
  });
  page.observe(document, { subtree: true, childList: true, attributeFilter: ["disabled", "inert"] });

  const notePress = ({ target }: MouseEvent) => {
    pressed = target as Node;
  };
  document.addEventListener("mousedown", notePress, true);
  document.addEventListener("focusin", ({ target }) => {
    const element = target as HTMLElement;
    noteAdded(page.takeRecords());
    const last = findLast();
    // Whoever presses something new has gone on by themselves.
    if (last && !last.cover?.isConnected && !element.contains(pressed))
      last.cover = added.find((node) => node.contains(element));
    const waitingCount = holders.findLastIndex(({ cover }) => cover?.contains(element)) + 1;
    holders = [...holders.slice(0, waitingCount), { element }];
    added = [];
  });
  document.addEventListener("focusout", ({ target, relatedTarget }) => {
    const isGivenUp = !relatedTarget && !isHeldUp(target as Element);
    if (isGivenUp) holders = holders.filter(({ element }) => element !== target);
  });
}
