import { expect, test } from "vitest";
import { createScanDetector } from "./burst.ts";

/** Each key with the milliseconds since the key before. */
type Keys = [key: string | undefined, gapMs: number, repeat?: boolean][];
const typed = (text: string, gapMs: number): Keys => [...text].map((key) => [key, gapMs]);

function press(keys: Keys) {
  const detector = createScanDetector();
  const rules = { minCodeLength: 1, maxInterKeyDelayMs: 80, isField: true };
  let timeStamp = 1000;
  const scans = keys.map(([key, gapMs, repeat = false]) => {
    timeStamp += gapMs;
    return detector.take({ key, repeat, timeStamp }, null, rules);
  });
  return { detector, scan: scans.at(-1) };
}

test.each<[string, Keys, string | null]>([
  ["a scan", [...typed("6180000000690", 10), ["Enter", 80]], "6180000000690"],
  ["a short scan, whose pauses the browser has rounded", [["4", 900], ...typed("711", 40.1), ["Enter", 40]], "4711"],
  ["a scan that ends with Tab", [...typed("61800", 10), ["Tab", 10]], "61800"],
  ["a scan after typing", [...typed("Riz", 200), ["6", 900], ...typed("18", 10), ["Enter", 10]], "618"],
  ["a scan after a scan", [...typed("61800", 10), ["Enter", 10], ...typed("123", 10), ["Enter", 10]], "123"],
  ["a scan that stalls", [...typed("6180", 10), ["0", 400], ...typed("00", 10), ["Enter", 10]], "6180000"],
  ["a scanner as slow as a hand", [...typed("6180000000690", 100), ["Tab", 100]], "6180000000690"],
  ["a scan with capitals", [["A", 10], ["Shift", 5], ...typed("B1", 5), ["Enter", 10]], "AB1"],
  ["a scan after an amount", [...typed("5000", 180), ["8", 150], ...typed("020", 10), ["Enter", 10]], "8020"],
  ["a slow scan just after an amount", [...typed("5000", 180), ["8", 50], ...typed("020", 30), ["Enter", 30]], "8020"],
  ["a scan just after a digit", [["3", 900], ["A", 50], ...typed("RT-011", 10), ["Enter", 10]], "ART-011"],
  ["a barcode right after a digit", [["3", 900], ["0", 40], ...typed("1234565", 20), ["Enter", 20]], "01234565"],
  ["a scan after quick digits", [["4", 900], ["5", 8], ["0", 150], ...typed("123", 5), ["Enter", 5]], "0123"],
  [
    "a scan that stalls after an amount",
    [["5", 180], ["6", 90], ...typed("180", 10), ["0", 400], ...typed("12", 10), ["Tab", 10]],
    "6180012",
  ],
  ["a scanner that begins slowly", [["4", 900], ["7", 60], ...typed("1180", 20), ["Enter", 20]], "471180"],
  [
    "a capital, for which a scanner needs more time",
    [...typed("12", 180), ["A", 150], ["1", 40], ...typed("2345", 20), ["Enter", 20]],
    "A12345",
  ],
  ["the choice of a suggestion", [...typed("Awa", 10), [undefined, 10]], null],
  ["typing", [...typed("4500", 81), ["Enter", 10]], null],
  ["a number or a PIN that is typed all day", [...typed("1470", 55), ["Enter", 55]], null],
  ["pairs of keys almost at once", [["1", 900], ["2", 5], ["5", 110], ...typed("0", 5), ["Enter", 70]], null],
  [
    "a key for three zeros",
    [["5", 900], ["0", 150], ...typed("00", 4), ["0", 150], ...typed("00", 4), ["Enter", 70]],
    null,
  ],
  ["a phone number", [...typed("0197001236", 100), ["Tab", 100]], null],
  ["a word with a quick beginning", [...typed("Vis", 60), ...typed("serie", 120), ["Tab", 70]], null],
  ["a word with a quick end", [...typed("huil", 120), ...typed("ess", 50), ["Enter", 70]], null],
  ["two quick keys, although the shop has codes that short", [...typed("45", 10), ["Enter", 10]], null],
  ["Enter by hand after a scan", [...typed("61800", 10), ["Enter", 81]], null],
  ["a second Enter", [...typed("61800", 10), ["Enter", 10], ["Enter", 10]], null],
  ["a key that is held", [["0", 10], ...Array(5).fill(["0", 30, true]), ["Enter", 30]], null],
])("%s", (_name, keys, code) => {
  const { scan } = press(keys);
  expect(scan?.isEnded ? scan.code : null).toEqual(code);
});

test.each<[string, Keys, string | null]>([
  ["a scan", typed("4711", 10), "4711"],
  ["a scan after an amount", [...typed("5000", 180), ["8", 50], ...typed("020", 10)], "8020"],
  ["a number", typed("1470", 55), null],
  ["what follows a scan", [...typed("4711", 10), ["Enter", 10]], null],
])("%s without Enter", (_name, keys, code) => {
  expect(press(keys).detector.takeUnended()?.code ?? null).toEqual(code);
});
