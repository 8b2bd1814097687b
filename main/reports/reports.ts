// The requests for a report: who may see which block, and the audit entry for a look at profit or credit.
import { dayOf } from "../../shared/days.ts";
import type { MainReport, ReportBlockName, ReportPermissions } from "../../shared/reports/report-record.ts";
import { writeAuditLog } from "../access/audit/audit.ts";
import { can, requireAuth, type SessionContext } from "../access/session/session.ts";
import { readInWorker } from "../database/read-in-worker.ts";
import { now } from "../runtime/clock.ts";
import type * as mainReport from "./main-report.ts";
import { normalizeReportPeriodInput, type ReportPeriodInput } from "./report-period.ts";

/**
 * The import of `main-report.ts` is a type import and is erased, so at run time the URL is what
 * leads to the module. Its type gives the calls on `reader` their signatures.
 */
const reader = readInWorker<typeof mainReport>(new URL("./main-report.ts", import.meta.url));

/** Today's report. It is the home screen, so it leaves no audit entry. */
export async function dashboardReport(token: string): Promise<MainReport> {
  const session = requireAuth(token, "reports.sales.view");
  // Takes the day from the clock of the program, which tests can move, and not from the system.
  const today = dayOf(now());
  return buildMainReport(session, { fromDate: today, toDate: today });
}

/** Whoever opens a period leaves an audit entry. A page that only follows its figures leaves none. */
export async function reportRange(
  token: string,
  { isFollowUp = false, ...input }: ReportPeriodInput & { isFollowUp?: boolean },
): Promise<MainReport> {
  // Throws before anything is read, so rights to profit or credit alone don't open a report.
  const session = requireAuth(token, "reports.sales.view");
  const report = await buildMainReport(session, input);
  const { canViewProfit, canViewCredit } = report.permissions;
  // The entry is written once the report exists, so a failed report leaves none. An error while
  // writing it rejects the request, and the caller gets no figures.
  if (!isFollowUp && (canViewProfit || canViewCredit)) auditSensitiveView(session, report);
  return report;
}

/**
 * The store and the permissions come from the session and never from the input.
 */
const buildMainReport = (session: SessionContext, input: ReportPeriodInput) =>
  reader.readMainReport(session.storeId, normalizeReportPeriodInput(input), resolveReportPermissions(session));

/**
 * A block is named in `hiddenBlocks` by way of this table, in this order. A new block needs a row
 * here, or it is never listed as hidden.
 */
const blockFlags = [
  ["salesSummary", "canViewSales"],
  ["productSales", "canViewSales"],
  ["serviceSales", "canViewSales"],
  ["paymentsSummary", "canViewPayments"],
  ["profitSummary", "canViewProfit"],
  ["creditSummary", "canViewCredit"],
  ["stockSummary", "canViewStock"],
  ["cashSessionSummary", "canViewCashSessions"],
] as const satisfies [ReportBlockName, keyof ReportPermissions][];

/**
 * Taxes and promotions hang on the same right as sales. A caller with just `reports.sales.view`
 * therefore sees them and has five hidden blocks, from `paymentsSummary` to `cashSessionSummary`.
 */
function resolveReportPermissions(session: SessionContext): ReportPermissions {
  const flags = {
    canViewSales: can(session, "reports.sales.view"),
    canViewPayments: can(session, "reports.payments.view"),
    canViewProfit: can(session, "reports.profit.view"),
    canViewCredit: can(session, "reports.credit.view"),
    canViewStock: can(session, "reports.stock.view"),
    canViewTaxes: can(session, "reports.sales.view"),
    canViewPromotions: can(session, "reports.sales.view"),
    canViewCashSessions: can(session, "cash_session.read"),
    canExport: can(session, "reports.export"),
  };
  return { ...flags, hiddenBlocks: blockFlags.filter(([, flag]) => !flags[flag]).map(([block]) => block) };
}

/**
 * The cost of goods is part of the profit block, so `includesCogs` follows the same flag as
 * `includesProfit`.
 */
function auditSensitiveView({ storeId, userId }: SessionContext, { meta: { period }, permissions }: MainReport): void {
  writeAuditLog({
    storeId,
    userId,
    action: "reports.sensitive.viewed",
    entityType: "Report",
    metadata: {
      reportType: period.mode,
      periodFrom: period.fromDate,
      periodTo: period.toDate,
      includesProfit: permissions.canViewProfit,
      includesCogs: permissions.canViewProfit,
      includesCredit: permissions.canViewCredit,
      userId,
    },
  });
}
