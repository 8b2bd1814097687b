/*
 * Builds the detail panels for an outgoing event, a received event and a log entry. Each panel
 * turns its record into groups of label, value and optional width, and hands them to
 * `ActivityDetails` for display. For the two kinds of event, the first group tells the journey in
 * words: where the event came from, whether the cloud has it, and what to do next. Those
 * judgements come from the rules in `journey.ts`, so the panels only choose the matching
 * translation.
 */
import { awaitedRecordMessage } from "../../../../shared/cloud/messages.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, StatusBadge } from "../../../shell/kit/index.ts";
import type { InboxEvent, OutboxEvent, SyncLogEntry } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import { ActivityDetails, type DetailGroup, optionalDate } from "./activity-details.tsx";
import type { DetailsProps } from "./activity-table.tsx";
import { guidance, isConfirmedByCloud, outcomeOnThisDevice } from "./journey.ts";

/**
 * Prefix of translation keys. The suffixes appended below, among them the results of `guidance`
 * and `outcomeOnThisDevice`, must exist as keys under it.
 */
const journey = "apiCloud.activity.journey";

/**
 * Shared by both queues, whose events carry the same retry and failure fields. A null `lastError`
 * is passed on as it is, and only a real text goes through `syncMessage`.
 */
const processing = (event: OutboxEvent | InboxEvent): DetailGroup => ({
  title: "apiCloud.activity.detailPanel.processing",
  fields: [
    ["apiCloud.activity.detailPanel.retryCount", event.retryCount],
    ["apiCloud.activity.failureClass", event.failureClass],
    ["tables.columns.lastError", event.lastError && syncMessage(event.lastError), "wide"],
  ],
});

export function OutboxDetails({ row: event, onClose }: DetailsProps<OutboxEvent>) {
  const { t } = useI18n();
  // Only SYNCED counts as confirmed by the cloud; a PENDING or FAILED event reads as unconfirmed.
  // The line on other devices is fixed, as nothing in an outgoing event is consulted for it.
  // Groups marked `technical` hold ids and versions.
  const groups: DetailGroup[] = [
    {
      title: `${journey}.title`,
      fields: [
        [`${journey}.source`, t(`${journey}.prepared`)],
        [`${journey}.cloud`, t(`${journey}.${event.status === "SYNCED" ? "confirmed" : "unconfirmed"}`)],
        [`${journey}.otherDevices`, t(`${journey}.peersUnknown`)],
        [`${journey}.nextAction`, t(`${journey}.actions.${guidance(event)}`), "wide"],
      ],
    },
    processing(event),
    {
      title: "apiCloud.activity.detailPanel.timeline",
      fields: [
        ["tables.columns.created", optionalDate(event.createdAt)],
        ["apiCloud.activity.updatedAt", optionalDate(event.updatedAt)],
        ["apiCloud.activity.firstFailed", optionalDate(event.firstFailedAt)],
        ["apiCloud.activity.nextRetry", optionalDate(event.nextRetryAt)],
        ["apiCloud.activity.syncedAt", optionalDate(event.syncedAt)],
      ],
    },
    {
      title: "apiCloud.activity.detailPanel.references",
      technical: true,
      fields: [
        ["apiCloud.activity.localId", event.id, "wide"],
        ["apiCloud.activity.aggregateType", event.aggregateType],
        ["apiCloud.activity.aggregateId", event.aggregateId],
      ],
    },
    {
      title: "apiCloud.activity.detailPanel.versions",
      technical: true,
      fields: [
        ["apiCloud.activity.schemaVersion", event.schemaVersion],
        ["apiCloud.activity.baseVersion", event.baseAggregateVersion],
      ],
    },
  ];
  return (
    <ActivityDetails
      onClose={onClose}
      title={t("apiCloud.activity.detailPanel.outgoing")}
      summary={
        <>
          <StatusBadge of="syncEvent" status={event.status} /> <code>{event.eventType}</code>
        </>
      }
      groups={groups}
    />
  );
}

/** An event that waits for an administrator says so, whatever its status. */
export function InboxBadge({ event }: { event: InboxEvent }) {
  const { t } = useI18n();
  // The failure class is tested before the status, so an event with status FAILED and class REVIEW
  // gets the warning badge and not the one for FAILED.
  if (event.failureClass === "REVIEW") return <Badge tone="warning">{t(`${journey}.reviewStatus`)}</Badge>;
  return <StatusBadge of="syncEvent" status={event.status} />;
}

