// The floating keyboard lies over the page, which keeps its size. The field is scrolled to where the keys leave it free.
import { type RefObject, useEffectEvent, useLayoutEffect } from "react";
import { fieldFrame } from "../kit/fields/focus-field.ts";
import type { TouchField } from "./field.ts";
import { keypadRoomPx, type Place, placeKeypad, placeLetterKeys } from "./keyboard-place.ts";
import { isNumericMode } from "./keys.ts";
import { afterPress } from "./press.ts";
import type { OpenField } from "./use-open-field.ts";

const gapPx = 12;
/** Where there is room, the beginning of the next field shows too, so that it can be touched. */
const nextFieldPx = 56;
/** Inside `data-results-below`, the first results of a search count as a part of its field. */
const resultsPx = 200;

/** Places the floating keyboard, and keeps the open field with its label and error in sight. */
export function useFieldInSight(
  keyboard: RefObject<HTMLElement | null>,
  openField: OpenField | null,
  onFieldGone: () => void,
): void {
  const reportGone = useEffectEvent(onFieldGone);
  const isOpen = openField !== null;

  useLayoutEffect(() => {
    const keys = keyboard.current;
    if (!keys || !openField) return;
    const { target, mode } = openField;
    const area = scrollingAreas(target).find((element) => element.matches(":is(.page, .scroll):not(.modal *)"));
    const page = target.closest<HTMLElement>(".page");
    area?.setAttribute("data-under-keyboard", "");

    let isCurrent = true;
    const arrange = () => {
      if (!isCurrent) return;
      if (!target.isConnected) return reportGone();
      placeKeyboard(keys, target, isNumericMode(mode));
      reveal(fieldFrame(target), keys, page);
    };
    arrange();
    // An error that appears makes the field taller, a notice makes its area shorter.
    const watcher = new ResizeObserver(() => requestAnimationFrame(() => afterPress(arrange)));
    for (const element of [fieldFrame(target), area, document.body]) if (element) watcher.observe(element);
    return () => {
      isCurrent = false;
      watcher.disconnect();
      area?.removeAttribute("data-under-keyboard");
      page?.style.removeProperty("--lift");
    };
  }, [keyboard, openField]);

  useLayoutEffect(() => {
    if (!isOpen) return;
    return () => {
      for (const name of ["--keyboard-height", "--keypad-room"]) document.documentElement.style.removeProperty(name);
    };
  }, [isOpen]);
}

function placeKeyboard(keys: HTMLElement, field: TouchField, isKeypad: boolean): void {
  const form = field.closest(".modal, .popup") ?? field.closest(".card") ?? field.form ?? field;
  const root = document.documentElement.style;
  keys.removeAttribute("style");
  root.removeProperty("--keypad-room");
  if (isKeypad) {
    const placeBeside = () => placeKeypad(form.getBoundingClientRect(), field.getBoundingClientRect(), innerWidth);
    moveTo(keys, placeBeside());
    // A wide dialog moves aside: above the keypad only a strip of it would be left.
    if (form.matches(".modal") && sharesColumn(form, keys)) {
      root.setProperty("--keypad-room", `${keypadRoomPx}px`);
      moveTo(keys, placeBeside());
    }
  } else {
    const place = placeLetterKeys(form.getBoundingClientRect());
    if (place) moveTo(keys, place);
  }
  // The button that saves the page stays within reach.
  const bar = field.closest(".page")?.querySelector(":scope > .action-bar");
  if (bar instanceof HTMLElement) keys.style.marginBottom = `${bar.offsetHeight}px`;
  // Dialogs, popups and toasts make room by this height.
  const height = sharesColumn(form, keys) ? innerHeight - keys.offsetTop : 0;
  root.setProperty("--keyboard-height", `${height}px`);
}

function moveTo(keys: HTMLElement, { left, width }: Place): void {
  Object.assign(keys.style, { left: `${left}px`, width: `${width}px`, margin: "0" });
}

function reveal(frame: Element, keys: HTMLElement, page: HTMLElement | null): void {
  frame.scrollIntoView({ block: "nearest" });
  const belowPx = frame.closest("[data-results-below]") ? resultsPx : gapPx;
  const coveredPx = () => Math.ceil(frame.getBoundingClientRect().bottom + belowPx - keys.offsetTop);
  if (!sharesColumn(frame, keys)) return;
  for (const area of scrollingAreas(frame)) {
    if (coveredPx() > 0) area.scrollTop += Math.min(coveredPx() + nextFieldPx, roomAbove(frame, area));
  }
  if (!page || coveredPx() <= 0) return;
  // The area itself begins too low, or nothing scrolls: the whole page moves up by the rest.
  const liftPx = Number.parseFloat(page.style.getPropertyValue("--lift") || "0") + coveredPx();
  page.style.setProperty("--lift", `${liftPx}px`);
}

/** How far the area can scroll before the field leaves it at the top. */
function roomAbove(frame: Element, area: Element): number {
  const stickyPx = Number.parseFloat(getComputedStyle(area).scrollPaddingTop) || 0;
  return Math.max(0, frame.getBoundingClientRect().top - area.getBoundingClientRect().top - stickyPx - gapPx);
}

/** From the innermost to the outermost. */
function scrollingAreas({ parentElement: parent }: Element): HTMLElement[] {
  if (!parent) return [];
  const scrolls = ["auto", "scroll"].includes(getComputedStyle(parent).overflowY);
  return [...(scrolls ? [parent] : []), ...scrollingAreas(parent)];
}

function sharesColumn(one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right;
}
