import { lastSecondOfDay, startOfDayIso } from "../../../shared/days.ts";
import { compareNames } from "../../../shared/name-order.ts";

export const emptyFilters = { from: "", to: "", userId: "", action: "", entityType: "", result: "", search: "" };
export type AuditFilterForm = typeof emptyFilters;

/** The filters as a request carries them; one without a value is left out. */
export function toAuditFilters(form: AuditFilterForm): Partial<AuditFilterForm> {
  const to = form.to && lastSecondOfDay(form.to).toISOString();
  const texts = Object.entries({ ...form, from: startOfDayIso(form.from) ?? "", to });
  return Object.fromEntries(texts.map(([name, text]) => [name, text.trim()]).filter(([, text]) => text !== ""));
}

export interface UserOption {
  id: string;
  name: string;
}

/** The shop's users where they could be read, and otherwise those that the loaded entries name. */
export function userOptions(
  users: readonly { id: string; fullName: string }[],
  entries: readonly { userId: string | null; userName: string | null }[],
): UserOption[] {
  const named =
    users.length > 0
      ? users.map(({ id, fullName }) => [id, fullName] as const)
      : entries.flatMap(({ userId, userName }) => (userId && userName ? [[userId, userName] as const] : []));
  return [...new Map(named)].map(([id, name]) => ({ id, name })).sort((a, b) => compareNames(a.name, b.name));
}
