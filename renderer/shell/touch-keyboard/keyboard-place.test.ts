/*
 * Checks where the keypad lands in a window 1366 pixels wide, with one case or more for every
 * branch of placeKeypad.
 */
import { expect, test } from "vitest";
import { placeKeypad } from "./keyboard-place.ts";

const span = ([left, right]: readonly [number, number]) => ({ left, right });

// The columns are form, field and expected place. In the first case 1366 - 963 - 24 leaves 379,
// capped at 360. In the last, 232 + (1023 - 360) / 2 is 563.5, rounded to 564.
test.each([
  ["right of a dialog, as wide as the room", [403, 963], [427, 939], { left: 975, width: 360 }],
  ["narrower beside a wide form", [232, 1014], [249, 617], { left: 1026, width: 328 }],
  ["left of a panel at the right edge", [986, 1346], [1003, 1160], { left: 614, width: 360 }],
  ["over a full page, away from a field at the left", [232, 1346], [249, 617], { left: 994, width: 360 }],
  ["over a full page, away from a field at the right", [232, 1346], [1100, 1330], { left: 12, width: 360 }],
  ["between the name and the figures of a long row", [232, 1346], [1255, 1331], { left: 564, width: 360 }],
] as const)("the keypad stands %s", (_name, form, field, place) => {
  expect(placeKeypad(span(form), span(field), 1366)).toEqual(place);
});
