// What leads into a search: a name or code that is typed where no field has the focus, and an article that is finished.
import { giveFocus } from "./double-press-guard.tsx";
import { replaceSelection } from "./touch-keyboard/writing.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "./window-events.ts";

/**
 * The search of the topmost dialog or else of the page. At the till it is the scan field, elsewhere the nearest one. A dialog
 * with `data-gives-way` doesn't count: it closes itself once the page's search has the focus.
 */
function searchNear(element: Element): HTMLInputElement | null {
  const dialogs = document.querySelectorAll("[role=dialog]:not(.keyboard, [data-gives-way], [inert] *)");
  const top = [...dialogs].at(-1) ?? document.body;
  const scanField = top.querySelector<HTMLInputElement>("[data-pos-scanner-input]");
  if (scanField) return scanField;
  const fields = [...top.querySelectorAll<HTMLInputElement>("input[type=search]:enabled")];
  const searches = fields.filter((field) => field.checkVisibility());
  let box = top.contains(element) ? element : top;
  while (searches.length > 0 && !searches.some((search) => box.contains(search))) box = box.parentElement ?? top;
  return searches.find((search) => box.contains(search)) ?? null;
}

/**
 * For what finishes one article: the next one is searched or scanned. Call it when the work is sent: what is typed before a
 * slow answer is already the next article's.
 */
export function goToSearch(): void {
  const search = searchNear(document.activeElement ?? document.body);
  if (!search) return;
  giveFocus(search);
  search.select();
  // The keys would cover the article. They come once a finger touches the field.
  emitWindowEvent(closeTouchKeyboardEvent);
}

/** Whether a key or a press there goes into a field. */
export function isEditableTarget(target: EventTarget | null): boolean {
  if (!(target instanceof Node)) return false;
  const element = target instanceof Element ? target : target.parentElement;
  const nearest = element?.closest<HTMLElement>("input, textarea, select, [contenteditable]");
  return Boolean(nearest && (nearest.isContentEditable || nearest.matches("input, textarea, select")));
}

/** Keeps what is typed where no field has the focus until no scanner can have sent it, and then begins a search with it. */
export function createSearchTyping() {
  let text = "";
  let from: Element = document.body;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function forget() {
    clearTimeout(timer);
    text = "";
  }
  /** Gives the search in which the text stands now. */
  function write(): HTMLInputElement | null {
    const typed = text;
    forget();
    // The page may have led its first key into a field, as it does to the amount of a payment.
    const search = typed === "" || isEditableTarget(document.activeElement) ? null : searchNear(from);
    if (!search) return null;
    search.focus({ preventScroll: true });
    search.select();
    replaceSelection(search, typed);
    // Whoever types on a real keyboard needs no other one.
    emitWindowEvent(closeTouchKeyboardEvent);
    return search;
  }
  /** Takes each key before the page does. A scanner makes no longer pauses than this. */
  function take(event: KeyboardEvent, longestPauseMs: number): void {
    // The choice of a suggestion arrives without a key.
    const { key = "", ctrlKey, altKey, metaKey, isComposing } = event;
    const target = event.target as Element;
    const isText = key.length === 1 && !ctrlKey && !altKey && !metaKey && !isComposing;
    // Whoever takes the Enter of a code does so at once.
    if (key === "Enter" || key === "Tab") {
      clearTimeout(timer);
      timer = setTimeout(forget);
    }
    if (!isText || isEditableTarget(target) || !(text || /[\p{L}\p{N}]/u.test(key))) return;
    if (text === "") from = target;
    text += key;
    clearTimeout(timer);
    timer = setTimeout(write, longestPauseMs);
  }
  return { take, write };
}
