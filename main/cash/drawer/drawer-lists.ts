// The openings of the open cash day, for the till, and of any period, for the cash control page.
import type { z } from "zod";
import { dayMs } from "../../../shared/days.ts";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { now } from "../../runtime/clock.ts";
import { currentOpenCashSession, describeOpenSession } from "../sessions/open-session.ts";
import { loadDrawerEvents, loadSessionDrawerEvents } from "./drawer-events.ts";
import * as drawerSearch from "./drawer-search.ts";

const searchInWorker = readInWorker<typeof drawerSearch>(new URL("./drawer-search.ts", import.meta.url));

const shortPeriodMs = 8 * dayMs;

export function listCurrentSessionCashDrawerEvents(token: string) {
  const open = currentOpenCashSession(requireAuth(token, "cash_drawer.read").storeId);
  return { cashSession: open && describeOpenSession(open), events: open ? loadSessionDrawerEvents(open.id) : [] };
}

export async function listCashDrawerEvents(
  token: string,
  input: z.input<typeof drawerSearch.listCashDrawerEventsSchema>,
) {
  const { storeId } = requireAuth(token, "cash_control.read");
  const filters = drawerSearch.listCashDrawerEventsSchema.parse(input);
  const reader = coversManyDays(filters) ? searchInWorker : drawerSearch;
  const { ids, summary } = await reader.findDrawerEventIds(storeId, filters);
  return {
    items: loadDrawerEvents(ids),
    total: summary.count,
    page: filters.page,
    pageSize: filters.pageSize,
    summary,
  };
}

/** Every cash sale can open the drawer, so the summary of a long period reads about as many rows as it had sales. */
function coversManyDays({ cashSessionId, from, to = now() }: drawerSearch.Filters): boolean {
  return !cashSessionId && (!from || to.getTime() - from.getTime() > shortPeriodMs);
}
