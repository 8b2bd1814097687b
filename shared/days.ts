// A day is a text such as "2026-03-01": the calendar day in the shop's time zone.

/** For durations. A calendar day can be an hour shorter or longer: use `addDays` to move a date. */
export const dayMs = 24 * 60 * 60 * 1000;

export function dayOf(date: Date): string {
  return localText(date).slice(0, 10);
}

export function startOfDay(day: string): Date {
  return new Date(`${day}T00:00:00`);
}

/** Counted back from the next day, because the last hour comes twice where clocks are set back at midnight. */
export function endOfDay(day: string): Date {
  return new Date(startOfDay(addDays(day, 1)).getTime() - 1);
}

/** For the searches that end with a whole second. */
export function lastSecondOfDay(day: string): Date {
  return new Date(endOfDay(day).getTime() - 999);
}

/** The bounds of a search by days, as requests carry them; an empty day sets no bound. */
export function startOfDayIso(day: string): string | undefined {
  return day ? startOfDay(day).toISOString() : undefined;
}

export function endOfDayIso(day: string): string | undefined {
  return day ? endOfDay(day).toISOString() : undefined;
}

export function addDays(day: string, count: number): string {
  // Noon is used so that a daylight saving change never moves the date.
  const date = new Date(`${day}T12:00:00`);
  date.setDate(date.getDate() + count);
  return dayOf(date);
}

/** The Monday of the week. */
export function startOfWeek(day: string): string {
  return addDays(day, -((startOfDay(day).getDay() + 6) % 7));
}

export function startOfMonth(day: string): string {
  return `${day.slice(0, 8)}01`;
}

/** Formats an instant for a date and time field, such as "2026-03-01T07:42". Returns "" when there is none. */
export function localDateTime(instant: string | null | undefined): string {
  return instant ? localText(new Date(instant)).slice(0, 16) : "";
}

/** The instant that a date and time field names; null while it is empty. */
export function instantOf(dateTime: string): string | null {
  return dateTime ? new Date(dateTime).toISOString() : null;
}

/** For files that people read: the shop's own time and its distance from UTC, such as "2026-03-30T23:59:00.000+01:00". */
export function localIso(date: Date): string {
  const minutes = -date.getTimezoneOffset();
  if (minutes === 0) return date.toISOString();
  const distance = new Date(Math.abs(minutes) * 60_000).toISOString().slice(11, 16);
  return localText(date).replace("Z", `${minutes < 0 ? "-" : "+"}${distance}`);
}

function localText(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString();
}
