/*
 * Draws the cloud console: a head with the connection's state and actions, and four tabs that work
 * on the same data. `ApiCloudModuleContent` checks the right to read before it mounts
 * `CloudConsole`, which calls the hooks for records, connection and activity and passes their
 * results down. What those hooks hold therefore outlives a change of tab. Control also runs
 * upwards: the overview calls `open` to lead the user to another tab, with a filter already set
 * where one is needed.
 */
import { ArrowLeft, ArrowLeftRight, Boxes, CloudOff, CloudUpload, Gauge, Plug, Wifi } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import {
  Badge,
  Button,
  EmptyState,
  ErrorLine,
  NotAllowed,
  PageHead,
  RefreshButton,
  StatusBadge,
  Tabs,
} from "../../../shell/kit/index.ts";
import { ActivityTab } from "../activity/activity-tab.tsx";
import { useActivity } from "../activity/use-activity.ts";
import { ConnectionTab } from "./connection-tab.tsx";
import styles from "./console.module.css";
import { ModulesTab } from "./modules-tab.tsx";
import { OverviewTab } from "./overview-tab.tsx";
import type { ConsolePlace } from "./sync-health.ts";
import { type Connection, useConnection } from "./use-connection.ts";
import { type ConsoleRecords, useConsoleRecords } from "./use-console-records.ts";

/**
 * The values also end translation keys, such as `apiCloud.tabs.modules`, and form the type of the
 * selected tab. A new entry needs its texts and its own branch in `CloudConsole`.
 */
const tabs = [
  { value: "overview", icon: Gauge },
  { value: "configuration", icon: Plug },
  { value: "modules", icon: Boxes },
  { value: "activity", icon: ArrowLeftRight },
] as const;

interface CloudConsoleProps {
  /** Inside the settings page, which keeps the console and its form while it shows another section. */
  embedded?: boolean;
  /** While false it shows nothing, but keeps its tab, form, filters and records. */
  active?: boolean;
  /**
   * Left out when there is nowhere to go back to; the head then has no back button.
   */
  onBack?: () => void;
}

export function ApiCloudModuleContent(props: CloudConsoleProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  // Checked out here so that the hooks of `CloudConsole` don't run without the right. `active`
  // counts as true when it is left out, hence the comparison with false.
  if (!can("cloud_api.read")) return props.active !== false && <NotAllowed title={t("users.permissionRequired")} />;
  // Another session inherits neither the records nor what was typed.
  return <CloudConsole key={token} {...props} />;
}

function CloudConsole({ embedded = false, active = true, onBack }: CloudConsoleProps) {
  const { t } = useI18n();
  const records = useConsoleRecords();
  const connection = useConnection(records);
  const activity = useActivity();
  const [tab, setTab] = useState<(typeof tabs)[number]["value"]>("overview");
  // Has to stand before the return below: React needs the same hooks on each render, and the
  // unsaved changes of a hidden console are guarded as well.
  useLeaveGuard(connection.isChanged, unsavedChangesQuestion(t));
  if (!active) return null;

  // Configuration and modules are tabs themselves; other names are views inside the activity tab.
  // The place { name: "outbox", status: "QUARANTINED" } filters the outbox, selects that view and
  // then shows the tab. The page goes back to 1 because the filtered list may be shorter than the
  // page last seen. Without a status, the filter in use is left alone.
  function open(place: ConsolePlace) {
    if (place.name === "configuration" || place.name === "modules") return setTab(place.name);
    if (place.name === "outbox" && place.status) activity.setOutbox({ status: place.status, page: 1 });
    if (place.name === "inbox" && place.status) activity.setInbox({ status: place.status, page: 1 });
    activity.setView(place.name);
    setTab("activity");
  }

  return (
    <>
      <ConsoleHead {...{ records, connection, embedded, onBack }} />
      <ErrorLine>{records.failure.text}</ErrorLine>
      <nav aria-label={t("apiCloud.tabs.aria")}>
        <Tabs
          label={t("apiCloud.tabs.aria")}
          choices={tabs.map(({ value, icon }) => ({
            value,
            icon,
            label: t(`apiCloud.tabs.${value}`),
            detail: t(`apiCloud.workspace.sections.${value}`),
            mark: value === "modules" && connection.areModulesChanged ? t("apiCloud.workspace.unsaved") : undefined,
          }))}
          value={tab}
          onValue={setTab}
        />
      </nav>
      {tab === "overview" && <OverviewTab records={records} onOpen={open} />}
      {tab === "configuration" && <ConnectionTab connection={connection} />}
      {tab === "modules" && <ModulesTab connection={connection} />}
      {tab === "activity" && <ActivityTab records={records} activity={activity} />}
      {!records.settings && !records.isLoading && (
        <EmptyState icon={CloudOff} title={t("apiCloud.empty.missingConfigTitle")}>
          {t("apiCloud.empty.missingConfigDescription")}
        </EmptyState>
      )}
    </>
  );
}

/**
 * `active` is omitted because the head is drawn only while the console is active.
 */
interface ConsoleHeadProps extends Omit<CloudConsoleProps, "active"> {
  records: ConsoleRecords;
  connection: Connection;
}

function ConsoleHead({ records, connection, embedded, onBack }: ConsoleHeadProps) {
  const { t } = useI18n();
  const title = useRef<HTMLHeadingElement>(null);
  // An inactive console draws nothing, so the head mounts anew each time the settings page shows
  // the console again, and the focus moves to its title each time. On a page of its own the focus
  // is left where it is.
  useEffect(() => {
    if (embedded) title.current?.focus();
  }, [embedded]);

  return (
    <PageHead
      title={t("apiCloud.page.title")}
      titleRef={title}
      start={
        onBack && <Button variant="ghost" icon={ArrowLeft} title={t("apiCloud.page.backToSettings")} onClick={onBack} />
      }
      mark={
        <span className={styles.marks} aria-live="polite">
          {connection.isChanged && (
            <Badge tone="warning">
              <span className={styles.longMark}>{t("common.status.unsavedChanges")}</span>
              <span className={styles.shortMark}>{t("common.status.unsaved")}</span>
            </Badge>
          )}
          {records.status ? (
            <StatusBadge of="cloudConnection" status={records.status.status} />
          ) : (
            <Badge>{t(records.isLoading ? "common.status.loading" : "common.status.unknown")}</Badge>
          )}
        </span>
      }
    >
      <RefreshButton loading={records.isLoading} onClick={records.reload} />
      <Button variant="secondary" icon={Wifi} {...connection.test}>
        {t("apiCloud.actions.test")}
      </Button>
      <Button icon={CloudUpload} {...connection.sync}>
        {t("apiCloud.actions.syncNow")}
      </Button>
    </PageHead>
  );
}
