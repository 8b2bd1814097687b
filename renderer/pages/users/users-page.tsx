/*
 * Builds the page for users, roles, logs, activation codes and devices around one set of shared
 * lists. The outer component settles which tab may be shown; the inner one owns the lists and both
 * editors, so drafts outlive a change of tab. Loading a list passes its rows on to the matching
 * editor, which selects a first row or reads its current record again. While either editor is
 * busy, tabs and refreshing are disabled.
 */
import { Plus, Shield } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useRuntimeSettings } from "../../shell/contexts/runtime-settings.tsx";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useNews } from "../../shell/hooks/use-news.ts";
import {
  Button,
  Card,
  EmptyState,
  ErrorLine,
  NotAllowed,
  Notice,
  PageHead,
  RefreshButton,
  Tabs,
} from "../../shell/kit/index.ts";
import { AuditModuleContent } from "../audit/audit-page.tsx";
import { ActivationCodes } from "../cloud/codes/activation-codes-page.tsx";
import { DevicesWorkspace } from "../cloud/devices/devices-workspace.tsx";
import { type AccessTab, accessTabs, canOpenTab, initialAccessTab, shownTabs } from "./access-tabs.ts";
import { useUserEditor } from "./accounts/use-user-editor.ts";
import { UsersTab } from "./accounts/users-tab.tsx";
import { RolesTab } from "./roles/roles-tab.tsx";
import { useRoleEditor } from "./roles/use-role-editor.ts";
import { SecurityLog } from "./security-log.tsx";
import { useAccessLists } from "./use-access-lists.ts";

export function UsersPage() {
  const { can } = useAuth();
  const [chosenTab, setTab] = useState(() => initialAccessTab(can));
  // A chosen tab that is no longer offered is replaced for display only. The choice itself stays,
  // so it shows again once the permission is back.
  const tab = shownTabs(can).includes(chosenTab) ? chosenTab : initialAccessTab(can);
  // Somebody who takes over a locked till inherits neither the lists nor a pending confirmation.
  return <AccessWorkspace key={useToken()} tab={tab} onTab={setTab} />;
}

/**
 * Keyed by the session token, so a new token mounts it afresh with empty lists and new editors.
 * The chosen tab lives above it and survives.
 */
