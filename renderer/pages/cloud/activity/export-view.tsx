/*
 * Draws the form that exports activity as a CSV file. The filter, the busy flag, the error and the
 * row count all come in through `csv`, so the component holds no state of its own. Submitting
 * calls `csv.run`, and the fields are locked until that run ends.
 */
import { Download } from "lucide-react";
import { exportSources } from "../../../../shared/cloud/queue-statuses.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Check, ChoiceField, ErrorLine, Notice, Panel, submitOnly } from "../../../shell/kit/index.ts";
import { DayRangeFields } from "./day-range-fields.tsx";
import type { Activity } from "./use-activity.ts";

export function ExportView({ csv }: Pick<Activity, "csv">) {
  const { t } = useI18n();
  // Without this right the filter can still be edited; the button is disabled and a notice says
  // why.
  const mayExport = useAuth().can("logs.export");
  // A `rowCount` of null means there is no finished export to report. Zero is a real result and
  // still shows the success notice, hence the comparison with null below.
  const { filter, rowCount } = csv;
  // Merges a partial change into the latest filter. `{ dateTo }` from the day fields leaves the
  // source and the other date as they were.
  const edit = (change: Partial<typeof filter>) => csv.setFilter((now) => ({ ...now, ...change }));
  return (
    <Panel title={t("apiCloud.activity.exportTitle")} description={t("apiCloud.activity.exportHelp")}>
      <form className="stack" onSubmit={submitOnly(csv.run)}>
        <fieldset className="filters" disabled={csv.isBusy}>
          <ChoiceField
            label={t("apiCloud.activity.source")}
            values={exportSources}
            labelOf={(source) => t(`apiCloud.activity.sources.${source}`)}
            value={filter.source}
            onValue={(source) => edit({ source })}
          />
          <DayRangeFields days={filter} onChange={edit} />
          <Check
            label={t("apiCloud.activity.issuesOnly")}
            checked={filter.issuesOnly}
            onCheck={(issuesOnly) => edit({ issuesOnly })}
          />
        </fieldset>
        <p className="small soft">{t("apiCloud.activity.dateHelp")}</p>
        <div>
          <Button icon={Download} loading={csv.isBusy} disabled={!mayExport}>
            {t("apiCloud.activity.exportCsv")}
          </Button>
        </div>
        {!mayExport && (
          <Notice slim tone="warning">
            {t("apiCloud.activity.exportDenied")}
          </Notice>
        )}
        <ErrorLine slim>{csv.error}</ErrorLine>
        {rowCount !== null && (
          <Notice slim tone="success" role="status">
            {t("apiCloud.activity.exportReady", { count: rowCount })}
          </Notice>
        )}
      </form>
    </Panel>
  );
}
