/*
 * Checks dateRangeForPreset with a fixed today, so the results do not depend on the clock. The
 * rows cover the edges: a leap February, the Sunday and Monday around a change of week, a 31st
 * after a shorter month, and January looking back into the previous year.
 */
import { expect, test } from "vitest";
import { dateRangeForPreset } from "./period-presets.ts";

test.each([
  ["ALL", "2024-03-10", "1970-01-01", "2024-03-10"],
  ["YESTERDAY", "2024-03-01", "2024-02-29", "2024-02-29"],
  ["THIS_WEEK", "2024-03-10", "2024-03-04", "2024-03-10"],
  ["THIS_WEEK", "2024-03-11", "2024-03-11", "2024-03-11"],
  ["LAST_WEEK", "2024-03-10", "2024-02-26", "2024-03-03"],
  ["LAST_7", "2024-03-10", "2024-03-04", "2024-03-10"],
  ["THIS_MONTH", "2024-03-10", "2024-03-01", "2024-03-10"],
  ["LAST_MONTH", "2024-03-31", "2024-02-01", "2024-02-29"],
  ["LAST_MONTH", "2024-01-15", "2023-12-01", "2023-12-31"],
  ["LAST_30", "2024-03-10", "2024-02-10", "2024-03-10"],
  ["THIS_YEAR", "2024-03-10", "2024-01-01", "2024-03-10"],
] as const)("%s on %s runs from %s to %s", (preset, today, fromDate, toDate) => {
  expect(dateRangeForPreset(preset, today)).toEqual({ fromDate, toDate });
});
