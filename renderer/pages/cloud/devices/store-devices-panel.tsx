/*
 * Lists the local activation records, filters them by text and code state, and lets a user with
 * the right permission block one. The block button stores the record's id, the confirmation dialog
 * is derived from that id and the current list, and confirming calls the service and then reloads.
 * Ids blocked here are remembered beside the list, so a row counts as blocked even if the next
 * answer doesn't confirm it. Failures of a block show above the filters, while failures of the
 * list take the place of its rows.
 */
import { CircleCheck, CirclePause, Clock, Monitor, ShieldX } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { ConfirmDialog, ErrorLine, Panel, Section } from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import { service } from "../../../shell/service.ts";
import type { StoreDevice } from "../records.ts";
import {
  type DeviceFilter,
  DeviceFilters,
  type DevicePanelProps,
  DeviceResults,
  passesFilter,
} from "./device-list.tsx";
import { blockColumn, recordColumns } from "./record-columns.tsx";

/**
 * These values must match the `state` of a record's summary, and each needs a text under
 * `users.activationRecords.states`.
 */
const stateChoices = [
  { value: "AVAILABLE", icon: Clock },
  { value: "USED", icon: CircleCheck },
  { value: "EXPIRED", icon: CirclePause },
  { value: "REVOKED", icon: ShieldX },
  { value: "NONE", icon: Monitor },
] as const;

/**
 * Taken from the record's type, so the filter follows when the states change.
 */
type CodeState = StoreDevice["activationSummary"]["state"];

export function StoreDevicesPanel({ active, refreshKey, onRefresh }: DevicePanelProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  // An inactive panel passes null and asks nothing; a change of any of these three values asks
  // again.
  const list = useLatest(active ? () => service.storeDevices.list({ token }) : null, [token, active, refreshKey]);
  // One failure is shared between the action and `askToBlock`, which clears it.
  const failure = useFailure();
  const blocking = useAction(failure);
  const [filter, setFilter] = useState<DeviceFilter<CodeState>>({ search: "", kind: "ALL" });
  // Only the id is kept, so the dialog shows the record as the current list has it and not an old
  // copy.
  const [pendingId, setPendingId] = useState<string | null>(null);
  // The cloud has confirmed these blocks, also if it can't be asked again when the list is read.
  const [blockedIds, setBlockedIds] = useState<readonly string[]>([]);
  // Comes after the hooks, which must run in each render. The state above stays while the panel is
  // inactive, including the confirmed blocks.
  if (!active) return null;

  // Clears the last failure first, so that an old message doesn't stand beside the new question.
  function askToBlock({ id }: StoreDevice) {
    failure.report(null);
    setPendingId(id);
  }
  // The dialog closes and the list loads again after the run, because the records on screen may no
  // longer match.
  async function block({ id }: StoreDevice) {
    await blocking.run(
      async () => {
        // The id is remembered only after this call succeeds; if it throws, the next line is
        // skipped and the row isn't counted as blocked.
        await service.storeDevices.blockActivation({ token, deviceId: id });
        // Built from the latest ids and not those of this render, so an id added in the meantime
        // isn't lost.
        setBlockedIds((ids) => [...ids, id]);
      },
      { done: t("users.activationRecords.blocked") },
    );
    setPendingId(null);
    onRefresh();
  }

  const stateLabel = (state: CodeState) => t(`users.activationRecords.states.${state}`);
  function passes(record: StoreDevice) {
    const { state } = record.activationSummary;
    // Searched by its translated label, as the table shows it. A record without a role passes on
    // its empty value.
    const role = record.roleName && roleLabel(record.roleName, t);
    const texts = [record.name, record.code, record.storeName, record.userName, role, record.notes];
    // The type and state are added as translated words, so both can be searched. The state filter
    // applies as well: with "USED" chosen, an "AVAILABLE" record drops out even if its name
    // matches.
    return passesFilter(filter, state, [...texts, t(`users.devices.types.${record.type}`), stateLabel(state)]);
  }
  const passing = list.data?.filter(passes) ?? [];
  // Either source is enough: the cloud's confirmation in the list, or a block that succeeded in
  // this panel.
  const isBlocked = ({ id, activationSummary }: StoreDevice) =>
    activationSummary.cloudRevocationConfirmed || blockedIds.includes(id);
  // Disabled during a block or a load, so that a second block isn't begun on rows about to change.
  const actions = blockColumn(t, { isBlocked, disabled: blocking.isBusy || list.isLoading, onBlock: askToBlock });
  // There is no dialog while the list loads or has failed, nor when the id is null or no longer
  // listed. If a load begins with an id pending, the dialog hides and returns with the new record,
  // provided that it is still there.
  const pending = !list.isLoading && !list.error && list.data?.find(({ id }) => id === pendingId);

  return (
    <Panel flush title={t("users.cloudDevices.registryView")} description={t("users.activationRecords.description")}>
      <Section>
        <ErrorLine>{failure.text}</ErrorLine>
        <DeviceFilters
          texts={{
            search: t("users.activationRecords.search"),
            placeholder: t("users.activationRecords.searchPlaceholder"),
            kinds: t("users.activationRecords.stateFilter"),
            help: t("users.activationRecords.help"),
          }}
          kinds={stateChoices.map((choice) => ({ ...choice, label: stateLabel(choice.value) }))}
          filter={filter}
          onFilter={setFilter}
        />
      </Section>
      <DeviceResults
        all={list.data ?? undefined}
        passing={passing}
        columns={[...recordColumns(t, isBlocked), ...(can("activation_codes.manage") ? [actions] : [])]}
        isLoading={list.isLoading}
        error={list.error}
        texts={{
          loading: t("users.devices.loading"),
          count: t("users.activationRecords.total", { count: passing.length }),
          emptyTitle: t("users.devices.emptyTitle"),
          emptyDescription: t("users.devices.emptyDescription"),
        }}
        onRetry={onRefresh}
      />
      {pending && (
        <BlockDialog
          record={pending}
          busy={blocking.isBusy}
          onConfirm={() => block(pending)}
          onCancel={() => setPendingId(null)}
        />
      )}
    </Panel>
  );
}

interface BlockDialogProps {
  record: StoreDevice;
  /**
   * Passed on to the confirm dialog, and also changes the label of its button.
   */
  busy: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

/**
 * The dialog does nothing by itself: confirming and cancelling both go back to the panel, which
 * owns the pending id.
 */
function BlockDialog({ record, ...dialog }: BlockDialogProps) {
  const { t } = useI18n();
  // The count in the text covers both kinds, as revoked codes are confirmed along with it: 3
  // available and 1 revoked make 4.
  const { available, revoked } = record.activationSummary;
  return (
    <ConfirmDialog
      open
      tone="danger"
      title={t("users.activationRecords.confirmTitle")}
      confirmLabel={t(dialog.busy ? "users.activationRecords.blocking" : "users.activationRecords.confirmAction")}
      {...dialog}
    >
      <p>
        <b>{record.name}</b>
      </p>
      <p>{t("users.activationRecords.confirmDescription", { count: available + revoked })}</p>
      <p className="small soft">{t("users.activationRecords.confirmLimit")}</p>
    </ConfirmDialog>
  );
}
