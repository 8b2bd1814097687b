// The floating keyboard covers a part of the window. The page ends above it, and the field is scrolled into what is left.
import { type RefObject, useEffectEvent, useLayoutEffect } from "react";
import { fieldFrame } from "../kit/fields/focus-field.ts";
import type { TouchField } from "./field.ts";
import { keypadRoomPx, type Place, placeKeypad, placeLetterKeys } from "./keyboard-place.ts";
import { isNumericMode } from "./keys.ts";
import { afterPress } from "./press.ts";
import type { OpenField } from "./use-open-field.ts";

const gapPx = 12;
/** Where there is room, the next field shows too, so that it can be touched. Of one that is farther away, this much. */
const longestWayToNextPx = 120;
/** Inside `data-results-below`, the first results of a search count as a part of its field. It may give their height. */
const resultsPx = 200;

/** The till does not scroll. It moves up for as long as the keys cover its field. */
const tillSelector = "[data-till]";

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

    let isCurrent = true;
    const arrange = () => {
      if (!isCurrent) return;
      if (!target.isConnected) return reportGone();
      placeKeyboard(keys, target, isNumericMode(mode));
      makeRoom(keys, target);
      reveal(target, keys);
    };
    arrange();
    // An error that appears makes the field and its form taller, a notice makes its area shorter.
    const watcher = new ResizeObserver(() => requestAnimationFrame(() => afterPress(arrange)));
    for (const element of [fieldFrame(target), target.form, scrollingAreas(target)[0], document.body]) {
      if (element) watcher.observe(element);
    }
    return () => {
      isCurrent = false;
      watcher.disconnect();
    };
  }, [keyboard, openField]);

  useLayoutEffect(() => {
    if (!isOpen) return;
    return () => {
      for (const name of roomNames) document.documentElement.style.removeProperty(name);
    };
  }, [isOpen]);
}

/** What dialogs, popups, toasts and the page leave free for the keys. */
const roomNames = ["--keyboard-height", "--page-end", "--page-lift", "--page-room", "--field-room"];

function placeKeyboard(keys: HTMLElement, field: TouchField, isKeypad: boolean): void {
  const form = field.closest(".modal, .popup") ?? field.closest(".card") ?? field.form ?? field;
  keys.removeAttribute("style");
  if (isKeypad) {
    const placeBeside = () => placeKeypad(form.getBoundingClientRect(), field.getBoundingClientRect(), innerWidth);
    moveTo(keys, placeBeside());
    // A wide dialog moves aside: above the keypad only a strip of it would be left. It stays there until it is closed,
    // so that the finger which leaves the keys finds its buttons where they were.
    const backdrop = form.parentElement;
    if (form.matches(".modal") && backdrop && sharesColumn(form, keys)) {
      backdrop.style.setProperty("--keypad-room", `${keypadRoomPx}px`);
      moveTo(keys, placeBeside());
    }
  } else {
    const lastButton = form.matches(".card") && form.querySelector(":scope > footer .button.primary");
    const place =
      placeLetterKeys(form.getBoundingClientRect()) ??
      (lastButton && placeLetterKeys(lastButton.getBoundingClientRect()));
    if (place) moveTo(keys, place);
  }
  // Dialogs, popups and toasts make room by this height.
  const height = sharesColumn(form, keys) ? innerHeight - keys.offsetTop : 0;
  document.documentElement.style.setProperty("--keyboard-height", `${height}px`);
}

/** Where the keys lie over the field's column, the page ends above them. */
function makeRoom(keys: HTMLElement, field: TouchField): void {
  const frame = fieldFrame(field);
  const isCovered = sharesColumn(frame, keys);
  const page = field.closest<HTMLElement>(".page:not(.fixed)");
  // On a fixed page each card scrolls by itself. A search above the cards is clear of the keys as it is.
  const cards = field.closest<HTMLElement>(".page.fixed > :is(.split, .fills)");
  const bar = page?.querySelector<HTMLElement>(":scope > .action-bar");
  // Keys beside the field stand on the bar that saves the page.
  if (bar && !isCovered) keys.style.marginBottom = `${bar.offsetHeight}px`;

  const heightPx = innerHeight - keys.offsetTop;
  const area = scrollingAreas(field).findLast((scrolls) => cards?.contains(scrolls)) ?? cards;
  const room = {
    "--page-end": isCovered && (page || cards) ? heightPx : 0,
    // What stands above the fields leaves the window, so that they keep their room.
    "--page-lift": isCovered && area ? distanceFromTop(area) : 0,
    // What the keys cover beside the field can be scrolled clear of them.
    "--page-room": !isCovered && page && !bar ? heightPx : 0,
    "--field-room": frame.clientHeight + 2 * gapPx,
  };
  for (const [name, px] of Object.entries(room)) document.documentElement.style.setProperty(name, `${px}px`);
}

