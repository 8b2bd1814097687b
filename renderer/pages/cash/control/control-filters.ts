/*
 * Defines the filter state of the cash control lists and turns it into the requests for both. One
 * filter object serves the two tabs: period, user, session and search go to both lists, while the
 * type, status and impact or the reason and hardware status go to just one. The filter types are
 * taken from the service payloads, so form and request can't drift apart.
 */
import { endOfDayIso, startOfDayIso } from "../../../../shared/days.ts";
import { compareNames } from "../../../../shared/name-order.ts";
import { daysOf, type Period, periodOf } from "../../../shell/period/period.ts";
import type { PayloadOf } from "../../../shell/service.ts";

/**
 * Required strips the optional marks, so each filter field below has a definite value, with "ALL"
 * as the neutral one.
 */
type OperationsPayload = Required<PayloadOf<"cashOperations:list">>;
type DrawerPayload = Required<PayloadOf<"cashDrawer:list">>;

export type ControlTab = "OPERATIONS" | "DRAWER";

/** A user or a cash day that the lists can be narrowed to. */
export interface FilterOption {
  id: string;
  label: string;
}

export interface CashControlFilters extends Period {
  search: string;
  user: FilterOption | null;
  cashSession: FilterOption | null;
  operationType: OperationsPayload["type"];
  operationStatus: OperationsPayload["status"];
  operationImpact: OperationsPayload["impact"];
  drawerReason: DrawerPayload["reason"];
  drawerHardwareStatus: DrawerPayload["hardwareStatus"];
}

/**
 * A function and not a constant, so the period for TODAY is worked out at each call.
 */
export const initialFilters = (): CashControlFilters => ({
  ...periodOf("TODAY"),
  search: "",
  user: null,
  cashSession: null,
  operationType: "ALL",
  operationStatus: "ALL",
  operationImpact: "ALL",
  drawerReason: "ALL",
  drawerHardwareStatus: "ALL",
});

/**
 * Each list keeps its own page number: with pages { OPERATIONS: 3, DRAWER: 1 } the same filters
 * ask for page 3 of one and page 1 of the other.
 */
export function listPayloads(filters: CashControlFilters, pages: Record<ControlTab, number>) {
  const { from, to } = daysOf(filters);
  // The days are widened to run from the start of the first to the end of the last. A search of
  // spaces alone trims to "" and is sent as undefined.
  const common = {
    from: startOfDayIso(from),
    to: endOfDayIso(to),
    userId: filters.user?.id,
    cashSessionId: filters.cashSession?.id,
    search: filters.search.trim() || undefined,
    pageSize: 24,
  };
  const { operationType: type, operationStatus: status, operationImpact: impact } = filters;
  const { drawerReason: reason, drawerHardwareStatus: hardwareStatus } = filters;
  return {
    operations: { ...common, type, status, impact, page: pages.OPERATIONS },
    drawer: { ...common, reason, hardwareStatus, page: pages.DRAWER },
  };
}

/** One option for each id, by label. The chosen one stays when no row shows it any more. */
export function uniqueOptions(found: readonly FilterOption[], chosen: FilterOption | null): FilterOption[] {
  // A Map keeps the last entry for an id, so a loaded row's label replaces that of the chosen
  // option, which is put first.
  const byId = new Map([...(chosen ? [chosen] : []), ...found].map((option) => [option.id, option]));
  return [...byId.values()].toSorted((a, b) => compareNames(a.label, b.label));
}
