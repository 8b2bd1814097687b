// What changes by itself waits until nobody uses the page. Otherwise a row could move away under a finger that aims at it.

const restMs = 1000;
const signsOfUse = [
  ...["pointerdown", "pointermove", "pointerup", "pointercancel", "touchmove", "touchend", "touchcancel"],
  ...["wheel", "scroll", "keydown", "keyup"],
];

let isPressing = false;
let isKeyHeld = false;
let lastUseMs = Number.NEGATIVE_INFINITY;
/**
 * The field that was pressed, typed into or reached by Tab, or the page itself for keys that no field has taken. Null once
 * Enter or a press elsewhere has asked for something.
 */
let fieldInUse: Element | null = null;

export function watchHands(): () => void {
  const watching = new AbortController();
  function note(event: Event) {
    lastUseMs = performance.now();
    // Not counted by its events: the end of a press can go elsewhere, as into the list of a select.
    if (event instanceof PointerEvent) isPressing = event.buttons > 0 && event.type !== "pointercancel";
    // Once a finger scrolls, only these tell that it still lies on the page.
    if (event instanceof TouchEvent) isPressing = event.touches.length > 0;
    if (event instanceof KeyboardEvent) isKeyHeld = event.type === "keydown";
    if (event.type === "pointerdown" || event.type === "keydown") noteField(event);
  }
  for (const sign of signsOfUse) {
    addEventListener(sign, note, { capture: true, passive: true, signal: watching.signal });
  }
  return () => {
    watching.abort();
    isPressing = false;
  };
}

function noteField(event: Event): void {
  const target = event.target as Element;
  // To close the touch keyboard by its ✕ is neither to type nor to ask, nor is to hold Shift for the digits that follow.
  if (target.closest(".keyboard > header") || isForNextKey(event) || isLineFeed(event)) return;
  // The touch keyboard types into the field that has the focus, and its ✓ asks as Enter does.
  const field = target.closest(".keyboard") ? document.activeElement : target;
  const asks =
    event instanceof KeyboardEvent
      ? /^(Enter|Tab|Escape|F\d+)$/.test(event.key)
      : target.closest(".keyboard .ok") !== null;
  fieldInUse = field?.matches("input, select, textarea, body") && !asks ? field : null;
  // Tab has led on into the next field, unless it came from a scanner.
  if (event instanceof KeyboardEvent && event.key === "Tab")
    setTimeout(() => {
      if (!event.defaultPrevented) fieldInUse = document.activeElement;
    });
}

const isForNextKey = (event: Event): boolean =>
  event instanceof KeyboardEvent && /^(Shift|Control|CapsLock|NumLock|AltGraph)$/.test(event.key);

/** Ctrl+J, which some scanners send after a code's Enter. */
const isLineFeed = (event: Event): boolean =>
  event instanceof KeyboardEvent && event.ctrlKey && event.key.toLowerCase() === "j";

/** Whether somebody is busy in a field since they asked for something. The answer then leaves the focus there. */
export const hasGoneOn = (): boolean => fieldInUse !== null && fieldInUse === document.activeElement;

/** Resolves once nobody has pressed, scrolled, moved the mouse or typed for a second. */
export async function handsAtRest(): Promise<void> {
  for (;;) {
    const waitMs = isPressing ? restMs : lastUseMs + restMs - performance.now();
    if (waitMs <= 0) return;
    await new Promise((resolve) => setTimeout(resolve, waitMs));
  }
}

/** Resolves once nobody has typed for so long. A held Backspace pauses behind the first letter, but its hand doesn't rest. */
export async function typingAtRest(pauseMs: number): Promise<void> {
  do await new Promise((resolve) => setTimeout(resolve, pauseMs));
  while (isKeyHeld && performance.now() < lastUseMs + restMs);
}
