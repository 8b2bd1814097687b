/*
 * Shows the two event queues, outgoing and received, as filtered and paged tables. Each view
 * fetches one page for the filter its caller holds, and passes changes of status or page back
 * through `onFilter`. The new filter then triggers the next fetch. The status filter, the error
 * column and the retry column are shared, so the views differ in their service calls, their
 * statuses and the columns of their own. A successful retry reloads the console records.
 */
import {
  Ban,
  CircleCheck,
  CircleX,
  Clock,
  GitCompareArrows,
  ListFilter,
  RefreshCw,
  Replace,
  ShieldAlert,
  SkipForward,
} from "lucide-react";
import {
  type InboxStatus,
  type OutboxStatus,
  retryableInboxStatuses,
  retryableOutboxStatuses,
  syncInboxStatuses,
  syncOutboxStatuses,
} from "../../../../shared/cloud/queue-statuses.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Button, type Column, type Icon, Panel, Section, StatusBadge } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { CloudChoiceGroup } from "../cloud-choice-group.tsx";
import type { ConsoleRecords } from "../console/use-console-records.ts";
import type { InboxEvent, OutboxEvent } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import { ActivityTable, activityPageSize, MessageCell } from "./activity-table.tsx";
import { InboxBadge, InboxDetails, OutboxDetails } from "./event-details.tsx";
import type { QueueFilter } from "./use-activity.ts";

/**
 * The filter is owned by the caller; the views keep no copy. Changes must arrive as a new object,
 * because the fetch depends on its identity.
 */
interface QueueViewProps<Status> {
  records: ConsoleRecords;
  filter: QueueFilter<Status>;
  onFilter: (filter: QueueFilter<Status>) => void;
}

export function OutboxView({ records, filter, onFilter }: QueueViewProps<OutboxStatus>) {
  const { t } = useI18n();
  const token = useToken();
  // A change of `refreshCount` repeats the request with the same filter, so the table is fetched
  // again along with the console records. The status "ALL" is sent to the service as it stands.
  const answer = useLatest(
    () => service.cloudApi.listOutbox({ token, pageSize: activityPageSize, ...filter }),
    [token, filter, records.refreshCount],
    { followsWrites: true },
  );
  const columns: Column<OutboxEvent>[] = [
    { key: "type", header: t("tables.columns.type"), render: ({ eventType }) => eventType },
    {
      key: "status",
      header: t("tables.columns.status"),
      // The status alone decides the badge here, whereas the inbox needs the whole event because
      // its failure class can override the status.
      render: ({ status }) => <StatusBadge of="syncEvent" status={status} />,
    },
    {
      key: "created",
      header: t("tables.columns.created"),
      dispensable: true,
      render: ({ createdAt }) => dateTime(createdAt),
    },
    {
      key: "retry",
      header: t("tables.columns.retry"),
      kind: "number",
      dispensable: "early",
      render: ({ retryCount }) => retryCount,
    },
    errorColumn(t),
  ];
  // The retryable statuses differ between the queues, as do the service calls, so both are handed
  // to the shared hook. The id it passes back is that of the row.
  const actions = useRetryColumn<OutboxEvent>(records, retryableOutboxStatuses, (outboxId) =>
    service.cloudApi.retryOutbox({ token, outboxId }),
  );
  return (
    <Panel flush title={t("apiCloud.workspace.views.outbox")}>
      <StatusFilter
        label={t("apiCloud.activity.outboxStatus")}
        statuses={syncOutboxStatuses}
        {...{ filter, onFilter }}
      />
      <ActivityTable
        answer={answer}
        columns={columns}
        details={{ header: t("apiCloud.activity.details"), Dialog: OutboxDetails }}
        actions={actions}
        texts={{
          loading: t("apiCloud.loading.queue"),
          emptyTitle: t("apiCloud.empty.noEvent"),
          emptyDescription: t("apiCloud.empty.outboxDescription"),
        }}
        page={filter.page}
        onPage={(page) => onFilter({ ...filter, page })}
      />
    </Panel>
  );
}

