/*
 * Checks the conversions between instants and calendar days. The test bodies run in Paris time.
 * Two of them switch the zone for a while and must put Paris back, because later tests count on
 * it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import {
  addDays,
  dayOf,
  endOfDayIso,
  instantOf,
  lastSecondOfDay,
  localDateTime,
  localIso,
  startOfDayIso,
  startOfMonth,
  startOfWeek,
} from "./days.ts";

beforeAll(() => void vi.stubEnv("TZ", "Europe/Paris"));
afterAll(() => void vi.unstubAllEnvs());

test("a day begins and ends where the shop stands", () => {
  // At 23:30 UTC it is already 00:30 of the next day in Paris.
  expect(dayOf(new Date("2026-03-01T23:30:00Z"))).toBe("2026-03-02");
  expect([startOfDayIso("2026-03-10"), endOfDayIso("2026-03-10")]).toEqual([
    "2026-03-09T23:00:00.000Z",
    "2026-03-10T22:59:59.999Z",
  ]);
  expect([startOfDayIso(""), endOfDayIso("")]).toEqual([undefined, undefined]);
});

test("an instant in a file keeps the day that the shop sees", () => {
  const instant = new Date("2026-03-31T00:59:00Z");
  const texts = ["Europe/Paris", "Atlantic/Cape_Verde", "UTC"].map((zone) => {
    vi.stubEnv("TZ", zone);
    return localIso(instant);
  });
  vi.stubEnv("TZ", "Europe/Paris");
  expect(texts).toEqual(["2026-03-31T02:59:00.000+02:00", "2026-03-30T23:59:00.000-01:00", "2026-03-31T00:59:00.000Z"]);
});

// Chile sets its clocks back at midnight, so this day lasts 25 hours and ends at 03:59:59.999 UTC
// of the next date.
test("a day whose last hour comes twice ends with the second one", () => {
  vi.stubEnv("TZ", "America/Santiago");
  const ends = [endOfDayIso("2026-04-04"), lastSecondOfDay("2026-04-04").toISOString()];
  vi.stubEnv("TZ", "Europe/Paris");
  expect(ends).toEqual(["2026-04-05T03:59:59.999Z", "2026-04-05T03:59:59.000Z"]);
});

// 2026-03-01 is a Sunday, so (0 + 6) % 7 steps back six days, while a Monday steps back none.
test.each([
  [addDays("2026-03-28", 2), "2026-03-30"],
  [addDays("2026-10-25", 1), "2026-10-26"],
  [addDays("2026-01-01", -1), "2025-12-31"],
  [startOfWeek("2026-03-01"), "2026-02-23"],
  [startOfWeek("2026-03-02"), "2026-03-02"],
  [startOfMonth("2026-03-31"), "2026-03-01"],
])("%s is %s", (day, expected) => {
  expect(day).toBe(expected);
});

test("fields for date and time hold local time", () => {
  expect(localDateTime("2026-07-01T05:42:10.000Z")).toBe("2026-07-01T07:42");
  expect(instantOf("2026-07-01T07:42")).toBe("2026-07-01T05:42:00.000Z");
  expect([localDateTime(null), instantOf("")]).toEqual(["", null]);
});
