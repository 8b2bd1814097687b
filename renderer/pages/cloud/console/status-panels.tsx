/*
 * Shows the figures behind the verdict on the sync: the connection with its technical details, and
 * the queues with the latest log entry. Both exported panels accept missing records and fall back
 * to a dash, a 0 or a switched-off state, so they can be drawn before the first read ends. Short
 * values go through Line, a row of a ledger, and messages of the service through Message, a
 * paragraph of its own. The panels hold no records themselves and change with the props they get.
 */
import type { ReactNode } from "react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber, withColon } from "../../../shell/format.ts";
import { Badge, Disclosure, Ledger, LedgerLine, Panel, StatusBadge, type Tone } from "../../../shell/kit/index.ts";
import type { CloudSyncStatus, SyncLogEntry } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import styles from "./console.module.css";

/**
 * The label is a translation key, not finished text: it is translated here and withColon adds the
 * colon, so callers supply neither.
 */
function Line({ label, children }: { label: LabelKey; children: ReactNode }) {
  const { t } = useI18n();
  return (
    <LedgerLine label={<span className={styles.label}>{withColon(t(label))}</span>}>
      <span className={styles.value}>{children}</span>
    </LedgerLine>
  );
}

/** A message of the service, which is too long to stand beside its label. */
function Message({ label, children }: { label: LabelKey; children: ReactNode }) {
  const { t } = useI18n();
  return (
    <p className={styles.message}>
      <span className="soft">{withColon(t(label))}</span> {children}
    </p>
  );
}

/**
 * Without a status the panel reads as a connection that is switched off: inactive, DISABLED and
 * manual. The interval in minutes is shown just where automatic sync is on.
 */
export function StatusPanel({ status }: { status?: CloudSyncStatus }) {
  const { t } = useI18n();
  return (
    <Panel title={t("apiCloud.statusPanel.title")}>
      <Ledger>
        <Line label="apiCloud.statusPanel.activation">
          {t(status?.enabled ? "common.status.active" : "common.status.inactive")}
        </Line>
        <Line label="apiCloud.statusPanel.status">
          <StatusBadge of="cloudConnection" status={status?.status ?? "DISABLED"} />
        </Line>
        <Line label="apiCloud.statusPanel.autoSync">
          {status?.autoSyncEnabled ? (
            <Badge tone="success" plain>
              {t("apiCloud.statusPanel.everyMinutes", { minutes: status.autoSyncIntervalMinutes })}
            </Badge>
          ) : (
            <Badge>{t("apiCloud.statusPanel.manual")}</Badge>
          )}
        </Line>
        <Line label="apiCloud.statusPanel.lastSuccess">{dateTime(status?.lastSuccessfulSyncAt)}</Line>
      </Ledger>
      <Message label="apiCloud.statusPanel.lastError">
        {status?.lastError ? <span className="due">{syncMessage(status.lastError)}</span> : "-"}
      </Message>
      <TechnicalDetails status={status} />
    </Panel>
  );
}

/**
 * The device token itself is not shown, merely whether one is saved. The revisions read as applied
 * / head, so "0 / ?" stands for nothing applied and an unknown head. A lag of 4 gets the warning
 * tone and a lag of 0 success; the ?? keeps that 0 visible, where || would turn it into a dash.
 */
function TechnicalDetails({ status }: { status?: CloudSyncStatus }) {
  const { t } = useI18n();
  return (
    <Disclosure title={t("apiCloud.workspace.technicalDetails")}>
      <Ledger>
        <Line label="apiCloud.statusPanel.organization">{status?.organizationId ?? "-"}</Line>
        <Line label="apiCloud.statusPanel.store">{status?.storeId ?? "-"}</Line>
        <Line label="apiCloud.statusPanel.device">{status?.deviceId ?? "-"}</Line>
        <Line label="apiCloud.statusPanel.deviceToken">
          <Badge tone={status?.hasDeviceToken ? "success" : "neutral"}>
            {t(status?.hasDeviceToken ? "apiCloud.statusPanel.saved" : "apiCloud.statusPanel.absent")}
          </Badge>
        </Line>
        <Line label="apiCloud.statusPanel.lastConnected">{dateTime(status?.lastConnectedAt)}</Line>
        <Line label="apiCloud.statusPanel.appliedRevision">
          {status?.appliedRevision ?? "0"} / {status?.remoteHeadRevision ?? "?"}
        </Line>
        <Line label="apiCloud.statusPanel.revisionLag">
          <Badge tone={status?.revisionLag ? "warning" : "success"}>{status?.revisionLag ?? "-"}</Badge>
        </Line>
      </Ledger>
    </Disclosure>
  );
}

export function QueuePanel({ counts, lastLog }: { counts?: CloudSyncStatus["queueCounts"]; lastLog?: SyncLogEntry }) {
  const { t } = useI18n();
  // The tone applies above zero only: 3 failed events are marked as danger, 0 as neutral. The
  // default of 0 covers missing counts, because a default parameter replaces undefined.
  const line = (label: LabelKey, tone: Tone, count = 0) => (
    <Line label={label}>
      <Badge tone={count > 0 ? tone : "neutral"}>{formatNumber(count)}</Badge>
    </Line>
  );
  // Pending and failed inbox events share one line while blocked ones have their own: 2 pending, 1
  // failed and 3 blocked read as 3 and 3 here, but as 6 on the incoming card of the overview. The
  // counts are tested before the sum, since adding members of a missing object would throw.
  return (
    <Panel title={t("apiCloud.queue.title")}>
      <div className={styles.counts}>
        <Ledger>
          {line("apiCloud.queue.pending", "warning", counts?.pending)}
          {line("apiCloud.queue.syncing", "warning", counts?.syncing)}
          {line("apiCloud.queue.synced", "success", counts?.synced)}
          {line("apiCloud.queue.failed", "danger", counts?.failed)}
        </Ledger>
        <Ledger>
          {line("apiCloud.queue.conflicts", "danger", counts?.conflicts)}
          {line("apiCloud.queue.quarantined", "danger", counts?.quarantined)}
          {line("apiCloud.queue.inboxWaiting", "warning", counts && counts.inboxPending + counts.inboxFailed)}
          {line("apiCloud.queue.inboxBlocked", "danger", counts?.inboxBlocked)}
        </Ledger>
      </div>
      <Message label="apiCloud.queue.lastLog">{syncMessage(lastLog?.message ?? "-")}</Message>
    </Panel>
  );
}
