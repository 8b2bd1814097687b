/*
 * Shows one network as a row that opens to its fields, and saves or takes back that network alone.
 * The network prop is the draft as typed, and comparing it with the network of the same id in
 * savedConfig tells whether there is something to save. Typed edits, the checkbox and finished
 * image imports all pass through change into networks.update. Failed imports and refused saves
 * share a single message, which is drawn only while the row is open.
 */
import { ChevronDown, ChevronRight, Save, Smartphone } from "lucide-react";
import { type ComponentProps, useState } from "react";
import { isMobileMoneyAccountConfigured } from "../../../../shared/settings/mobile-money-config.ts";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, Button, Check, ErrorLine } from "../../../shell/kit/index.ts";
import { getMobileMoneyProviders } from "../../../shell/mobile-money/providers.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import { MoveButtons } from "./move-buttons.tsx";
import { NetworkFields } from "./network-fields.tsx";
import {
  findNetwork,
  type Network,
  type NetworkChange,
  networkProblem,
  withNetworkChange,
  withSavedNetwork,
} from "./networks.ts";
import styles from "./payments.module.css";
import { useImageImports } from "./use-image-imports.ts";
import type { Networks } from "./use-networks.ts";

interface NetworkRowProps {
  network: Network;
  networks: Networks;
  /**
   * The list supplies place, lock and move handler. The labels are made here, since they contain
   * the name that the row shows.
   */
  order: Omit<ComponentProps<typeof MoveButtons>, "labels">;
}

/**
 * Read once when the module loads, and used for the logos of networks that have no icon of their
 * own.
 */
const builtInProviders = getMobileMoneyProviders(undefined);

