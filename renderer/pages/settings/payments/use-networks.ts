import type { MobileMoneyConfig } from "../../../../shared/settings/mobile-money-config.ts";
import type { SettingsDetail } from "../../../../shared/settings/settings.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import {
  applyMobileMoneyProviderOrder,
  mobileMoneyProviderSaveApplied,
  type Network,
  providerIdsOf,
  withSavedNetwork,
} from "./networks.ts";

export type Networks = ReturnType<typeof useNetworks>;

const orderBlock = "network-order";
const networkBlock = (id: string) => `network:${id}`;

const withConfig = (settings: SettingsDetail, change: (config: MobileMoneyConfig) => MobileMoneyConfig) => ({
  ...settings,
  mobileMoneyConfig: change(settings.mobileMoneyConfig),
});

/** The mobile-money part of the settings: who may change what, and the saves of one network and of the order. */
export function useNetworks(editor: SettingsEditor) {
  const { t } = useI18n();
  const notApplied = () => new TranslatedError(t("settings.pos.mobileMoney.saveNotApplied"));

  const saveNetwork = (network: Network) =>
    editor.saveBlock({
      name: networkBlock(network.provider.id),
      settings: { mobileMoneyProvider: network },
      merge(copy, { mobileMoneyConfig: stored }) {
        if (!mobileMoneyProviderSaveApplied(stored, network)) throw notApplied();
        return withConfig(copy, (config) => withSavedNetwork(config, stored, network.provider.id));
      },
      done: t("settings.pos.mobileMoney.saved", { provider: network.provider.name.trim() }),
    });

  const saveOrder = (ids: string[]) =>
    editor.saveBlock({
      name: orderBlock,
      settings: { mobileMoneyProviderOrder: ids },
      merge(copy, { mobileMoneyConfig: stored }) {
        if (!isSameValue(providerIdsOf(stored), ids)) throw notApplied();
        return withConfig(copy, (config) => applyMobileMoneyProviderOrder(config, ids));
      },
      done: t("settings.pos.mobileMoney.orderSaved"),
    });

  return {
    config: editor.draft.mobileMoneyConfig,
    savedConfig: editor.saved.mobileMoneyConfig,
    isProviderLocked: editor.isLocked("settings.payments.mobile_money.providers.update"),
    isAccountLocked: editor.isLocked("settings.payments.mobile_money.accounts.update"),
    isOrderLocked: editor.isLocked("settings.payments.mobile_money.order.update"),
    isSavingNetwork: (id: string) => editor.saving === networkBlock(id),
    isSavingOrder: editor.saving === orderBlock,
    // The three locks guard these changes: `editor.change` would check every image again at each key press.
    update: (change: (config: MobileMoneyConfig) => MobileMoneyConfig) =>
      editor.updateDraft((draft) => withConfig(draft, change)),
    saveNetwork,
    saveOrder,
  };
}
