import { useEffect } from "react";

/**
 * The service often answers between the two taps of a double tap, and the touch keyboard moves the page for its field.
 * The second tap would then repeat the work, or hit whatever has taken the place: "Valider" under "Réceptionner", the
 * next field or a key under the field, the backdrop of a dialog that has just opened. Such a tap is dropped. What stays
 * in its place and starts no work, such as "+", takes every tap.
 */
export function DoublePressGuard() {
  useEffect(guardDoublePresses, []);
  return null;
}

interface Press {
  aimedAt: Element;
  x: number;
  y: number;
}

function guardDoublePresses(): () => void {
  const guarding = new AbortController();
  const options = { capture: true, signal: guarding.signal };
  let first: Press | null = null;
  let isDropping = false;

  // A tap sends mouse events too. Their `detail` counts the presses in quick succession at one place.
  function begin(event: MouseEvent) {
    isDropping = event.detail > 1 && first !== null && !canRepeat(first);
    if (isDropping) drop(event);
    else first = pressOf(event);
  }
  function finish(event: MouseEvent) {
    if (isDropping && event.detail > 1) drop(event);
  }

  addEventListener("mousedown", begin, options);
  addEventListener("click", finish, options);
  return () => guarding.abort();
}

const controls = "button, a, input, textarea, select, label, summary, [tabindex]";

function pressOf({ target, clientX: x, clientY: y }: MouseEvent): Press | null {
  return target instanceof Element ? { aimedAt: target.closest(controls) ?? target, x, y } : null;
}

function canRepeat({ aimedAt, x, y }: Press): boolean {
  const isStillThere = aimedAt.contains(document.elementFromPoint(x, y));
  const startsWork = aimedAt.hasAttribute("aria-busy");
  return isStillThere && !startsWork;
}

function drop(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
