import { useEffect } from "react";

/**
 * The service often answers between the two taps of a double tap. The second tap would then repeat the work, or hit
 * whatever has taken the button's place: "Valider" under "Réceptionner", or the backdrop of a dialog that has just
 * opened. Such a tap is dropped. A button that stays and starts no work, such as "+", takes every tap.
 */
export function DoublePressGuard() {
  useEffect(guardDoublePresses, []);
  return null;
}

interface ButtonPress {
  button: Element;
  x: number;
  y: number;
}

function guardDoublePresses(): () => void {
  const guarding = new AbortController();
  const options = { capture: true, signal: guarding.signal };
  let first: ButtonPress | null = null;
  let isDropping = false;

  // A tap sends mouse events too. Their `detail` counts the presses in quick succession at one place.
  function begin(event: MouseEvent) {
    isDropping = event.detail > 1 && first !== null && !canRepeat(first);
    if (isDropping) drop(event);
    else first = buttonPressOf(event);
  }
  function finish(event: MouseEvent) {
    if (isDropping && event.detail > 1) drop(event);
  }

  addEventListener("mousedown", begin, options);
  addEventListener("click", finish, options);
  return () => guarding.abort();
}

function buttonPressOf({ target, clientX: x, clientY: y }: MouseEvent): ButtonPress | null {
  const button = target instanceof Element ? target.closest("button") : null;
  return button && { button, x, y };
}

function canRepeat({ button, x, y }: ButtonPress): boolean {
  const isStillThere = button.contains(document.elementFromPoint(x, y));
  const startsWork = button.hasAttribute("aria-busy");
  return isStillThere && !startsWork;
}

function drop(event: MouseEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