export function InboxView({ records, filter, onFilter }: QueueViewProps<InboxStatus>) {
  const { t } = useI18n();
  const token = useToken();
  // Same dependencies as in the outbox: a new token, filter or refresh count asks for the page
  // again.
  const answer = useLatest(
    () => service.cloudApi.listInbox({ token, pageSize: activityPageSize, ...filter }),
    [token, filter, records.refreshCount],
    { followsWrites: true },
  );
  const columns: Column<InboxEvent>[] = [
    { key: "type", header: t("tables.columns.type"), render: ({ changeType }) => changeType },
    { key: "status", header: t("tables.columns.status"), render: (event) => <InboxBadge event={event} /> },
    {
      key: "received",
      header: t("tables.columns.received"),
      dispensable: true,
      render: ({ createdAt }) => dateTime(createdAt),
    },
    errorColumn(t),
  ];
  // `retryInbox` expects the id under `inboxId`; the hook itself knows only a plain id, so the
  // naming is done here.
  const actions = useRetryColumn<InboxEvent>(records, retryableInboxStatuses, (inboxId) =>
    service.cloudApi.retryInbox({ token, inboxId }),
  );
  return (
    <Panel flush title={t("apiCloud.workspace.views.inbox")}>
      <StatusFilter label={t("apiCloud.activity.inboxStatus")} statuses={syncInboxStatuses} {...{ filter, onFilter }} />
      <ActivityTable
        answer={answer}
        columns={columns}
        details={{ header: t("apiCloud.activity.details"), Dialog: InboxDetails }}
        actions={actions}
        texts={{
          loading: t("apiCloud.loading.inbox"),
          emptyTitle: t("apiCloud.empty.noReceivedEvent"),
          emptyDescription: t("apiCloud.empty.inboxDescription"),
        }}
        page={filter.page}
        onPage={(page) => onFilter({ ...filter, page })}
      />
    </Panel>
  );
}

/**
 * Typed for either kind of event, as it reads only `lastError`, and so it fits the column lists of
 * both views. A null error isn't translated and leaves the cell without a message.
 */
const errorColumn = (t: Translate): Column<OutboxEvent | InboxEvent> => ({
  key: "error",
  header: t("tables.columns.lastError"),
  kind: "name",
  render: ({ lastError }) => <MessageCell>{lastError && syncMessage(lastError)}</MessageCell>,
});

/**
 * Builds the column that offers a retry. As a hook, it must be called on each render of a view and
 * not under a condition.
 */
function useRetryColumn<Event extends OutboxEvent | InboxEvent>(
  { reload, failure }: ConsoleRecords,
  retryable: readonly string[],
  retry: (id: string) => Promise<unknown>,
): Column<Event> {
  const { t } = useI18n();
  const { can } = useAuth();
  // Rows whose status isn't retryable get false, which React renders as nothing. A missing right
  // disables the button but leaves it visible. The two arguments of `then` are alternatives: a
  // retry that succeeds reloads the records, and one that is refused is reported without a reload.
  const retryButton = ({ id, status }: Event) =>
    retryable.includes(status) && (
      <Button
        variant="secondary"
        size="sm"
        disabled={!can("cloud_api.queue.retry")}
        onClick={() => retry(id).then(reload, failure.report)}
      >
        {t("common.actions.retry")}
      </Button>
    );
  return { key: "actions", header: t("tables.columns.actions"), render: retryButton };
}

/**
 * The record covers the statuses of both queues, so adding one to either type fails the type check
 * until it has an icon here. SYNCED and APPLIED share an icon, being the successful ends of the
 * two queues.
 */
const statusIcons: Readonly<Record<OutboxStatus | InboxStatus, Icon>> = {
  PENDING: Clock,
  SYNCING: RefreshCw,
  SYNCED: CircleCheck,
  APPLIED: CircleCheck,
  SUPERSEDED: Replace,
  SKIPPED: SkipForward,
  FAILED: CircleX,
  CONFLICT: GitCompareArrows,
  QUARANTINED: ShieldAlert,
  BLOCKED_PROTOCOL: Ban,
};

/**
 * Takes over the filter and its callback from the view, without the records, which the filter
 * doesn't need.
 */
interface StatusFilterProps<Status> extends Omit<QueueViewProps<Status>, "records"> {
  label: string;
  statuses: readonly Status[];
}

/**
 * "ALL" is added in front of the statuses given, so callers pass real statuses only. A choice
 * builds a fresh filter at page 1: from page 5 of all events, choosing FAILED asks for its first
 * page. `CloudChoiceGroup` ignores a press on the current choice, so that doesn't send the reader
 * back to page 1.
 */
function StatusFilter<Status extends OutboxStatus | InboxStatus>({
  label,
  statuses,
  filter,
  onFilter,
}: StatusFilterProps<Status>) {
  const { t } = useI18n();
  const labelOf = (status: OutboxStatus | InboxStatus) => t(`apiCloud.syncStatus.${status}`);
  return (
    <Section>
      <CloudChoiceGroup<Status | "ALL">
        label={label}
        options={[
          { value: "ALL", label: t("common.filters.all"), icon: ListFilter },
          ...statuses.map((value) => ({ value, label: labelOf(value), icon: statusIcons[value] })),
        ]}
        value={filter.status}
        onChange={(status) => onFilter({ status, page: 1 })}
      />
    </Section>
  );
}
