import { expect, test } from "vitest";
import { createBurstDetector } from "./burst.ts";

/** Each key with the milliseconds since the key before. */
type Keys = [key: string | undefined, gapMs: number, repeat?: boolean][];
const typed = (text: string, gapMs: number): Keys => [...text].map((key) => [key, gapMs]);

test.each<[string, Keys, string | null]>([
  ["a scan", [...typed("6180000000690", 10), ["Enter", 80]], "6180000000690"],
  ["a scan that ends with Tab", [...typed("61800", 10), ["Tab", 10]], "61800"],
  ["a scan after typing", [...typed("Riz", 200), ["6", 900], ...typed("18", 10), ["Enter", 10]], "618"],
  ["a scan after a scan", [...typed("61800", 10), ["Enter", 10], ...typed("123", 10), ["Enter", 10]], "123"],
  ["a scan that stalls", [...typed("6180", 10), ["0", 400], ...typed("00", 10), ["Enter", 10]], "6180000"],
  ["a scanner as slow as a hand", [...typed("6180000000690", 100), ["Tab", 100]], "6180000000690"],
  ["a scan with capitals", [["A", 10], ["Shift", 5], ...typed("B1", 5), ["Enter", 10]], "AB1"],
  ["the choice of a suggestion", [...typed("Awa", 10), [undefined, 10]], null],
  ["typing", [...typed("4500", 81), ["Enter", 10]], null],
  ["a phone number", [...typed("0197001236", 100), ["Tab", 100]], null],
  ["a word with a quick beginning", [...typed("Vis", 60), ...typed("serie", 120), ["Tab", 70]], null],
  ["a word with a quick end", [...typed("huil", 120), ...typed("ess", 50), ["Enter", 70]], null],
  ["two quick keys, although the shop has codes that short", [...typed("45", 10), ["Enter", 10]], null],
  ["Enter by hand after a scan", [...typed("61800", 10), ["Enter", 81]], null],
  ["a second Enter", [...typed("61800", 10), ["Enter", 10], ["Enter", 10]], null],
  ["a key that is held", [["0", 10], ...Array(5).fill(["0", 30, true]), ["Enter", 30]], null],
])("%s", (_name, keys, code) => {
  const placeInBurst = createBurstDetector({ minCodeLength: 1, maxInterKeyDelayMs: 80 });
  let timeStamp = 1000;
  const answers = keys.map(([key, gapMs, repeat = false]) => {
    timeStamp += gapMs;
    return placeInBurst({ key, repeat, timeStamp });
  });
  expect(answers.at(-1)).toEqual(code && { kind: "end", code });
});
