/*
 * Draws the first tab of the console: a verdict on the health of the sync, three cards that lead
 * to lists of events, and two panels of figures. Everything is derived from the records passed in,
 * and no state is held here. syncHealth turns the status and the module flags into one state, and
 * that state picks the colour, the title and the advice of the health card. The card's button and
 * the flow cards both leave through onOpen, which tells the parent which place to show.
 */
import { ArrowDownToLine, ArrowUpFromLine, ChevronRight, GitCompareArrows } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { Button, Card, classNames, Sign } from "../../../shell/kit/index.ts";
import { capabilityLabel } from "../devices/capabilities.ts";
import type { CloudSyncStatus } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import styles from "./console.module.css";
import { QueuePanel, StatusPanel } from "./status-panels.tsx";
import { type ConsolePlace, healthTones, type SyncHealth, syncHealth } from "./sync-health.ts";
import type { ConsoleRecords } from "./use-console-records.ts";

interface OpensPlaces {
  onOpen: (place: ConsolePlace) => void;
}

/**
 * The health card waits until both settings and status are there, because syncHealth needs the two
 * together. The rest is drawn at once and copes with a missing status by itself.
 */
export function OverviewTab({ records, onOpen }: OpensPlaces & { records: ConsoleRecords }) {
  const { settings, status, lastLog } = records;
  return (
    <>
      {settings && status && (
        <HealthCard
          {...syncHealth(status, settings.modules)}
          kept={status.keptModules}
          missingRights={status.missingRights}
          onOpen={onOpen}
        />
      )}
      <FlowCards counts={status?.queueCounts} onOpen={onOpen} />
      <div className="panels">
        <StatusPanel status={status} />
        <QueuePanel counts={status?.queueCounts} lastLog={lastLog} />
      </div>
    </>
  );
}

interface HealthCardProps extends SyncHealth, OpensPlaces {
  kept: CloudSyncStatus["keptModules"];
  missingRights: CloudSyncStatus["missingRights"];
}

function HealthCard({ state, remedy, names, messages = [], missingRights, kept, onOpen }: HealthCardProps) {
  const { t } = useI18n();
  // A right without a label of its own appears as its raw value, since capabilityLabel falls back
  // to it.
  const rights = missingRights.map((right) => capabilityLabel(right, t)).join(", ");
  return (
    <Card edge={healthTones[state]} className="banner">
      <Sign size="lg" tone={healthTones[state]} />
      <div className="grow">
        <h2>{t(`apiCloud.health.titles.${state}`)}</h2>
        {names && <p>{names.join(", ")}</p>}
        {messages.map((message) => (
          <p key={message}>{syncMessage(message)}</p>
        ))}
        <p className="small soft">{t(`apiCloud.health.advice.${state}`, { rights })}</p>
        {kept.length > 0 && state !== "disabled" && (
          <p className="small">
            {t("apiCloud.health.kept", { modules: kept.map((flag) => t(`apiCloud.modules.${flag}`)).join(" · ") })}
          </p>
        )}
      </div>
      {remedy && (
        <Button variant="secondary" icon={ChevronRight} iconPosition="end" onClick={() => onOpen(remedy)}>
          {t(`apiCloud.health.open.${remedy.name}`)}
        </Button>
      )}
    </Card>
  );
}

function FlowCards({ counts, onOpen }: OpensPlaces & { counts?: CloudSyncStatus["queueCounts"] }) {
  const { t } = useI18n();
  // Stays undefined without counts, so that the card shows a dash and not a 0. Failed and blocked
  // events are included because they still wait to be applied: 2 pending, 1 failed and 3 blocked
  // give 6.
  const incoming = counts && counts.inboxPending + counts.inboxFailed + counts.inboxBlocked;
  // The name serves both as the place to open and as the end of a translation key, so it must
  // match a ConsolePlace. The const assertion keeps the names literal, without which neither use
  // would compile.
  const flows = [
    { name: "outbox", icon: ArrowUpFromLine, detail: "pendingOutgoing", count: counts?.pending, tone: "watch" },
    { name: "inbox", icon: ArrowDownToLine, detail: "pendingIncoming", count: incoming, tone: "watch" },
    { name: "conflicts", icon: GitCompareArrows, detail: "openConflicts", count: counts?.conflicts, tone: "due" },
  ] as const;
  // A count of 0 is printed without a tone, and just a count above it takes the tone of its flow.
  return (
    <div className={styles.flows}>
      {flows.map(({ name, icon, detail, count, tone }) => (
        <Card key={name} as="button" density="compact" className={styles.flow} onClick={() => onOpen({ name })}>
          <Sign icon={icon} />
          <span className="grow">
            <b>{t(`apiCloud.workspace.views.${name}`)}</b> <small>{t(`apiCloud.workspace.${detail}`)}</small>
          </span>
          <b className={classNames("num", styles.count, Boolean(count) && tone)}>
            {count === undefined ? "—" : formatNumber(count)}
          </b>
        </Card>
      ))}
    </div>
  );
}
