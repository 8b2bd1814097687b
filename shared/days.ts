// A day is a text such as "2026-03-01": the calendar day of the place where the shop stands.

export function dayOf(date: Date): string {
  return localText(date).slice(0, 10);
}

export function startOfDay(day: string): Date {
  return new Date(`${day}T00:00:00`);
}

export function endOfDay(day: string): Date {
  return new Date(`${day}T23:59:59.999`);
}

/** The bounds of a search by days, as requests carry them; an empty day sets no bound. */
export function startOfDayIso(day: string): string | undefined {
  return day ? startOfDay(day).toISOString() : undefined;
}

export function endOfDayIso(day: string): string | undefined {
  return day ? endOfDay(day).toISOString() : undefined;
}

export function addDays(day: string, count: number): string {
  // At noon, so that the hour that summer time takes or gives never changes the day.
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

/** An instant as a date and time field holds it, such as "2026-03-01T07:42"; nothing for nothing. */
export function localDateTime(instant: string | null | undefined): string {
  return instant ? localText(new Date(instant)).slice(0, 16) : "";
}

/** The instant that a date and time field names; null while it is empty. */
export function instantOf(dateTime: string): string | null {
  return dateTime ? new Date(dateTime).toISOString() : null;
}

function localText(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString();
}
