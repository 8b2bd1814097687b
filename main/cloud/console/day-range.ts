// The log and its export are filtered by whole days in the shop's time zone.
import { z } from "zod";
import { startOfDay } from "../../../shared/days.ts";
import { type Sql, sql } from "../../database/layer/index.ts";

const day = z.iso.date().refine((text) => !text.startsWith("0000"));

/** To be spread into a schema, which is then refined by `isInOrder`. */
export const dayRangeFields = { dateFrom: day.optional(), dateTo: day.optional() };

interface DayRange {
  dateFrom?: string | undefined;
  dateTo?: string | undefined;
}

export const isInOrder = ({ dateFrom, dateTo }: DayRange): boolean => !dateFrom || !dateTo || dateFrom <= dateTo;

export interface Period {
  dateFromInclusive: Date | null;
  dateToExclusive: Date | null;
}

export const periodOf = ({ dateFrom, dateTo }: DayRange): Period => ({
  dateFromInclusive: dateFrom ? startOfDay(dateFrom) : null,
  dateToExclusive: dateTo ? new Date(startOfDay(dateTo).setHours(24)) : null,
});

export function isWithin(column: Sql, { dateFromInclusive, dateToExclusive }: Period): Sql {
  const from = dateFromInclusive ? sql`${column} >= ${dateFromInclusive}` : sql`TRUE`;
  return dateToExclusive ? sql`${from} AND ${column} < ${dateToExclusive}` : from;
}