/**
 * Differs from the outgoing panel in that the source device may be unknown, and the outcome on
 * this device is told apart from the confirmation by the cloud.
 */
export function InboxDetails({ row: event, onClose }: DetailsProps<InboxEvent>) {
  const { t } = useI18n();
  const device = event.sourceDeviceId;
  // For an event held up by a dependency, this looks for a message about the awaited record in the
  // last error. It is false under other guidance, and any falsy value makes the next action fall
  // back to the general advice. The lookup gets an empty text in place of a null error.
  const awaited = guidance(event) === "dependency" && awaitedRecordMessage(event.lastError ?? "");
  // The cloud line rests on `isConfirmedByCloud`, which looks at ids and not at the status. A
  // received event can therefore be confirmed by the cloud while the line for this device still
  // says pending.
  const groups: DetailGroup[] = [
    {
      title: `${journey}.title`,
      fields: [
        [`${journey}.source`, device ? t(`${journey}.receivedFrom`, { device }) : t(`${journey}.sourceUnknown`)],
        [`${journey}.cloud`, t(`${journey}.${isConfirmedByCloud(event) ? "confirmed" : "unconfirmed"}`)],
        [`${journey}.thisDevice`, t(`${journey}.${outcomeOnThisDevice(event)}`)],
        [`${journey}.nextAction`, awaited ? syncMessage(awaited) : t(`${journey}.actions.${guidance(event)}`), "wide"],
      ],
    },
    processing(event),
    {
      title: "apiCloud.activity.detailPanel.timeline",
      fields: [
        ["tables.columns.received", optionalDate(event.createdAt)],
        ["apiCloud.activity.firstFailed", optionalDate(event.firstFailedAt)],
        ["apiCloud.activity.blockedAt", optionalDate(event.blockedAt)],
        ["apiCloud.activity.nextRetry", optionalDate(event.nextRetryAt)],
        ["apiCloud.activity.appliedAt", optionalDate(event.appliedAt)],
      ],
    },
    {
      title: "apiCloud.activity.detailPanel.references",
      technical: true,
      fields: [
        ["apiCloud.activity.localId", event.id],
        ["apiCloud.activity.remoteId", event.remoteId],
        ["apiCloud.activity.sourceStore", event.sourceStoreId],
        ["apiCloud.activity.sourceDevice", event.sourceDeviceId],
        ["apiCloud.activity.aggregateType", event.aggregateType],
        ["apiCloud.activity.aggregateId", event.aggregateId],
        ["apiCloud.activity.idempotencyKey", event.idempotencyKey, "wide"],
      ],
    },
    {
      title: "apiCloud.activity.detailPanel.versions",
      technical: true,
      fields: [
        ["apiCloud.activity.schemaVersion", event.schemaVersion],
        ["apiCloud.activity.aggregateVersion", event.aggregateVersion],
        ["apiCloud.activity.storeRevision", event.storeRevision],
      ],
    },
  ];
  // The summary uses `InboxBadge`, as the inbox table does, so a row and its panel show the same
  // state for an event awaiting review.
  return (
    <ActivityDetails
      onClose={onClose}
      title={t("apiCloud.activity.detailPanel.incoming")}
      summary={
        <>
          <InboxBadge event={event} /> <code>{event.changeType}</code>
        </>
      }
      groups={groups}
    />
  );
}

/**
 * A log entry has no journey and no retries, so one group is enough. Its metadata is handed over
 * separately from the groups, in the form in which the entry carries it.
 */
export function LogDetails({ row: entry, onClose }: DetailsProps<SyncLogEntry>) {
  const { t } = useI18n();
  const group: DetailGroup = {
    title: "apiCloud.activity.detailPanel.event",
    fields: [
      ["tables.columns.date", optionalDate(entry.createdAt), "wide"],
      ["tables.columns.message", syncMessage(entry.message), "wide"],
      ["apiCloud.activity.localId", entry.id, "wide"],
    ],
  };
  return (
    <ActivityDetails
      onClose={onClose}
      title={t("apiCloud.activity.detailPanel.log")}
      summary={<StatusBadge of="syncLog" status={entry.level} />}
      groups={[group]}
      metadata={entry.metadataJson}
    />
  );
}
