import { expect, test } from "vitest";
import { periodOf } from "./period.ts";

test.each([
  ["ALL", "", ""],
  ["TODAY", "2026-03-01", "2026-03-01"],
  ["YESTERDAY", "2026-02-28", "2026-02-28"],
  ["THIS_WEEK", "2026-02-23", "2026-03-01"],
  ["THIS_MONTH", "2026-03-01", "2026-03-01"],
  ["LAST_7", "2026-02-23", "2026-03-01"],
  ["LAST_30", "2026-01-31", "2026-03-01"],
] as const)("on a Sunday that begins a month, %s runs from %j to %j", (datePreset, from, to) => {
  expect(periodOf(datePreset, "2026-03-01")).toEqual({ datePreset, from, to });
});