/** Of its page, which may be lifted already. */
function distanceFromTop(element: Element): number {
  const page = element.closest(".page") ?? element;
  return element.getBoundingClientRect().top - page.getBoundingClientRect().top;
}

function moveTo(keys: HTMLElement, { left, width }: Place): void {
  Object.assign(keys.style, { left: `${left}px`, width: `${width}px`, margin: "0" });
}

function reveal(field: TouchField, keys: HTMLElement): void {
  const frame = fieldFrame(field);
  const results = frame.closest<HTMLElement>("[data-results-below]")?.dataset.resultsBelow;
  const belowPx = results === undefined ? gapPx : Number(results) || resultsPx;
  frame.scrollIntoView({ block: "nearest" });
  for (const area of scrollingAreas(frame)) {
    const nextPx = area.matches(tillSelector) ? 0 : wayToNextField(frame, area);
    const hiddenPx = hiddenBelow(frame, area, keys) + belowPx + nextPx;
    if (hiddenPx > 0) moveUp(area, Math.min(hiddenPx, roomAbove(frame, area)));
  }
  // The button that sends the form comes along where both have room.
  const button = sendingButton(field);
  if (!button) return;
  for (const area of scrollingAreas(button)) {
    const hiddenPx = hiddenBelow(button, area, keys) + gapPx;
    const isFree = !area.contains(frame) || hiddenPx <= roomAbove(frame, area);
    if (hiddenPx > 0 && isFree) moveUp(area, hiddenPx);
  }
}

/** From the end of this field to the end of the first one below it. */
function wayToNextField(frame: Element, area: Element): number {
  const { bottom } = frame.getBoundingClientRect();
  for (const control of area.querySelectorAll("input, textarea, select")) {
    const next = fieldFrame(control).getBoundingClientRect();
    if (next.top >= bottom) return Math.min(next.bottom - bottom, longestWayToNextPx);
  }
  return 0;
}

function moveUp(area: HTMLElement, px: number): void {
  if (!area.matches(tillSelector)) {
    area.scrollTop += px;
    return;
  }
  const root = document.documentElement.style;
  root.setProperty("--page-lift", `${Number.parseFloat(root.getPropertyValue("--page-lift")) + px}px`);
}

/** The form's own, or else the blue button of its card. None where it is always in sight. */
function sendingButton(field: TouchField): Element | null {
  const isSubmit = (element: Element) => element instanceof HTMLButtonElement && element.type === "submit";
  const button =
    [...(field.form?.elements ?? [])].find(isSubmit) ??
    field.closest(":is(.card, .card *):has(.button.primary)")?.querySelector(".button.primary");
  return button?.closest(".action-bar") ? null : (button ?? null);
}

/** How much of the element is below the area's edge, behind a bar that sticks there, or behind the keys. */
function hiddenBelow(element: Element, area: Element, keys: HTMLElement): number {
  const stickyPx = Number.parseFloat(getComputedStyle(area).scrollPaddingBottom) || 0;
  const edge = area.getBoundingClientRect().bottom - stickyPx;
  const end = sharesColumn(element, keys) ? Math.min(edge, keys.offsetTop) : edge;
  return Math.ceil(element.getBoundingClientRect().bottom - end);
}

/** How far the area can scroll before the field leaves it at the top. */
function roomAbove(frame: Element, area: Element): number {
  const stickyPx = Number.parseFloat(getComputedStyle(area).scrollPaddingTop) || 0;
  return Math.max(0, frame.getBoundingClientRect().top - area.getBoundingClientRect().top - stickyPx - gapPx);
}

/** From the innermost to the outermost, with the till. */
function scrollingAreas({ parentElement: parent }: Element): HTMLElement[] {
  if (!parent) return [];
  const scrolls = ["auto", "scroll"].includes(getComputedStyle(parent).overflowY) || parent.matches(tillSelector);
  return [...(scrolls ? [parent] : []), ...scrollingAreas(parent)];
}

function sharesColumn(one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right;
}