/** One network: a line that can be opened to its fields, with a save of its own. */
export function NetworkRow({ network, networks, order }: NetworkRowProps) {
  const { t } = useI18n();
  const { id, name, enabled } = network.provider;
  // Undefined for a network that was never saved.
  const saved = findNetwork(networks.savedConfig, id);
  // A network that was never saved starts open. The start value counts only on the first render,
  // so saving it later does not close the row.
  const [isOpen, setOpen] = useState(saved === undefined);
  const [problem, setProblem] = useState<LabelKey | null>(null);
  const isChanged = !isSameValue(network, saved);
  // Save and cancel cover both halves of the network, so they are locked only when neither half
  // may be edited.
  const isLocked = networks.isProviderLocked && networks.isAccountLocked;
  // For display only; the draft keeps the empty name, which networkProblem then refuses.
  const provider = name === "" ? t("settings.pos.mobileMoney.newNetwork") : name;

  // Hands over a function instead of a finished config, so that an import that ends late changes
  // only its own field and does not write back the config of an older render.
  function change(changes: NetworkChange) {
    setProblem(null);
    networks.update((config) => withNetworkChange(config, id, changes));
  }

  // A result carries either a problem or a data URL. A problem leaves the present image in place,
  // the icon belongs to the provider, and the QR code belongs to the account.
  const imports = useImageImports((kind, result) => {
    if ("problem" in result) setProblem(result.problem);
    else if (kind === "icon") change({ provider: { iconDataUrl: result.dataUrl } });
    else change({ account: { qrCodeDataUrl: result.dataUrl } });
  });

  // Stops both imports first, so that none of them can change the network after it was taken back.
  // For a network that was never saved, withSavedNetwork removes it from the draft.
  function cancel() {
    imports.cancel("icon", "qr");
    setProblem(null);
    networks.update((config) => withSavedNetwork(config, networks.savedConfig, id));
  }

  // A network with a problem is never sent. An enabled M-Pesa with the phone " " gives
  // phoneRequired, the && skips saveNetwork, and the row opens with that message. If the check
  // passes but saveNetwork reports no success, found is null and the message is saveFailed.
  async function save() {
    const found = networkProblem(network);
    // Also clears the message of an earlier attempt, before the wait for the reply begins.
    setProblem(found);
    if (!found && (await networks.saveNetwork(network))) return;
    setProblem(found ?? "settings.pos.mobileMoney.saveFailed");
    // The save button is there on a closed row too, where the message could not be seen.
    setOpen(true);
  }

  // Placed beside the toggle while the row is closed and below the fields while it is open, so it
  // shows once. It waits for running imports, since a save before their end would go out without
  // the new image.
  const saveButton = (
    <Button
      type="button"
      icon={Save}
      aria-label={t("settings.pos.mobileMoney.saveNetwork", { provider })}
      disabled={isLocked || !isChanged || imports.isImporting}
      loading={networks.isSavingNetwork(id)}
      onClick={save}
    >
      {t("common.actions.save")}
    </Button>
  );
  // Cancel also works on an unchanged network while a problem shows, so that the message of a
  // failed import can be dismissed.
  return (
    <li aria-label={t("settings.pos.mobileMoney.providerAria", { provider })}>
      <div className={styles.row}>
        <NetworkToggle
          network={network}
          provider={provider}
          isOpen={isOpen}
          isChanged={isChanged}
          onPress={() => setOpen(!isOpen)}
        />
        {!isOpen && saveButton}
        <Check
          bare
          label={t("settings.pos.mobileMoney.showInPos")}
          aria-label={`${t("settings.pos.mobileMoney.showInPos")} — ${provider}`}
          checked={enabled}
          disabled={networks.isProviderLocked}
          onCheck={(checked) => change({ provider: { enabled: checked } })}
        />
        <MoveButtons
          {...order}
          labels={{
            group: t("settings.pos.mobileMoney.orderAria", { provider }),
            up: t("settings.pos.mobileMoney.moveUp", { provider }),
            down: t("settings.pos.mobileMoney.moveDown", { provider }),
          }}
        />
      </div>
      {isOpen && (
        <div className={styles.networkBody}>
          <NetworkFields
            network={network}
            displayName={provider}
            locks={networks}
            errorOf={networks.errorOf}
            imports={imports}
            onChange={change}
          />
          <ErrorLine slim>{problem && t(problem)}</ErrorLine>
          <div className="row push">
            <Button type="button" variant="ghost" disabled={isLocked || (!isChanged && !problem)} onClick={cancel}>
              {t("common.actions.cancel")}
            </Button>
            {saveButton}
          </div>
        </div>
      )}
    </li>
  );
}

interface NetworkToggleProps {
  network: Network;
  /** The name to show. */
  provider: string;
  isOpen: boolean;
  isChanged: boolean;
  onPress: () => void;
}

function NetworkToggle({ network, provider, isOpen, isChanged, onPress }: NetworkToggleProps) {
  const { t } = useI18n();
  // The network's own icon wins over the built-in logo with the same id; with neither, the phone
  // symbol is drawn.
  const logo = network.provider.iconDataUrl ?? builtInProviders.find(({ id }) => id === network.provider.id)?.logoSrc;
  // Decides only the caption. A network can be shown as incomplete and still be saved, as long as
  // it is not enabled.
  const hasPhone = isMobileMoneyAccountConfigured(network.account);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <button
      type="button"
      className={styles.toggle}
      aria-label={t(`settings.pos.mobileMoney.${isOpen ? "collapse" : "expand"}`, { provider })}
      aria-expanded={isOpen}
      onClick={onPress}
    >
      <Chevron className="icon soft" />
      <span className={styles.logo}>
        {logo ? <img src={logo} alt="" decoding="async" /> : <Smartphone className="icon" />}
      </span>
      <span className={styles.name}>
        <b className="cut">{provider}</b>
        <span className="small soft">
          {t(hasPhone ? "settings.pos.mobileMoney.configured" : "settings.pos.mobileMoney.incomplete")}
        </span>
      </span>
      {isChanged && <Badge tone="warning">{t("common.status.unsaved")}</Badge>}
    </button>
  );
}
