/*
 * Checks how a request becomes a report period, and which requests are refused. Both tables call
 * `normalizeReportPeriodInput` directly, one comparing parts of the result and the other the code
 * and part of the message. The results depend on the local time zone and on the current time, so
 * both are fixed before the first case and released after the last.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { setClock } from "../runtime/clock.ts";
import { normalizeReportPeriodInput, type ReportPeriodInput } from "./report-period.ts";

beforeAll(() => {
  vi.stubEnv("TZ", "Europe/Paris");
  // This is 00:30 on 15 June in Paris, so a "today" taken from the UTC date would be a day early
  // and fail the all-time case.
  setClock(() => new Date("2025-06-14T22:30:00Z"));
});
afterAll(() => {
  vi.unstubAllEnvs();
  setClock(null);
});

/**
 * Serves as input and as expected result, since both name the two days alike.
 */
const days = (fromDate: string, toDate: string) => ({ fromDate, toDate });

// On 30 March 2025 Paris moves its clocks forward, so the day runs from 23:00 to 22:00 UTC. The
// 370 days are the 366 of the leap year 2024 and 4 more. In the older fields, 23:30 UTC on 10
// March is already 11 March in Paris.
test.each<[string, ReportPeriodInput, object]>([
  [
    "a day of 23 hours",
    days(" 2025-03-30 ", "2025-03-30"),
    { fromInclusive: "2025-03-29T23:00:00.000Z", toExclusive: "2025-03-30T22:00:00.000Z", label: "2025-03-30" },
  ],
  ["370 days", days("2024-01-01", "2025-01-04"), { label: "2024-01-01 au 2025-01-04", mode: "calendar" }],
  ["the last day that a field takes", days("9999-12-31", "9999-12-31"), { toExclusive: "9999-12-31T23:00:00.000Z" }],
  ["the older fields", { from: "2024-02-29", to: "2024-03-10T23:30:00Z" }, days("2024-02-29", "2024-03-11")],
  [
    "all time, up to today",
    { allTime: true, fromDate: "ignored" },
    { ...days("1970-01-01", "2025-06-15"), allTime: true, label: "Tout depuis le début" },
  ],
  ["all time, up to a day", { allTime: true, toDate: "2020-01-01" }, days("1970-01-01", "2020-01-01")],
  [
    "a session, which is never all time",
    { ...days("2025-01-01", "2025-01-02"), mode: "cashSession", cashSessionId: " z1 ", allTime: true },
    { fromDate: "2025-01-01", allTime: false, cashSessionId: "z1", label: "Session z1" },
  ],
  [
    "empty filters",
    { ...days("2025-01-01", "2025-01-01"), paymentMethod: null, cashierId: "  ", productId: null },
    { paymentMethod: "ALL", cashierId: null, productId: null, categoryId: null },
  ],
])("reads %s", (_, input, period) => {
  // Compares only the fields that a row names, so each row shows just what its case is about.
  expect(normalizeReportPeriodInput(input)).toMatchObject(period);
});

// Some rows also fix the order of the checks: a missing session is reported before the bad date
// "x", and a blank `fromDate` is refused although `from` holds a valid day. The last row is one
// day longer than the longest period accepted above.
test.each<[ReportPeriodInput, string, string]>([
  [{ mode: "cashSession", cashSessionId: " ", fromDate: "x" }, "REPORT_CASH_SESSION_REQUIRED", "obligatoire"],
  [days("2025-3-1", "x"), "REPORT_DATE_INVALID", "La date de début doit être au format YYYY-MM-DD."],
  [{ ...days(" ", "2025-03-01"), from: "2025-03-01" }, "REPORT_DATE_INVALID", "début doit être au format"],
  [{ fromDate: "2025-03-01", to: "demain" }, "REPORT_DATE_INVALID", "fin doit être au format"],
  [{ from: "2025-02-29", to: "2025-03-01" }, "REPORT_DATE_INVALID", "La date de début est invalide."],
  [days("2025-03-01", "2025-13-01"), "REPORT_DATE_INVALID", "La date de fin est invalide."],
  [days("2025-03-02", "2025-03-01"), "REPORT_PERIOD_INVALID", "antérieure ou égale"],
  [days("2024-01-01", "2025-01-05"), "REPORT_PERIOD_TOO_LONG", "370 jours"],
])("refuses %j", (input, code, message) => {
  expect(() => normalizeReportPeriodInput(input)).toThrow(
    expect.objectContaining({ code, message: expect.stringContaining(message) }),
  );
});