function AccessWorkspace({ tab, onTab }: { tab: AccessTab; onTab: (tab: AccessTab) => void }) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Shared by loading the page and by the user editor, and shown under the tabs. The role editor
  // keeps a failure of its own, which the role panel shows.
  const failure = useFailure();
  const loading = useAction(failure);
  const lists = useAccessLists();
  const { roles = [], auditRows } = lists;
  const userEditor = useUserEditor(lists, failure);
  const roleEditor = useRoleEditor(lists);
  const [isFirstLoad, setFirstLoad] = useState(true);
  const [refreshKey, setRefreshKey] = useState(0);
  const keepsChanges = useRuntimeSettings().settings?.keepsUserChanges;
  const isBusy = userEditor.isBusy || roleEditor.isBusy;
  useLeaveGuard(userEditor.isEdited || roleEditor.isDirty, unsavedChangesQuestion(t));

  // Each editor follows as soon as its own list arrives, without waiting for the others. A list
  // that may not be read, or whose answer was overtaken, arrives as null and leaves the selection
  // alone.
  const loadLists = () =>
    Promise.all([
      lists.load("users").then(userEditor.follow),
      lists.load("roles").then(roleEditor.follow),
      lists.load("permissionGroups"),
      lists.load("auditRows"),
    ]);
  // The loading screen ends after a failure too, so that the error appears with the tabs' usual
  // content.
  const loadPage = () => loading.run(() => loadLists().finally(() => setFirstLoad(false)));
  // The lists and both open records are read first and shown afterwards. If a list was loaded or
  // changed meanwhile, showing stops there and neither record is touched; likewise the role is
  // left alone when the user record is no longer the current one.
  useNews(() => {
    const news = lists.followNews();
    return {
      ask: () => Promise.all([news.ask(), userEditor.readAgain(), roleEditor.readAgain()]),
      show: ([rows, showUser, showRole]) => news.show(rows) && showUser() && showRole(),
    };
  });
  const onOpen = useEffectEvent(loadPage);
  // Runs once per mount. The effect event lets it call the loader of the current render without
  // listing it as a dependency.
  useEffect(() => void onOpen(), []);

  // The key tells the embedded pages and the devices to read again, as they do not use the shared
  // lists. For the same reason the lists are not loaded again from the devices tab.
  function refresh() {
    setRefreshKey((key) => key + 1);
    if (tab !== "devices") void loadPage();
  }

  // The order of the cases matters. Devices come first because their workspace is drawn further
  // down, outside this function, and stays mounted while another tab is shown. The users and roles
  // tabs are returned before the general permission check, and the roles tab shows its own
  // notices. The security log stays empty until its rows have been loaded.
  function content() {
    if (tab === "devices") return null;
    if (isFirstLoad) return <PageLoading />;
    if (tab === "users") return <UsersTab users={lists.users} roles={roles} editor={userEditor} />;
    if (tab === "roles") return <RolesTab roles={roles} groups={lists.permissionGroups} editor={roleEditor} />;
    if (!canOpenTab(tab, can)) {
      return (
        <Card>
          <NotAllowed title={t("users.permissionRequired")}>{t(missingPermissionTexts[tab])}</NotAllowed>
        </Card>
      );
    }
    if (tab === "audit") return auditRows && <SecurityLog auditRows={auditRows} />;
    if (tab === "auditLogs") return <AuditModuleContent embedded refreshKey={refreshKey} />;
    return <ActivationCodes embedded refreshKey={refreshKey} />;
  }

  return (
    <main className={tab === "activation" || tab === "devices" ? "page" : "page fixed"}>
      <PageHead
        eyebrow={t("users.page.eyebrow")}
        title={t("users.page.title")}
        description={t("users.page.description")}
      >
        <RefreshButton loading={loading.isBusy} disabled={isBusy} onClick={refresh} />
        {tab === "users" && can("users.create") && (
          <Button icon={Plus} disabled={isBusy} onClick={userEditor.startNew}>
            {t("users.user.new")}
          </Button>
        )}
        {tab === "roles" && can("roles.create") && (
          <Button icon={Plus} disabled={isBusy || roleEditor.isLoading} onClick={roleEditor.startNew}>
            {t("users.role.new")}
          </Button>
        )}
      </PageHead>
      <Tabs
        label={t("users.page.tabsAria")}
        choices={shownTabs(can).map((value) => ({ value, label: t(accessTabs[value].label) }))}
        value={tab}
        onValue={onTab}
        disabled={isBusy}
      />
      <ErrorLine>{failure.text}</ErrorLine>
      {keepsChanges && (tab === "users" || tab === "roles") && (
        <Notice slim tone="warning" title={t("users.page.keptTitle")}>
          {t("users.page.keptDescription")}
        </Notice>
      )}
      {content()}
      {canOpenTab("devices", can) && (
        <DevicesWorkspace active={tab === "devices"} refreshKey={refreshKey} onRefresh={refresh} />
      )}
    </main>
  );
}

/**
 * Covers just the tabs that can still reach the permission check, after devices, users and roles
 * have returned.
 */
const missingPermissionTexts = {
  audit: "users.audit.permissionDescription",
  auditLogs: "users.audit.logsPermissionDescription",
  activation: "users.audit.activationPermissionDescription",
} as const;

function PageLoading() {
  const { t } = useI18n();
  return (
    <Card>
      <EmptyState icon={Shield} title={t("users.page.loadingTitle")}>
        {t("users.page.loadingDescription")}
      </EmptyState>
    </Card>
  );
}
