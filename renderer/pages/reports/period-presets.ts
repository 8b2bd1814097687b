// The periods that can be chosen by name.
import { addDays, startOfMonth, startOfWeek } from "../../../shared/days.ts";

export const periodPresets = [
  { value: "ALL", label: "reports.filters.all" },
  { value: "TODAY", label: "reports.filters.today" },
  { value: "YESTERDAY", label: "reports.filters.yesterday" },
  { value: "THIS_WEEK", label: "reports.filters.thisWeek" },
  { value: "LAST_WEEK", label: "reports.filters.lastWeek" },
  { value: "LAST_7", label: "reports.filters.last7" },
  { value: "THIS_MONTH", label: "reports.filters.thisMonth" },
  { value: "LAST_MONTH", label: "reports.filters.lastMonth" },
  { value: "LAST_30", label: "reports.filters.last30" },
  { value: "THIS_YEAR", label: "reports.filters.thisYear" },
  { value: "CUSTOM", label: "reports.filters.custom" },
] as const;
/**
 * Taken from the list, so a new preset widens this type at once and dateRangeForPreset then needs
 * a case for it.
 */
export type PeriodPreset = (typeof periodPresets)[number]["value"];

export interface DayRange {
  fromDate: string;
  toDate: string;
}

export function dateRangeForPreset(preset: Exclude<PeriodPreset, "CUSTOM">, today: string): DayRange {
  // Both ends belong to the range, and today is the last day.
  const since = (fromDate: string) => ({ fromDate, toDate: today });
  switch (preset) {
    case "ALL":
      return since("1970-01-01");
    case "TODAY":
      return since(today);
    case "YESTERDAY":
      return dateRangeForPreset("TODAY", addDays(today, -1));
    case "THIS_WEEK":
      return since(startOfWeek(today));
    case "LAST_WEEK":
      // The day before this week began is the last day of the week before, and THIS_WEEK seen from
      // there is that whole week. From 2024-03-10 the week starts on 03-04, so 03-03 is passed on
      // and gives 02-26 to 03-03.
      return dateRangeForPreset("THIS_WEEK", addDays(startOfWeek(today), -1));
    case "LAST_7":
      // Today is one of the seven days, so only six are taken off.
      return since(addDays(today, -6));
    case "THIS_MONTH":
      return since(startOfMonth(today));
    case "LAST_MONTH":
      // The same step back spares any count of month lengths: 2024-03-31 leads to 03-01, then to
      // 02-29, and so to 02-01 until 02-29.
      return dateRangeForPreset("THIS_MONTH", addDays(startOfMonth(today), -1));
    case "LAST_30":
      return since(addDays(today, -29));
    case "THIS_YEAR":
      return since(`${today.slice(0, 4)}-01-01`);
  }
}
