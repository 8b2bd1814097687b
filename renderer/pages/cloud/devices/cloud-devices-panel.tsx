/*
 * Lists the activated installations, narrows them by search text and activation method, and opens
 * a dialog to see or edit one. The request is made from the token, `active` and `refreshKey`, and
 * its answer feeds both the table and the rule that says whether a device may be edited. A row's
 * button puts the device and a first step in `opened`, which brings up the dialog. Saving, or
 * asking for a refresh there, closes the dialog and calls `onRefresh`, so that the owner changes
 * the key and the list loads again.
 */
import { History, KeyRound, Settings } from "lucide-react";
import { useEffect, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Notice, Panel, Section } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { Installation } from "../records.ts";
import { cloudDeviceManagementRestriction } from "./capabilities.ts";
import { DeviceDate } from "./device-date.tsx";
import { DeviceDialog } from "./device-dialog.tsx";
import {
  type DeviceFilter,
  DeviceFilters,
  type DevicePanelProps,
  DeviceResults,
  passesFilter,
} from "./device-list.tsx";
import { installationColumns } from "./installation-columns.tsx";
import { methodLabel, nameInSentence, statusLabel } from "./installation-names.ts";
import type { EditorStep } from "./use-capability-editor.ts";

/**
 * Each value is compared with a device's `activationMethod` and also ends a translation key under
 * `users.cloudDevices.methods`, so a new choice needs a text there. The order here is the order
 * shown, after the "ALL" choice.
 */
const methodChoices = [
  { value: "ACTIVATION_CODE", icon: KeyRound },
  { value: "REGISTRATION", icon: Settings },
  { value: "LEGACY_SYNC", icon: History },
] as const;

export function CloudDevicesPanel({ active, refreshKey, onRefresh }: DevicePanelProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  // With null in place of a request, an inactive panel asks nothing.
  const list = useLatest(active ? () => service.storeDevices.listActivated({ token }) : null, [
    token,
    active,
    refreshKey,
  ]);
  // Held here and not in the filter fields, because this component stays mounted while inactive
  // and so keeps what was typed.
  const [filter, setFilter] = useState<DeviceFilter<Installation["activationMethod"]>>({ search: "", kind: "ALL" });
  // Holds the device as it was listed, not its id, so the dialog has a device even before another
  // answer comes.
  const [opened, setOpened] = useState<{ device: Installation; step: EditorStep } | null>(null);
  // Closing and refreshing leave this text alone, so it still shows above the reloaded list.
  const [notice, setNotice] = useState<string | null>(null);
  // An edit is made against the capabilities as they were listed, so another list closes the dialog.
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what makes the list load again
  useEffect(() => setOpened(null), [active, refreshKey]);
  // This must come after the hooks: React needs the same hooks to run in each render, active or
  // not.
  if (!active) return null;

  const devices = list.data;
  // Either permission alone isn't enough.
  const canManageLocally = can("cloud_api.manage") && can("devices.manage");
  // Spreading `devices` also works before the first answer, as undefined adds no fields.
  // `canManageLocally` comes last, so it wins over a field of that name in the answer.
  const restrictionOf = (device: Installation) =>
    cloudDeviceManagementRestriction(device, { ...devices, canManageLocally });
  // The translated labels are among the texts, so a search finds a method or status by the words
  // on screen. With the kind "REGISTRATION", an "ACTIVATION_CODE" device drops out whatever the
  // search says.
  function passes(device: Installation) {
    const texts = [device.name, device.deviceId, device.clientVersion, methodLabel(device, t), statusLabel(device, t)];
    return passesFilter(filter, device.activationMethod, texts);
  }
  const passing = devices?.items.filter(passes) ?? [];

  // Closes at once, because the effect above closes the dialog only after the new `refreshKey` has
  // been rendered.
  function closeAndRefresh() {
    setOpened(null);
    onRefresh();
  }
  // The list is refreshed even if nothing changed; `changed` only picks the message.
  function showSaved(device: Installation, changed: boolean) {
    setNotice(t(`users.cloudDevices.permissions.${changed ? "saved" : "unchanged"}`, { name: nameInSentence(device) }));
    closeAndRefresh();
  }

  return (
    <Panel flush title={t("users.cloudDevices.title")} description={t("users.cloudDevices.description")}>
      <Section>
        {notice && (
          <Notice slim tone="success" role="status">
            {notice}
          </Notice>
        )}
        <DeviceFilters
          texts={{
            search: t("users.devices.search"),
            placeholder: t("users.cloudDevices.searchPlaceholder"),
            kinds: t("users.cloudDevices.sourceFilter"),
            help: t("users.cloudDevices.presenceHelp"),
          }}
          kinds={methodChoices.map((choice) => ({ ...choice, label: t(`users.cloudDevices.methods.${choice.value}`) }))}
          filter={filter}
          onFilter={setFilter}
        />
      </Section>
      <DeviceResults
        all={devices?.items}
        passing={passing}
        columns={installationColumns(t, {
          restrictionOf,
          disabled: list.isLoading,
          onOpen: (device, step) => setOpened({ device, step }),
        })}
        isLoading={list.isLoading}
        error={list.error}
        texts={{
          loading: t("users.cloudDevices.loading"),
          count: (
            <>
              {t("users.devices.total", { count: passing.length })} · {t("users.cloudDevices.checkedAt")}{" "}
              <DeviceDate instant={devices?.serverTime ?? null} />
            </>
          ),
          emptyTitle: t("users.cloudDevices.emptyTitle"),
          emptyDescription: t("users.cloudDevices.emptyDescription"),
          errorHelp: t("users.cloudDevices.errorHelp"),
        }}
        onRetry={onRefresh}
      />
      {opened && (
        <DeviceDialog
          device={opened.device}
          firstStep={opened.step}
          restriction={restrictionOf(opened.device)}
          grantable={devices?.manageableCapabilities ?? []}
          onSaved={(changed) => showSaved(opened.device, changed)}
          onRefresh={closeAndRefresh}
          onClose={() => setOpened(null)}
        />
      )}
    </Panel>
  );
}
