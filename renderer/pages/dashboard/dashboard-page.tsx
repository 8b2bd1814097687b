/*
 * Loads the report of the chosen period and shows either that report, a loading card or a failure
 * card. DashboardPage holds the preset and hands it to the loader with the token; the report then
 * goes down as a prop to the notes, panels and figures, which load nothing themselves. The period
 * choice is shown only beside a report, so the way out of a failure is the retry button, which
 * loads the same preset again.
 */
import { CircleX, Lock } from "lucide-react";
import { useState } from "react";
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage, isForbidden } from "../../shell/errors.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { useToday } from "../../shell/hooks/use-today.ts";
import { Badge, Button, Card, EmptyState, NotAllowed, PageHead, Segmented } from "../../shell/kit/index.ts";
import { datePresetLabels, periodOf } from "../../shell/period/period.ts";
import { service } from "../../shell/service.ts";
import { WayToWork } from "../../shell/way-to-work.tsx";
import { DashboardMetrics } from "./dashboard-metrics.tsx";
import { HiddenBlocks, ReportNotes } from "./dashboard-notes.tsx";
import { CashPanel, LowStockPanel, PaymentsPanel } from "./dashboard-panels.tsx";

/**
 * The type of the state and the choices on screen both come from this list. A value added here
 * also needs a label in datePresetLabels and must be one that periodOf accepts.
 */
const presets = ["TODAY", "THIS_WEEK", "THIS_MONTH"] as const;
type Preset = (typeof presets)[number];

export function DashboardPage() {
  const { t } = useI18n();
  const token = useToken();
  const [preset, setPreset] = useState<Preset>("TODAY");
  const today = useToday();
  // The loader does not read today, yet it belongs in the list: TODAY and the other presets mean
  // other dates once the day changes, so the report has to be loaded again.
  const { data, error, isLoading, reload } = useLatest(
    (isFollowUp) => loadDashboard(token, preset, isFollowUp),
    [token, preset, today],
    { followsWrites: true },
  );
  // A failure takes the place of the report, so that no figure is read as that of another period.
  const report = error ? null : data;
  // False while loading and after a failure, because report is null then.
  const isLimited = report !== null && report.permissions.hiddenBlocks.length > 0;

  return (
    <main className="page">
      <PageHead title={t("dashboard.page.title")} mark={isLimited && <Badge>{t("dashboard.state.limitedData")}</Badge>}>
        {report && (
          <Segmented
            label={t("dashboard.page.periodLabel")}
            choices={presets.map((value) => ({ value, label: t(datePresetLabels[value]) }))}
            value={preset}
            onValue={setPreset}
            disabled={isLoading}
          />
        )}
      </PageHead>
      {!report && !error && (
        <Card>
          <EmptyState title={t("dashboard.state.loadingTitle")}>{t("dashboard.state.loadingDescription")}</EmptyState>
        </Card>
      )}
      {Boolean(error) && <DashboardFailure error={error} onRetry={reload} />}
      {report && <Dashboard report={report} />}
    </main>
  );
}

function loadDashboard(token: string, preset: Preset, isFollowUp?: boolean): Promise<MainReport> {
  // The report of the day has a call of its own, which takes no dates and no isFollowUp. The week
  // and the month are first turned into a from and a to date.
  if (preset === "TODAY") return service.reports.dashboard({ token });
  const { from, to } = periodOf(preset);
  return service.reports.range({ token, fromDate: from, toDate: to, mode: "calendar", isFollowUp });
}

function Dashboard({ report }: { report: MainReport }) {
  const { t } = useI18n();
  const { meta, cashSessionSummary: cash, paymentsSummary: payments, stockSummary: stock } = report;
  // This list only answers whether every one of these blocks is null, in which case the NotAllowed
  // card is shown. One block that is present is enough to keep the card away, and the order has no
  // effect.
  const blocks = [
    cash,
    payments,
    stock,
    report.salesSummary,
    report.profitSummary,
    report.productSales,
    report.creditSummary,
  ];
  return (
    <>
      <HiddenBlocks blocks={report.permissions.hiddenBlocks} />
      <ReportNotes warnings={meta.dataQualityWarnings} />
      {blocks.every((block) => block === null) && (
        <Card>
          <NotAllowed title={t("dashboard.state.noOperationalTitle")}>
            {t("dashboard.state.noOperationalDescription")}
          </NotAllowed>
        </Card>
      )}
      {cash && <CashPanel cash={cash} meta={meta} />}
      <DashboardMetrics report={report} />
      <div className="panels">
        {payments && <PaymentsPanel payments={payments} currency={meta.currencyCode} />}
        {stock && <LowStockPanel stock={stock} />}
      </div>
    </>
  );
}

function DashboardFailure({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { t } = useI18n();
  // A refusal gets the lock, its own texts and WayToWork beside the retry button. Other failures
  // show the error's message as an alert instead.
  const isRefused = isForbidden(error);
  // The stem of two translation keys: "unavailable" gives unavailableTitle and
  // unavailableDescription, so a new state needs both texts.
  const state = isRefused ? "accessLimited" : "unavailable";
  const retry = (
    <Button variant="secondary" aria-label={t("dashboard.state.retryAria")} onClick={() => onRetry()}>
      {t("common.actions.retry")}
    </Button>
  );
  return (
    <Card>
      <EmptyState
        icon={isRefused ? Lock : CircleX}
        title={t(`dashboard.state.${state}Title`)}
        action={
          <div className="row">
            {retry}
            {isRefused && <WayToWork />}
          </div>
        }
      >
        <p>{t(`dashboard.state.${state}Description`)}</p>
        {!isRefused && <p role="alert">{errorMessage(error)}</p>}
      </EmptyState>
    </Card>
  );
}
