/*
 * Shows the sync log page by page under a filter form. The filter exists twice: `editedLog` is
 * what the form displays, and `log` is what has been applied, together with the page. Only a
 * change to `log`, the token or the refresh count asks the service again, so typing causes no
 * requests. Submitting copies the edited filter into the applied one, and resetting sets both.
 */
import { syncLogLevels } from "../../../../shared/cloud/queue-statuses.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import {
  Button,
  ChoiceField,
  type Column,
  Field,
  Panel,
  Section,
  StatusBadge,
  submitOnly,
} from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { SyncLogEntry } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import styles from "./activity.module.css";
import { ActivityTable, activityPageSize, MessageCell } from "./activity-table.tsx";
import { DayRangeFields, givenDays } from "./day-range-fields.tsx";
import { LogDetails } from "./event-details.tsx";
import { type Activity, emptyLogFilter } from "./use-activity.ts";

export function LogView({ activity, refreshCount }: { activity: Activity; refreshCount: number }) {
  const { t } = useI18n();
  const token = useToken();
  const { log, setLog } = activity;
  // Blanks around the search are dropped, and a search of blanks alone becomes undefined. The form
  // keeps the text as it was typed.
  const search = log.search.trim() || undefined;
  // The order of the spreads matters: `log` supplies level, page and raw texts, then the trimmed
  // search and the result of `givenDays` replace their raw versions. `search` needs no place in
  // the dependencies, because it is derived from `log`.
  const answer = useLatest(
    () => service.cloudApi.listLogs({ token, pageSize: activityPageSize, ...log, search, ...givenDays(log) }),
    [token, log, refreshCount],
    { followsWrites: true },
  );
  const columns: Column<SyncLogEntry>[] = [
    { key: "date", header: t("tables.columns.date"), render: ({ createdAt }) => dateTime(createdAt) },
    {
      key: "level",
      header: t("tables.columns.level"),
      // INFO entries get the plain form of the badge, which sets the other levels apart.
      render: ({ level }) => <StatusBadge of="syncLog" status={level} plain={level === "INFO"} />,
    },
    {
      key: "message",
      header: t("tables.columns.message"),
      kind: "name",
      render: ({ message }) => <MessageCell>{syncMessage(message)}</MessageCell>,
    },
  ];
  // Paging changes `log` and keeps the rest of the applied filter. Edits not yet submitted stay in
  // the form and don't affect the page that is fetched.
  return (
    <Panel flush title={t("apiCloud.tables.logTitle")}>
      <Section>
        <LogFilters activity={activity} />
      </Section>
      <ActivityTable
        answer={answer}
        columns={columns}
        details={{ header: t("tables.columns.metadata"), Dialog: LogDetails }}
        texts={{
          loading: t("apiCloud.loading.log"),
          emptyTitle: t("apiCloud.empty.noLog"),
          emptyDescription: t("apiCloud.empty.logDescription"),
        }}
        page={log.page}
        onPage={(page) => setLog({ ...log, page })}
      />
    </Panel>
  );
}

/**
 * Works on the filter kept by `useActivity`, so a half-edited form isn't lost when this view is
 * unmounted.
 */
function LogFilters({ activity: { editedLog, setEditedLog, setLog } }: { activity: Activity }) {
  const { t } = useI18n();
  const edit = (change: Partial<typeof editedLog>) => setEditedLog((now) => ({ ...now, ...change }));
  // Both copies are set. Resetting only the edited one would clear the form but leave the table
  // filtered until the next submit.
  function reset() {
    setEditedLog(emptyLogFilter);
    setLog({ ...emptyLogFilter, page: 1 });
  }
  // Applying starts at page 1, since the page reached under the old filter, say 7, may not exist
  // in the new result. The reset button is marked as a plain button so that it doesn't submit the
  // form as well.
  return (
    <form className="filters" onSubmit={submitOnly(() => setLog({ ...editedLog, page: 1 }))}>
      <ChoiceField
        label={t("tables.columns.level")}
        values={["ALL", ...syncLogLevels] as const}
        labelOf={(level) => t(level === "ALL" ? "common.filters.all" : `apiCloud.syncLevel.${level}`)}
        value={editedLog.level}
        onValue={(level) => edit({ level })}
      />
      <Field
        type="search"
        className={styles.search}
        label={t("apiCloud.activity.search")}
        takesCodes
        value={editedLog.search}
        onValue={(search) => edit({ search })}
      />
      <DayRangeFields days={editedLog} onChange={edit} />
      <div className="row">
        <Button variant="secondary">{t("apiCloud.activity.applyFilters")}</Button>
        <Button type="button" variant="ghost" onClick={reset}>
          {t("apiCloud.activity.resetFilters")}
        </Button>
      </div>
    </form>
  );
}
