/*
 * Switches between the outbox, inbox, conflicts, log and export views of cloud activity, with a
 * hint under the selector. The chosen view and the queue filters live in `activity`, which the
 * parent passes in, so they do not depend on a view staying mounted. `records` supplies the queues
 * and the conflict count, and its refresh count is handed to the log.
 */
import { ArrowDownToLine, ArrowUpFromLine, Download, GitCompareArrows, ScrollText, TriangleAlert } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button } from "../../../shell/kit/index.ts";
import { CloudChoiceGroup } from "../cloud-choice-group.tsx";
import type { ConsoleRecords } from "../console/use-console-records.ts";
import { ConflictsView } from "./conflicts-view.tsx";
import { ExportView } from "./export-view.tsx";
import { LogView } from "./log-view.tsx";
import { InboxView, OutboxView } from "./queue-views.tsx";
import type { Activity } from "./use-activity.ts";

/**
 * The order here is the order on screen. Each value also completes the translation keys of its
 * label and hint, so a new view needs both texts and a branch of its own in the component below.
 */
const activityViews = [
  { value: "outbox", icon: ArrowUpFromLine },
  { value: "inbox", icon: ArrowDownToLine },
  { value: "conflicts", icon: GitCompareArrows },
  { value: "logs", icon: ScrollText },
  { value: "export", icon: Download },
] as const;

/** Only the view that is shown exists, so only its rows are asked for. */
export function ActivityTab({ records, activity }: { records: ConsoleRecords; activity: Activity }) {
  const { t } = useI18n();
  const { view, setView } = activity;
  // Without a status the count is 0, which hides the shortcut to the conflicts; it is also hidden
  // while that view is open.
  const conflictCount = records.status?.queueCounts.conflicts ?? 0;
  return (
    <>
      <div className="filters">
        <CloudChoiceGroup
          segmented
          label={t("apiCloud.workspace.show")}
          options={activityViews.map((option) => ({
            ...option,
            label: t(`apiCloud.workspace.selectors.${option.value}`),
          }))}
          value={view}
          onChange={setView}
        />
        {conflictCount > 0 && view !== "conflicts" && (
          <Button variant="secondary" className="push" icon={TriangleAlert} onClick={() => setView("conflicts")}>
            {t("apiCloud.workspace.reviewConflicts", { count: conflictCount })}
          </Button>
        )}
      </div>
      <p className="small soft">{t(`apiCloud.workspace.hints.${view}`)}</p>
      {view === "outbox" && <OutboxView records={records} filter={activity.outbox} onFilter={activity.setOutbox} />}
      {view === "inbox" && <InboxView records={records} filter={activity.inbox} onFilter={activity.setInbox} />}
      {view === "conflicts" && <ConflictsView records={records} />}
      {view === "logs" && <LogView activity={activity} refreshCount={records.refreshCount} />}
      {view === "export" && <ExportView csv={activity.csv} />}
    </>
  );
}
