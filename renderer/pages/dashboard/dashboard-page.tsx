import { CircleX, Lock } from "lucide-react";
import { useState } from "react";
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage, isForbidden } from "../../shell/errors.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { useToday } from "../../shell/hooks/use-today.ts";
import { Badge, Button, Card, EmptyState, NotAllowed, PageHead, Segmented } from "../../shell/kit/index.ts";
import { datePresetLabels, periodOf } from "../../shell/period/period.ts";
import { service } from "../../shell/service.ts";
import { DashboardMetrics } from "./dashboard-metrics.tsx";
import { HiddenBlocks, ReportNotes } from "./dashboard-notes.tsx";
import { CashPanel, LowStockPanel, PaymentsPanel } from "./dashboard-panels.tsx";

const presets = ["TODAY", "THIS_WEEK", "THIS_MONTH"] as const;
type Preset = (typeof presets)[number];

export function DashboardPage() {
  const { t } = useI18n();
  const token = useToken();
  const [preset, setPreset] = useState<Preset>("TODAY");
  const today = useToday();
  const { isSessionLocked } = useAuth();
  // Midnight may pass behind the lock, where every request is refused.
  const load = isSessionLocked ? null : () => loadDashboard(token, preset);
  const { data, isLoading, reload } = useLatest(load, [token, preset, today, isSessionLocked]);
  const report = data && "report" in data ? data.report : null;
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
      {!data && (
        <Card>
          <EmptyState title={t("dashboard.state.loadingTitle")}>{t("dashboard.state.loadingDescription")}</EmptyState>
        </Card>
      )}
      {data && "error" in data && <DashboardFailure error={data.error} isLoading={isLoading} onRetry={reload} />}
      {report && <Dashboard report={report} />}
    </main>
  );
}

/** A failure takes the place of the report, so that no figure is read as that of another period. */
async function loadDashboard(token: string, preset: Preset): Promise<{ report: MainReport } | { error: unknown }> {
  try {
    if (preset === "TODAY") return { report: await service.reports.dashboard({ token }) };
    const { from, to } = periodOf(preset);
    return { report: await service.reports.range({ token, fromDate: from, toDate: to, mode: "calendar" }) };
  } catch (error) {
    return { error };
  }
}

function Dashboard({ report }: { report: MainReport }) {
  const { t } = useI18n();
  const { meta, cashSessionSummary: cash, paymentsSummary: payments, stockSummary: stock } = report;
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

function DashboardFailure({ error, isLoading, onRetry }: { error: unknown; isLoading: boolean; onRetry: () => void }) {
  const { t } = useI18n();
  const isRefused = isForbidden(error);
  const state = isRefused ? "accessLimited" : "unavailable";
  const retry = (
    <Button
      variant="secondary"
      loading={isLoading}
      aria-label={t("dashboard.state.retryAria")}
      onClick={() => onRetry()}
    >
      {t("common.actions.retry")}
    </Button>
  );
  return (
    <Card>
      <EmptyState icon={isRefused ? Lock : CircleX} title={t(`dashboard.state.${state}Title`)} action={retry}>
        <p>{t(`dashboard.state.${state}Description`)}</p>
        {!isRefused && <p role="alert">{errorMessage(error)}</p>}
      </EmptyState>
    </Card>
  );
}
