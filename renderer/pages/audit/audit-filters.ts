import { lastSecondOfDay, startOfDayIso } from "../../../shared/days.ts";

export const emptyFilters = { from: "", to: "", userId: "", action: "", entityType: "", result: "", search: "" };
export type AuditFilterForm = typeof emptyFilters;

/** The filters as a request carries them; one without a value is left out. */
export function toAuditFilters(form: AuditFilterForm): Partial<AuditFilterForm> {
  const to = form.to && lastSecondOfDay(form.to).toISOString();
  const texts = Object.entries({ ...form, from: startOfDayIso(form.from) ?? "", to });
  return Object.fromEntries(texts.map(([name, text]) => [name, text.trim()]).filter(([, text]) => text !== ""));
}
