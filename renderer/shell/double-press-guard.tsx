import { useEffect } from "react";
import { controlOf } from "./kit/actions/every-finger.tsx";

/**
 * The service often answers between the two taps of a double tap, and the touch keyboard moves the page for its field.
 * The second tap would then repeat the work, or hit whatever has taken the place: "Valider" under "Réceptionner", the
 * next field or a key under the field, the backdrop of a dialog that has just opened. It would also close what the first
 * tap has opened. Such a tap is dropped. What stays in its place and neither starts work nor opens anything, such as "+",
 * takes every tap.
 *
 * It also drops an Enter that is held, and one that comes too soon after `giveFocus` has moved the focus.
 */
export function DoublePressGuard() {
  useEffect(guardDoublePresses, []);
  return null;
}

/**
 * A slow or impatient hand taps again later than the browser's time for a double tap. It still means what it saw: nobody
 * aims at something new sooner than this after it has come to lie under the finger.
 */
const aimingMs = 600;
const longestAnswerMs = 5000;
const samePlacePx = 20;

interface Press {
  aimedAt: Element;
  x: number;
  y: number;
  /** What lies there now, and since when. */
  found: Element | null;
  foundMs: number;
}

/** What has got the focus without a hand's doing, and when, until something is typed. */
let given: { element: HTMLElement; sinceMs: number } | null = null;

/** For what follows an act by itself: an Enter that comes too soon was still meant for the act, and does nothing there. */
export function giveFocus(element: HTMLElement): void {
  element.focus({ preventScroll: true });
  given = { element, sinceMs: performance.now() };
}

function guardDoublePresses(): () => void {
  const guarding = new AbortController();
  const options = { capture: true, signal: guarding.signal };
  let first: Press | null = null;
  let isFinger = false;
  let isDropping = false;

  function noteFinger({ pointerType }: PointerEvent) {
    isFinger = pointerType !== "mouse";
  }
  /** Whoever scrolls, types or scans does something else before the next tap. */
  function forget() {
    first = null;
  }
  // A tap sends mouse events too. Their `detail` counts the presses in quick succession at one place.
  function begin(event: MouseEvent) {
    isDropping = first !== null && (event.detail > 1 ? !canRepeat(first) : isFinger && isTooSoon(first, event));
    if (isDropping) return drop(event);
    first = pressOf(event);
    if (first) watch(first, event.timeStamp + longestAnswerMs);
  }
  /** Not the clicks of keys and scripts, whose `detail` is 0. */
  function finish(event: MouseEvent) {
    if (isDropping && event.detail > 0) drop(event);
  }
  function takeKey(event: KeyboardEvent) {
    forget();
    // A scan on a button leaves no text.
    if (event.key !== "Enter") given = null;
    else if (isUnmeant(event)) drop(event);
  }
  function noteText() {
    given = null;
  }
  function watch(press: Press, endMs: number) {
    requestAnimationFrame((nowMs) => {
      if (press !== first) return;
      if (nowMs > endMs) return forget();
      lookAgain(press, nowMs);
      watch(press, endMs);
    });
  }

  addEventListener("pointerdown", noteFinger, options);
  addEventListener("pointercancel", forget, options);
  addEventListener("keydown", takeKey, options);
  addEventListener("input", noteText, options);
  addEventListener("mousedown", begin, options);
  addEventListener("click", finish, options);
  return () => {
    guarding.abort();
    forget();
  };
}

function pressOf({ target, clientX: x, clientY: y, timeStamp }: MouseEvent): Press | null {
  const aimedAt = target instanceof Element ? controlOf(target) : null;
  return aimedAt && { aimedAt, x, y, found: aimedAt, foundMs: timeStamp };
}

function lookAgain(press: Press, nowMs: number): void {
  const found = controlOf(document.elementFromPoint(press.x, press.y));
  if (found !== press.found) Object.assign(press, { found, foundMs: nowMs });
}

function isTooSoon(press: Press, { clientX, clientY, timeStamp }: MouseEvent): boolean {
  lookAgain(press, timeStamp);
  const isSamePlace = Math.hypot(clientX - press.x, clientY - press.y) < samePlacePx;
  return isSamePlace && !isStillThere(press) && timeStamp - press.foundMs < aimingMs;
}

function canRepeat(press: Press): boolean {
  const startsOrOpens = press.aimedAt.matches("[aria-busy], [aria-expanded]");
  return isStillThere(press) && !startsOrOpens;
}

const isStillThere = ({ aimedAt, x, y }: Press) => aimedAt.contains(document.elementFromPoint(x, y));

/** The keyboard repeats a key that is held. Only a long text has a use for that. */
function isUnmeant({ repeat, target, timeStamp }: KeyboardEvent): boolean {
  if (repeat) return !(target instanceof HTMLTextAreaElement);
  return given !== null && target === given.element && timeStamp - given.sinceMs < aimingMs;
}

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
