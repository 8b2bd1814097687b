import { type ReactNode, useLayoutEffect, useRef } from "react";
import { useInterval } from "../../hooks/use-interval.ts";

/** From the most to the least preferred. The style sheet knows where each one is. */
const places = ["usual", "opposite", "top left", "bottom left", "top right"];
/** What the user needs next: a control, a dialog's title, the total, a ticket's newest line. Other rows can wait. */
const needed = "button:not(.record), input, select, textarea, .modal > header h2, output, [aria-selected=true]";
/** Less than the height of the smallest control. */
const probeStepPx = 24;
const checkEveryMs = 200;

/** The stack of toasts. It gives way to what lies under it, also when that appears later, as a dialog does. */
export function Toasts({ children }: { children: readonly ReactNode[] }) {
  const stack = useRef<HTMLDivElement>(null);
  const giveWay = () => void (stack.current && moveToFreePlace(stack.current));
  useLayoutEffect(giveWay);
  useInterval(giveWay, children.length > 0 ? checkEveryMs : null);
  return (
    <div ref={stack} className="toasts" role="status">
      {children}
    </div>
  );
}

function moveToFreePlace(stack: HTMLElement): void {
  if (!stack.hasChildNodes()) {
    delete stack.dataset.place;
    return;
  }
  let best = { place: stack.dataset.place ?? "usual", covered: Number.POSITIVE_INFINITY };
  // Its present place comes first: it moves only for a better one.
  for (const place of new Set([best.place, ...places])) {
    stack.dataset.place = place;
    const covered = countCovered(stack);
    if (covered < best.covered) best = { place, covered };
    if (covered === 0) break;
  }
  stack.dataset.place = best.place;
}

/** A toast takes no presses, so each probe finds what a finger would hit there. */
function countCovered(stack: HTMLElement): number {
  const found = [...stack.children].flatMap((toast) => {
    const { left, right, top, bottom } = toast.getBoundingClientRect();
    return probes(left, right).flatMap((x) => probes(top, bottom).map((y) => document.elementFromPoint(x, y)));
  });
  return new Set(found.map((element) => element?.closest(needed)).filter(Boolean)).size;
}

function probes(from: number, to: number): number[] {
  const steps = Math.max(1, Math.ceil((to - from) / probeStepPx));
  return Array.from({ length: steps + 1 }, (_, step) => from + 1 + (step * (to - from - 2)) / steps);
}
