/*
 * Shows the mobile money networks as rows that can be added to and put in order. Edits go through
 * `networks.update`, which gets a function from the current configuration to the next. The order
 * has its own save and cancel buttons, and whether they can be used follows from comparing the ids
 * of the current configuration with the saved ones.
 */
import { Plus, Save } from "lucide-react";
import { maxMobileMoneyProviders } from "../../../../shared/settings/mobile-money-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Card, Records } from "../../../shell/kit/index.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import { moved } from "../ordered-list.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import { NetworkRow } from "./network-row.tsx";
import { applyMobileMoneyProviderOrder, networksOf, newNetwork, providerIdsOf, withNetwork } from "./networks.ts";
import styles from "./payments.module.css";
import { useNetworks } from "./use-networks.ts";

export function MobileMoneySettings({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  const networks = useNetworks(editor);
  const ids = providerIdsOf(networks.config);
  const savedIds = providerIdsOf(networks.savedConfig);
  // `>=` and not `===`, so that a configuration already above the maximum can't grow either.
  const isFull = ids.length >= maxMobileMoneyProviders;
  // The service takes an order only for exactly the networks that it has.
  const hasNewNetworks = ids.some((id) => !savedIds.includes(id));
  // With a, b saved and a, b, c on screen, c is new: the order stays locked until the networks are
  // saved.
  const isOrderLocked = networks.isOrderLocked || hasNewNetworks;
  // Disables both order buttons, either because the order may not be changed or because it equals
  // the saved one and there is nothing to save or cancel.
  const isOrderSettled = isOrderLocked || isSameValue(ids, savedIds);
  // Serves the rows' moves as well as the cancel button, which passes the saved ids. Sending the
  // order to the service is left to `saveOrder`.
  const reorder = (order: string[]) => networks.update((config) => applyMobileMoneyProviderOrder(config, order));

  return (
    <Card flush heading={t("settings.pos.mobileMoney.title")} description={t("settings.pos.mobileMoney.description")}>
      <div className={styles.row}>
        <div className="grow small soft">
          <p>{t("settings.payments.blocksHint")}</p>
          {isFull && <p className="watch">{t("settings.pos.mobileMoney.limitReached")}</p>}
        </div>
        <Button
          type="button"
          variant="secondary"
          size="sm"
          icon={Plus}
          disabled={networks.isProviderLocked || isFull}
          onClick={() => networks.update((config) => withNetwork(config, newNetwork()))}
        >
          {t("settings.pos.mobileMoney.addNetwork")}
        </Button>
      </div>
      <div className={styles.row}>
        <p className="grow small soft">
          {t(hasNewNetworks ? "settings.pos.mobileMoney.orderNeedsSaveNetworks" : "settings.pos.mobileMoney.orderHint")}
        </p>
        <Button type="button" variant="ghost" size="sm" disabled={isOrderSettled} onClick={() => reorder(savedIds)}>
          {t("settings.pos.mobileMoney.cancelOrder")}
        </Button>
        <Button
          type="button"
          size="sm"
          icon={Save}
          disabled={isOrderSettled}
          loading={networks.isSavingOrder}
          onClick={networks.saveOrder}
        >
          {t("settings.pos.mobileMoney.saveOrder")}
        </Button>
      </div>
      <Records aria-label={t("settings.pos.mobileMoney.title")}>
        {networksOf(networks.config).map((network, index) => (
          <NetworkRow
            key={network.provider.id}
            network={network}
            networks={networks}
            order={{
              index,
              count: ids.length,
              disabled: isOrderLocked,
              // `moved` gives the full list of ids with two neighbours swapped: moving a by 1 in
              // a, b, c gives b, a, c. Moving a by -1 gives the same order again, so the ends need
              // no check here.
              onMove: (direction) => reorder(moved(ids, network.provider.id, direction)),
            }}
          />
        ))}
      </Records>
    </Card>
  );
}
