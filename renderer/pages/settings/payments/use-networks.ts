/*
 * Narrows the settings editor down to its mobile-money config. Edits go into the editor's draft,
 * and a save sends either one network or the order of all of them as a named block. Each block
 * says how to copy its part between two settings, what to send, and how to check the reply. The
 * same block names tell the page which save is running.
 */
import type { MobileMoneyConfig } from "../../../../shared/settings/mobile-money-config.ts";
import type { SettingsDetail } from "../../../../shared/settings/settings.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import {
  applyMobileMoneyProviderOrder,
  findNetwork,
  mobileMoneyProviderSaveApplied,
  type Network,
  providerIdsOf,
  withSavedNetwork,
} from "./networks.ts";

export type Networks = ReturnType<typeof useNetworks>;

const orderBlock = "network-order";
/**
 * The colon keeps these names apart from the order's: a network with the id "order" becomes
 * "network:order", not "network-order".
 */
const networkBlock = (id: string) => `network:${id}`;

const withConfig = (settings: SettingsDetail, change: (config: MobileMoneyConfig) => MobileMoneyConfig) => ({
  ...settings,
  mobileMoneyConfig: change(settings.mobileMoneyConfig),
});

/** The mobile-money part of the settings: who may change what, and the saves of one network and of the order. */
export function useNetworks(editor: SettingsEditor) {
  const { t } = useI18n();
  const notApplied = () => new TranslatedError(t("settings.pos.mobileMoney.saveNotApplied"));

  function saveNetwork({ provider: { id, name } }: Network) {
    // Looks the network up by id in whichever settings it is given, so the draft supplies the
    // current values rather than the object passed to `saveNetwork`.
    const networkOf = ({ mobileMoneyConfig }: SettingsDetail) => findNetwork(mobileMoneyConfig, id);
    return editor.saveBlock({
      name: networkBlock(id),
      // Starts from the target and replaces nothing outside its mobile-money config, so other
      // settings in the target keep their values.
      part: (target, source) => withConfig(target, (config) => withSavedNetwork(config, source.mobileMoneyConfig, id)),
      changes: (draft) => ({ mobileMoneyProvider: networkOf(draft) }),
      // A reply that came back without an error may still not contain the change, so it is
      // compared with what was sent. If the draft no longer has the network, there is nothing to
      // compare.
      check(reply, draft) {
        const sent = networkOf(draft);
        if (sent && !mobileMoneyProviderSaveApplied(reply.mobileMoneyConfig, sent)) throw notApplied();
      },
      done: t("settings.pos.mobileMoney.saved", { provider: name.trim() }),
    });
  }

  const idsOf = ({ mobileMoneyConfig }: SettingsDetail) => providerIdsOf(mobileMoneyConfig);
  const saveOrder = () =>
    editor.saveBlock({
      name: orderBlock,
      // The order travels as a list of ids: the source gives the sequence, and the target's own
      // config is what gets rearranged.
      part: (target, source) => withConfig(target, (config) => applyMobileMoneyProviderOrder(config, idsOf(source))),
      changes: (draft) => ({ mobileMoneyProviderOrder: idsOf(draft) }),
      check(reply, draft) {
        // The sequence counts here: a reply with b, a for a draft with a, b is treated as not
        // applied.
        if (!isSameValue(idsOf(reply), idsOf(draft))) throw notApplied();
      },
      done: t("settings.pos.mobileMoney.orderSaved"),
    });

  return {
    config: editor.draft.mobileMoneyConfig,
    savedConfig: editor.saved.mobileMoneyConfig,
    errorOf: editor.failure.errorOf,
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
