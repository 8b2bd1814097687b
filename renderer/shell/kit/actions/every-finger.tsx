import { useEffect } from "react";
import { flushSync } from "react-dom";

/**
 * The browser makes no click of a press during which another finger touches the screen, nor of a long one. Two hands
 * that type in turns overlap all the time, and one may rest on the screen. Such presses get their clicks here, in the
 * order in which the fingers came down.
 *
 * What has `data-counts-presses`, such as a key, takes every press that also ends on it. Elsewhere a long press is a
 * hand that rests.
 */
export function EveryFinger() {
  useEffect(countEveryFinger, []);
  return null;
}

interface Press {
  start: Touch;
  startMs: number;
  isDown: boolean;
  isAlone: boolean;
  hasMoved: boolean;
  /** The clicks of later presses wait for this one until then. */
  goesFirstUntilMs: number;
  /** Absent while the finger is down, and where the browser makes the click. */
  sendClick?: () => void;
}

const longestTapMs = 400;
/** The browser's click comes a moment after the finger is up, if at all. */
const longestWaitMs = 300;
/** A finger that goes farther scrolls. */
const longestWayPx = 15;

function countEveryFinger(): () => void {
  const counting = new AbortController();
  const options = { capture: true, signal: counting.signal };
  let presses: readonly Press[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const pressOf = ({ identifier }: Touch) =>
    presses.find(({ isDown, start }) => isDown && start.identifier === identifier);
  const isLeftToBrowser = ({ isDown, sendClick }: Press) => !isDown && !sendClick;
  function remove(press: Press | undefined) {
    presses = presses.filter((other) => other !== press);
  }

  function begin({ changedTouches, touches, timeStamp: startMs }: TouchEvent) {
    for (const start of changedTouches) {
      // The end of a press is not reported when its target has gone meanwhile.
      remove(pressOf(start));
      const goesFirstUntilMs = startMs + longestWaitMs;
      presses = [...presses, { start, startMs, isDown: true, isAlone: true, hasMoved: false, goesFirstUntilMs }];
    }
    if (touches.length > 1) for (const press of presses) press.isAlone &&= !press.isDown;
  }
  function move({ changedTouches }: TouchEvent) {
    for (const touch of changedTouches) {
      const press = pressOf(touch);
      if (press) press.hasMoved ||= wayPx(press.start, touch) > longestWayPx;
    }
  }
  function end(event: TouchEvent) {
    for (const touch of event.changedTouches) {
      const press = pressOf(touch);
      if (!press) continue;
      press.isDown = false;
      const isTap = !press.hasMoved && event.timeStamp - press.startMs < longestTapMs;
      if (isTap && press.isAlone) {
        press.goesFirstUntilMs = performance.now() + longestWaitMs;
        continue;
      }
      const pressed = pressedBy(press, touch, isTap);
      if (pressed) {
        event.preventDefault();
        press.sendClick = () => click(pressed, touch);
      } else {
        remove(press);
      }
    }
    sendClicks(event.timeStamp);
  }
  function cancel({ changedTouches }: TouchEvent) {
    for (const touch of changedTouches) remove(pressOf(touch));
    sendClicks();
  }

  /** The browser begins a click of its own. */
  function sendEarlierClicks({ isTrusted }: Event) {
    const clicked = presses.findIndex(isLeftToBrowser);
    if (isTrusted && clicked > 0) for (const press of presses.slice(0, clicked)) send(press);
  }
  function noteClick({ isTrusted }: Event) {
    if (!isTrusted) return;
    remove(presses.find(isLeftToBrowser));
    clearTimeout(timer);
    timer = setTimeout(sendClicks);
  }
  function sendClicks(nowMs = performance.now()) {
    clearTimeout(timer);
    for (const press of presses) {
      const waitMs = press.goesFirstUntilMs - nowMs;
      if (!press.sendClick && waitMs > 0) {
        timer = setTimeout(sendClicks, waitMs);
        return;
      }
      send(press);
    }
  }
  function send(press: Press) {
    // A hand that rests counts when it leaves.
    if (press.isDown) return;
    remove(press);
    // The next click finds the page as this one has left it.
    flushSync(() => press.sendClick?.());
  }

  addEventListener("touchstart", begin, { ...options, passive: true });
  addEventListener("touchmove", move, { ...options, passive: true });
  addEventListener("touchend", end, { ...options, passive: false });
  addEventListener("touchcancel", cancel, options);
  addEventListener("mousedown", sendEarlierClicks, options);
  addEventListener("click", noteClick, options);
  return () => {
    counting.abort();
    clearTimeout(timer);
  };
}

const wayPx = (from: Touch, to: Touch) => Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY);

const controls = "button, a, input, textarea, select, label, summary, [tabindex]";
export const controlOf = (element: Element | null) => element?.closest(controls) ?? element;

/** What was meant by a press of which the browser makes no click. */
function pressedBy({ start, hasMoved }: Press, { clientX, clientY }: Touch, isTap: boolean): Element | null {
  const control = controlOf(start.target as Element);
  const found = document.elementFromPoint(clientX, clientY);
  if (!control?.contains(found) || control.matches(":disabled")) return null;
  const hasScrolled = hasMoved && getComputedStyle(control).touchAction !== "none";
  return isTap || (control.matches("[data-counts-presses]") && !hasScrolled) ? found : null;
}

/** Sends what the browser sends after a tap. */
function click(target: Element, { clientX, clientY }: Touch): void {
  const press = { bubbles: true, cancelable: true, composed: true, view: window, detail: 1, clientX, clientY };
  const isTaken = !target.dispatchEvent(new MouseEvent("mousedown", press));
  const control = controlOf(target);
  if (!isTaken && control instanceof HTMLElement) control.focus({ preventScroll: true, focusVisible: false });
  target.dispatchEvent(new MouseEvent("mouseup", press));
  target.dispatchEvent(new PointerEvent("click", { ...press, pointerType: "touch" }));
}
