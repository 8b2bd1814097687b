/*
 * Binds the names of the report operations to the functions that answer them.
 */
import type { Operations } from "../../bridge/types.ts";
import { dashboardReport, reportRange } from "./reports.ts";

export const channels = {
  "reports:dashboard": dashboardReport,
  "reports:range": reportRange,
} satisfies Operations;
