/*
 * Pins the first and last day of the presets to fixed dates, then checks which periods follow the
 * current day.
 */
import { expect, test } from "vitest";
import { daysOf, periodOf } from "./period.ts";

// Weeks begin on Monday, so this Sunday closes the one from 23 February. `LAST_30` counts today: 1
// + 28 + 1 days.
test.each([
  ["ALL", "", ""],
  ["TODAY", "2026-03-01", "2026-03-01"],
  ["YESTERDAY", "2026-02-28", "2026-02-28"],
  ["THIS_WEEK", "2026-02-23", "2026-03-01"],
  ["THIS_MONTH", "2026-03-01", "2026-03-01"],
  ["THIS_YEAR", "2026-01-01", "2026-03-01"],
  ["LAST_WEEK", "2026-02-16", "2026-02-22"],
  ["LAST_MONTH", "2026-02-01", "2026-02-28"],
  ["LAST_7", "2026-02-23", "2026-03-01"],
  ["LAST_30", "2026-01-31", "2026-03-01"],
] as const)("on a Sunday that begins a month, %s runs from %j to %j", (datePreset, from, to) => {
  expect(periodOf(datePreset, "2026-03-01")).toEqual({ datePreset, from, to });
});

// Covers a Monday, a leap February reached from a 31st, and a step back over New Year.
test.each([
  ["THIS_WEEK", "2024-03-11", "2024-03-11", "2024-03-11"],
  ["LAST_MONTH", "2024-03-31", "2024-02-01", "2024-02-29"],
  ["LAST_MONTH", "2024-01-15", "2023-12-01", "2023-12-31"],
] as const)("%s on %s runs from %s to %s", (datePreset, today, from, to) => {
  expect(periodOf(datePreset, today)).toEqual({ datePreset, from, to });
});

// A preset's stored days give way to fresh ones; only `CUSTOM` keeps them here.
test("a period that a page chose yesterday is today's at the next request", () => {
  const yesterday = { from: "2026-02-28", to: "2026-02-28" };
  expect(daysOf({ ...yesterday, datePreset: "TODAY" })).toEqual(periodOf("TODAY"));
  expect(daysOf({ ...yesterday, datePreset: "CUSTOM" })).toMatchObject(yesterday);
});
