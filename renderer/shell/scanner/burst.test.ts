/*
 * Replays keystrokes with made-up times through the scan detector and checks which code it finds
 * at the end, or that it takes them for a hand's. Each row lists keys with their pauses, and press
 * feeds them to a new detector, so that rows share no state. The first table checks the code, the
 * second the keys left in front of it.
 */
import { expect, test } from "vitest";
import { createScanDetector, textOf } from "./burst.ts";

/** Each key with the milliseconds since the key before. */
type Keys = [key: string | undefined, gapMs: number, repeat?: boolean][];
/**
 * The gap also stands before the first key, where it joins this text to the keys before it.
 */
const typed = (text: string, gapMs: number): Keys => [...text].map((key) => [key, gapMs]);

/**
 * Only the answer to the last key counts, so a scan that ended earlier in the row is dropped. The
 * very first gap has no effect, since the detector has no key before it to measure from.
 */
function press(keys: Keys) {
  const detector = createScanDetector();
  let timeStamp = 1000;
  const scans = keys.map(([key, gapMs, repeat = false]) => {
    timeStamp += gapMs;
    return detector.take({ key, repeat, timeStamp }, null);
  });
  return scans.at(-1);
}

// The key that opens a run may follow a long pause. After "5000", the "8" comes 150 ms later, and
// with "020" and Enter makes five keystrokes within 45 ms of each other: enough for the run of
// four, so the code is "8020".
test.each<[string, Keys, string | null]>([
  ["a barcode", [...typed("6180000000690", 10), ["Enter", 80]], "6180000000690"],
  ["a barcode from a slow scanner", [...typed("01234565", 80), ["Tab", 80]], "01234565"],
  ["a short code, whose pauses the browser has rounded up", [["R", 900], ...typed("12", 45.1), ["Enter", 45.1]], "R12"],
  ["a code with capitals", [["A", 10], ["Shift", 5], ...typed("B1", 5), ["Enter", 10]], "AB1"],
  ["a code after a code", [...typed("61800", 10), ["Enter", 10], ...typed("123", 10), ["Enter", 10]], "123"],
  ["a code just after an amount", [...typed("5000", 180), ["8", 150], ...typed("020", 10), ["Enter", 10]], "8020"],
  ["a scanner whose radio stops", [...typed("6180", 10), ["0", 400], ...typed("00", 10), ["Enter", 10]], "6180000"],
  [
    "a slow scanner whose radio stops, just after an amount",
    [...typed("50", 180), ["6", 90], ...typed("18000000", 60), ["0", 400], ...typed("1234567", 60), ["Enter", 60]],
    "61800000001234567",
  ],
  ["a price on a number pad", [...typed("12.50", 75), ["Tab", 75]], null],
  ["a telephone number with the last digit of a barcode", [...typed("2290197001235", 100), ["Tab", 100]], null],
  ["a date with a time", [...typed("311220261830", 90), ["Tab", 90]], null],
  ["a barcode that is typed", [...typed("6180000", 180), ...typed("000690", 90), ["Tab", 90]], null],
  ["a PIN that is typed all day", [...typed("1470", 55), ["Enter", 55]], null],
  ["pairs of keys almost at once", [["1", 900], ["2", 5], ["5", 110], ...typed("0", 5), ["Enter", 70]], null],
  ["a key for three zeros", [["5", 900], ["0", 150], ...typed("00", 4), ["Enter", 70]], null],
  ["a code just after that key", [["0", 900], ...typed("00", 4), ["8", 150], ...typed("020", 9), ["Enter", 9]], "8020"],
  ["a word with a quick end", [...typed("huil", 120), ...typed("ess", 50), ["Enter", 70]], null],
  ["two quick keys", [...typed("45", 10), ["Enter", 10]], null],
  ["Enter by hand after a code", [...typed("61800", 10), ["Enter", 81]], null],
  ["a second Enter", [...typed("61800", 10), ["Enter", 10], ["Enter", 10]], null],
  [
    "a key that is taken back",
    [...typed("Awa Kosou", 60), ["Backspace", 60], ["Backspace", 60], ...typed("sou", 60), ["Enter", 60]],
    null,
  ],
  ["a key that is held", [["0", 10], ...Array(5).fill(["0", 30, true]), ["Enter", 30]], null],
  ["the choice of a suggestion", [...typed("Awa", 10), [undefined, 10]], null],
])("%s", (_name, keys, code) => {
  expect(press(keys)?.code ?? null).toEqual(code);
});

// "618" is three keystrokes, one too few for a run by itself, so it is handed over as what came
// before "000". A pause of 501 ms is past the limit of 500 and clears it.
test.each<[string, Keys, string]>([
  ["a scanner whose radio stops after three keys", [...typed("618", 10), ["0", 400], ...typed("00", 10)], "618"],
  ["a hand that has rested", [...typed("618", 10), ["0", 501], ...typed("00", 10)], ""],
])("what came before a code: %s", (_name, keys, before) => {
  expect(textOf(press([...keys, ["Enter", 10]])?.before ?? [])).toBe(before);
});
