/*
 * Turns the date choice of a filter into the first and last day to search. periodOf works the days
 * out from a preset and a given today, and daysOf does so again at the moment of asking. Only a
 * custom period keeps the days it was given.
 */
import { addDays, dayOf, startOfMonth, startOfWeek } from "../../../shared/days.ts";
import type { LabelKey } from "../../../shared/translations/index.ts";

export const datePresetLabels = {
  RECENT: "common.filters.recent",
  TODAY: "common.filters.today",
  YESTERDAY: "common.filters.yesterday",
  THIS_WEEK: "common.filters.thisWeek",
  THIS_MONTH: "common.filters.thisMonth",
  THIS_YEAR: "reports.filters.thisYear",
  LAST_WEEK: "reports.filters.lastWeek",
  LAST_MONTH: "reports.filters.lastMonth",
  LAST_7: "common.filters.last7",
  LAST_30: "common.filters.last30",
  ALL: "common.filters.allDates",
  CUSTOM: "common.filters.custom",
} as const satisfies Record<string, LabelKey>;

export type DatePreset = keyof typeof datePresetLabels;

/** The days that a history is searched in, both included. An empty day sets no bound. */
export interface Period {
  datePreset: DatePreset;
  from: string;
  to: string;
}

export function periodOf(datePreset: Exclude<DatePreset, "CUSTOM">, today = dayOf(new Date())): Period {
  const since = (from: string, to = today) => ({ datePreset, from, to });
  switch (datePreset) {
    case "RECENT":
    case "ALL":
      return since("", "");
    case "TODAY":
      return since(today);
    case "YESTERDAY":
      return since(addDays(today, -1), addDays(today, -1));
    case "THIS_WEEK":
      return since(startOfWeek(today));
    case "THIS_MONTH":
      return since(startOfMonth(today));
    case "THIS_YEAR":
      return since(`${today.slice(0, 4)}-01-01`);
    case "LAST_WEEK":
      // The day before this week began stands in for today, so the period ends there. The preset
      // comes last, or the result would be named THIS_WEEK.
      return { ...periodOf("THIS_WEEK", addDays(startOfWeek(today), -1)), datePreset };
    case "LAST_MONTH":
      // For 2024-03-15 this asks for the month up to 2024-02-29, which gives 2024-02-01 to
      // 2024-02-29.
      return { ...periodOf("THIS_MONTH", addDays(startOfMonth(today), -1)), datePreset };
    case "LAST_7":
      // Today is one of the seven: the 15th gives the 9th to the 15th.
      return since(addDays(today, -6));
    case "LAST_30":
      return since(addDays(today, -29));
  }
}

/** The days that the period stands for now: "today" is another day after midnight. Ask for it at each request. */
export function daysOf({ datePreset, from, to }: Period): Period {
  return datePreset === "CUSTOM" ? { datePreset, from, to } : periodOf(datePreset);
}
