import { expect, test } from "vitest";
import { createBurstDetector } from "./burst.ts";

/** Each key with the milliseconds since the key before. */
type Keys = [key: string | undefined, gapMs: number, repeat?: boolean][];
const typed = (text: string, gapMs: number): Keys => [...text].map((key) => [key, gapMs]);

test.each<[string, Keys, boolean]>([
  ["a scan", [...typed("6180000000690", 10), ["Enter", 80]], true],
  ["a scan after typing", [...typed("Riz", 200), ["6", 900], ...typed("18", 10), ["Enter", 10]], true],
  ["a scan with capitals", [["A", 10], ["Shift", 5], ...typed("B1", 5), ["Enter", 10]], true],
  ["the choice of a suggestion", [...typed("Awa", 10), [undefined, 10]], false],
  ["typing", [...typed("4500", 81), ["Enter", 10]], false],
  ["two quick keys, although the shop has codes that short", [...typed("45", 10), ["Enter", 10]], false],
  ["Enter by hand after a scan", [...typed("61800", 10), ["Enter", 81]], false],
  ["a second Enter", [...typed("61800", 10), ["Enter", 10], ["Enter", 10]], false],
  ["a key that is held", [["0", 10], ...Array(5).fill(["0", 30, true]), ["Enter", 30]], false],
])("%s", (_name, keys, isScan) => {
  const placeInBurst = createBurstDetector({ minCodeLength: 1, maxInterKeyDelayMs: 80 });
  let timeStamp = 1000;
  const answers = keys.map(([key, gapMs, repeat = false]) => {
    timeStamp += gapMs;
    return placeInBurst({ key, repeat, timeStamp }) === "end";
  });
  expect(answers.at(-1)).toBe(isScan);
});
