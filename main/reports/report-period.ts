// Turns a request into the period of a report: whole calendar days in the shop's time zone.
import { z } from "zod";
import { dayMs, dayOf, startOfDay } from "../../shared/days.ts";
import type { ReportPeriod } from "../../shared/reports/report-record.ts";
import { paymentMethodCodes } from "../../shared/settings/payment-methods.ts";
import { now } from "../runtime/clock.ts";
import { AppError } from "../runtime/errors.ts";

/**
 * Both the first and the last day count, and exactly this many are still accepted. All-time
 * reports are exempt.
 */
export const maxReportDays = 370;
/**
 * Checks only the form. 2025-02-29 passes here and fails the calendar schema, which gives the two
 * mistakes different messages.
 */
const dayPattern = /^\d{4}-\d{2}-\d{2}$/;
const calendarDaySchema = z.iso.date();

/**
 * A blank text becomes an empty one, not undefined, so a blank `fromDate` does not fall back to
 * `from` but is refused.
 */
const daySchema = z.string().trim().optional();
/**
 * Missing, null and blank filters all become null, so later code has one value to test for "no
 * filter".
 */
const filterSchema = z
  .string()
  .trim()
  .nullish()
  .transform((text) => text || null);

const reportPeriodSchema = z.object({
  fromDate: daySchema,
  toDate: daySchema,
  /** The older forms of the two days, which may also be instants. */
  from: daySchema,
  to: daySchema,
  mode: z.enum(["calendar", "cashSession"]).default("calendar"),
  allTime: z.boolean().default(false),
  cashSessionId: filterSchema,
  cashierId: filterSchema,
  paymentMethod: z.enum(["ALL", ...paymentMethodCodes]).nullish(),
  productId: filterSchema,
  categoryId: filterSchema,
});
/**
 * The type before defaults and transforms, so callers may leave out `mode` and `allTime`.
 */
export type ReportPeriodInput = z.input<typeof reportPeriodSchema>;

/**
 * Values of the wrong type fail in the schema with Zod's own error. Everything checked after that
 * fails with an `AppError` and its code.
 */
export function normalizeReportPeriodInput(input: ReportPeriodInput = {}): ReportPeriod {
  const request = reportPeriodSchema.parse(input);
  const { mode, cashSessionId, cashierId, productId, categoryId } = request;
  // Comes before the dates are looked at, but a session report still needs two valid days.
  if (mode === "cashSession" && !cashSessionId) {
    throw new AppError("REPORT_CASH_SESSION_REQUIRED", "La session de caisse est obligatoire pour ce rapport.");
  }
  // A session report is never all time, so the limit on its length still holds.
  const allTime = mode === "calendar" && request.allTime;
  // All time overrides a given first day without even checking it, but keeps a given last day and
  // takes today only when there is none.
  const firstDay = allTime ? "1970-01-01" : (request.fromDate ?? legacyDay(request.from));
  const lastDay = request.toDate ?? legacyDay(request.to) ?? (allTime ? dayOf(now()) : undefined);
  const fromDate = parseDay(firstDay, "La date de début");
  const toDate = parseDay(lastDay, "La date de fin");
  // Both texts have the fixed form YYYY-MM-DD, so comparing them as strings compares the dates.
  if (fromDate > toDate) {
    throw new AppError("REPORT_PERIOD_INVALID", "La date de début doit être antérieure ou égale à la date de fin.");
  }
  if (!allTime && countDays(fromDate, toDate) > maxReportDays) {
    throw new AppError("REPORT_PERIOD_TOO_LONG", `La période ne peut pas dépasser ${maxReportDays} jours.`);
  }
  // `setHours(24)` moves to the next local midnight, whatever the length of the day. In Paris,
  // 2025-03-30 ends at 22:00 UTC, 23 hours after its start; adding 24 hours would take in an hour
  // of the next day.
  const period = {
    fromDate,
    toDate,
    allTime,
    fromInclusive: startOfDay(fromDate).toISOString(),
    toExclusive: new Date(startOfDay(toDate).setHours(24)).toISOString(),
    timezoneMode: "local",
    mode,
    cashSessionId,
    cashierId,
    paymentMethod: request.paymentMethod ?? "ALL",
    productId,
    categoryId,
  } as const;
  return { ...period, label: periodLabel(period) };
}

/** A text that is neither a day nor an instant is passed on, to be refused for its format. */
function legacyDay(text: string | undefined): string | undefined {
  // An empty text counts as missing here, so an all-time request can still go on to today.
  if (!text) return undefined;
  const instant = new Date(text);
  // A bare day is returned as it is. `Date` reads it as midnight UTC, which is still the day
  // before in zones behind UTC. An instant becomes the local day on which it falls.
  return dayPattern.test(text) || Number.isNaN(instant.getTime()) ? text : dayOf(instant);
}

/**
 * `label` is the French subject that begins both messages. A missing day is reported like one in
 * the wrong format.
 */
function parseDay(text: string | undefined, label: string): string {
  if (!text || !dayPattern.test(text)) {
    throw new AppError("REPORT_DATE_INVALID", `${label} doit être au format YYYY-MM-DD.`);
  }
  if (!calendarDaySchema.safeParse(text).success) throw new AppError("REPORT_DATE_INVALID", `${label} est invalide.`);
  return text;
}

// A bare day is parsed in UTC, where every day has 24 hours.
const countDays = (first: string, last: string) => (Date.parse(last) - Date.parse(first)) / dayMs + 1;

/**
 * The session is tested first because its period has days as well. A period of one day shows that
 * day once.
 */
function periodLabel({ mode, cashSessionId, allTime, fromDate, toDate }: Omit<ReportPeriod, "label">): string {
  if (mode === "cashSession") return `Session ${cashSessionId}`;
  if (allTime) return "Tout depuis le début";
  return fromDate === toDate ? fromDate : `${fromDate} au ${toDate}`;
}
