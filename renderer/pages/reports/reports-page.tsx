/*
 * Holds the chosen period and the chosen view, loads a report for the period and draws it below a
 * form and tabs. A period from the form goes through change, which stores it and may reload at
 * once; the form's submit calls the same reload. Switching tabs touches neither the period nor the
 * request. A forbidden request gets its own card, while other errors become a line of text.
 */
import { useState } from "react";
import { flushSync } from "react-dom";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessageIfAny, isForbidden } from "../../shell/errors.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Card, EmptyState, ErrorLine, NotAllowed, PageHead, Tabs } from "../../shell/kit/index.ts";
import { type Period, periodOf } from "../../shell/period/period.ts";
import { service } from "../../shell/service.ts";
import { KpiCards } from "./kpi-cards.tsx";
import { buildKpis, buildServiceKpis } from "./kpis.ts";
import { PeriodForm, reportDaysOf } from "./period-form.tsx";
import { ReliabilityPanel } from "./reliability-panel.tsx";
import { type ReportView, reportViews, ViewPanels } from "./report-views.tsx";

/** All views show the same report. */
export function ReportsPage() {
  const { t } = useI18n();
  const token = useToken();
  const mayRead = useAuth().can("reports.sales.view");
  const [period, setPeriod] = useState(() => periodOf("TODAY"));
  const [view, setView] = useState<ReportView>("direction");
  // The period is not among the dependencies, although the loader reads it. A new period is
  // fetched by the explicit reload calls, which is what lets custom dates be edited without a
  // request for each change.
  const {
    data: report,
    error,
    isLoading,
    reload,
  } = useLatest(() => loadReport(token, period), [token, mayRead], { ignoresNews: true, forgets: true });

  function change(next: Period) {
    // flushSync renders with the new period before the next statement runs. With an ordinary
    // batched update, reload would be called while the last rendered loader still held the old
    // period.
    flushSync(() => setPeriod(next));
    // Dates that are being typed wait for the button.
    if (next.datePreset !== "CUSTOM") void reload();
  }

  // The services view has its own key figures, built from the service sales, and goes without the
  // reliability panel.
  const showsServices = view === "services";
  const tabs = reportViews.map((tab) => {
    const label = t(`reports.views.${tab.value}`);
    return { ...tab, label, title: label };
  });

  return (
    <main className="page">
      <PageHead
        eyebrow={t("reports.page.eyebrow")}
        title={t("reports.page.title")}
        description={t("reports.page.description")}
      >
        <PeriodForm period={period} isLoading={isLoading} onChange={change} onSubmit={reload} />
      </PageHead>
      <Tabs label={t("reports.page.viewsAria")} choices={tabs} value={view} onValue={setView} />
      {isForbidden(error) ? (
        <Card>
          <NotAllowed />
        </Card>
      ) : (
        <ErrorLine>{errorMessageIfAny(error)}</ErrorLine>
      )}
      {!report && isLoading && (
        <Card>
          <EmptyState title={t("reports.loading.title")}>{t("reports.loading.description")}</EmptyState>
        </Card>
      )}
      {report && (
        <>
          {!showsServices && <ReliabilityPanel report={report} />}
          <KpiCards
            kpis={showsServices ? buildServiceKpis(report.serviceSales, t) : buildKpis(report, t)}
            currency={report.meta.currencyCode}
          />
          <ViewPanels view={view} report={report} />
        </>
      )}
    </main>
  );
}

/**
 * Turns the period into the bounds of a request. The "ALL" preset is passed on as the allTime
 * flag, with from and to still sent beside it.
 */
function loadReport(token: string, period: Period) {
  const { datePreset, from, to } = reportDaysOf(period);
  return service.reports.range({
    token,
    fromDate: from,
    toDate: to,
    mode: "calendar",
    allTime: datePreset === "ALL",
  });
}
