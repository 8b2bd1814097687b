/*
 * Decides between the two steps of a mobile money payment by the provider id in the till's entry.
 * An id that matches an enabled provider opens that provider's payment panel; otherwise the list
 * is shown. A press in the list writes the id to the store, and the new entry brings the panel up.
 */
import { useMemo } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type DisplayedProvider, getMobileMoneyProviders } from "../../../shell/mobile-money/providers.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { EntryFrame } from "./entry-frame.tsx";
import { PaymentMethodIcon } from "./method-icon.tsx";
import type { MobileMoneyEntry } from "./methods.ts";
import styles from "./mobile-money.module.css";
import { MobileMoneyPaymentPanel } from "./mobile-money-panel.tsx";
import { closePaymentPanel, selectMobileMoneyProvider } from "./payment-actions.ts";

/** The list of providers, then the panel of the chosen one. Another provider starts with empty fields. */
export function MobileMoneyPanel({ entry }: { entry: MobileMoneyEntry }) {
  const config = useTillValue((state) => state.settings.mobileMoneyConfig);
  // Built again only when the config object changes, not at each key typed into the entry.
  const providers = useMemo(() => getMobileMoneyProviders(config).filter(({ enabled }) => enabled), [config]);
  // A null id finds nothing, and neither does a provider that was disabled after it was chosen:
  // both lead to the list.
  const provider = providers.find(({ id }) => id === entry.providerId);
  if (!provider) return <MobileMoneyProviderPicker providers={providers} />;
  const account = config.accounts[provider.id];
  // The key mounts a fresh panel for another provider, so an open keypad or a touched phone isn't
  // carried over. The amount and phone are in the store and don't depend on it.
  return <MobileMoneyPaymentPanel key={provider.id} entry={entry} provider={provider} account={account} />;
}

/**
 * With no provider enabled, the text says so and the close button is what remains. The focus goes
 * to the first provider when the list appears.
 */
function MobileMoneyProviderPicker({ providers }: { providers: readonly DisplayedProvider[] }) {
  const { t } = useI18n();
  const till = useTill();
  return (
    <EntryFrame
      method="MOBILE_MONEY"
      title={t("sales.posUi.mobileMoney.title")}
      close={{ label: t("sales.posUi.mobileMoney.close"), onPress: () => closePaymentPanel(till) }}
    >
      <p aria-live="polite">{t("sales.posUi.mobileMoney.hint")}</p>
      <p className="small soft">
        {t(providers.length > 0 ? "sales.posUi.mobileMoney.chooseInstruction" : "sales.posUi.mobileMoney.noProviders")}
      </p>
      <fieldset className={styles.providers} aria-label={t("sales.posUi.mobileMoney.listAria")}>
        {providers.map(({ id, name, logoSrc }, index) => (
          // biome-ignore lint/a11y/noAutofocus: the panel has just taken the place of the button that had the focus
          <button key={id} type="button" autoFocus={index === 0} onClick={() => selectMobileMoneyProvider(till, id)}>
            <PaymentMethodIcon method="MOBILE_MONEY" logoSrc={logoSrc} />
            <span className="cut">{name}</span>
          </button>
        ))}
      </fieldset>
    </EntryFrame>
  );
}
