import { endOfDayIso, startOfDayIso } from "../../../shared/days.ts";
import type { ReturnFilter, SaleStatus } from "../../../shared/sales/sale-detail.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { daysOf, type Period, periodOf } from "../../shell/period/period.ts";

export interface SalesHistoryFilters extends Period {
  /** As typed: the service trims it. */
  query: string;
  status: SaleStatus | "ALL";
  paymentMethod: PaymentMethod | "ALL";
  returnFilter: ReturnFilter;
  /** "ALL" or the id of a user. */
  cashierId: string;
  creditOnly: boolean;
}

export const initialFilters = (): SalesHistoryFilters => ({
  query: "",
  ...periodOf("TODAY"),
  status: "ALL",
  paymentMethod: "ALL",
  returnFilter: "ALL",
  cashierId: "ALL",
  creditOnly: false,
});

export function isTodayDefaultView(filters: SalesHistoryFilters): boolean {
  const shown = { ...filters, ...daysOf(filters) };
  return Object.entries(initialFilters()).every(([name, value]) => shown[name as keyof SalesHistoryFilters] === value);
}

/** Whether more than a search and a period, which the list names, narrow it down. */
export const hasFilters = (filters: SalesHistoryFilters): boolean =>
  !isTodayDefaultView({ ...filters, query: "", ...periodOf("TODAY") });

/** The first character of a search widens the period to all dates. Clearing the search leaves it so. */
export function withQuery(filters: SalesHistoryFilters, query: string): SalesHistoryFilters {
  const beginsSearch = query.trim() !== "" && filters.query.trim() === "";
  return { ...filters, query, ...(beginsSearch && periodOf("ALL")) };
}

export function listRequest(filters: SalesHistoryFilters) {
  const { datePreset: _, query, from, to, cashierId, ...others } = { ...filters, ...daysOf(filters) };
  return {
    ...others,
    query: query || undefined,
    from: startOfDayIso(from),
    to: endOfDayIso(to),
    cashierId: cashierId === "ALL" ? undefined : cashierId,
    pageSize: 24,
  };
}

/** The heading of the list, and the line that warns where its sales may come from several days instead of its period. */
export function listTitle({ datePreset, query }: SalesHistoryFilters) {
  const hasAllDates = datePreset === "ALL";
  if (datePreset === "RECENT") return { heading: "recent", scope: "recent" } as const;
  if (query.trim()) return { heading: "searchResults", scope: hasAllDates ? "globalSearch" : null } as const;
  return hasAllDates
    ? ({ heading: "allDates", scope: "allDates" } as const)
    : ({ heading: "default", scope: null } as const);
}
