/*
 * Shows three figures above the tax settings: whether taxes are on, how they are calculated, and
 * which category is the default. All of it is derived from the props on each render, so a change
 * in the form shows at once, before it is saved.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Badge, Metric } from "../../shell/kit/index.ts";
import { isActive, type TaxCategory, type TaxRate } from "./records.ts";
import styles from "./taxes.module.css";
import type { SettingsForm } from "./use-settings-form.ts";

interface TaxSummaryProps {
  /**
   * The form values and not the stored settings, with an empty id for no default category.
   */
  form: SettingsForm;
  rates: readonly TaxRate[];
  categories: readonly TaxCategory[];
}

/** Sums up the settings form, its unsaved edits included. */
export function TaxSummary({ form, rates, categories }: TaxSummaryProps) {
  const { t } = useI18n();
  const isEnabled = form.mode !== "DISABLED";
  // Inactive records don't count: five rates, two of them inactive, give 3. The numbers are filled
  // into the status text, which uses them only while taxes are enabled.
  const counts = { rates: rates.filter(isActive).length, categories: categories.filter(isActive).length };
  // Picks text and tone together, so the success tone goes with the first text and the neutral one
  // with the second.
  const mark = (isOn: boolean, on: string, off: string) => (
    <Badge tone={isOn ? "success" : "neutral"}>{isOn ? on : off}</Badge>
  );
  return (
    <div className={styles.summary}>
      <Metric
        label={t("taxes.overview.status")}
        mark={mark(isEnabled, t("common.status.active"), t("common.status.inactive"))}
        detail={isEnabled ? t("taxes.overview.enabledDescription", counts) : t("taxes.overview.disabledDescription")}
      >
        {t(isEnabled ? "taxes.overview.enabled" : "taxes.overview.disabled")}
      </Metric>
      <Metric
        label={t("taxes.overview.calculationMode")}
        mark={mark(isEnabled, t("taxes.overview.active"), t("taxes.overview.neutral"))}
        detail={t(`taxes.mode.${form.mode}.formula`)}
      >
        {t(`taxes.mode.${form.mode}.title`)}
      </Metric>
      <Metric
        label={t("taxes.overview.defaultCategory")}
        mark={mark(form.defaultTaxCategoryId !== "", t("taxes.overview.defined"), t("taxes.overview.none"))}
        detail={t(form.showTaxOnReceipt ? "taxes.overview.receiptVisible" : "taxes.overview.receiptHidden")}
      >
        {categories.find(({ id }) => id === form.defaultTaxCategoryId)?.name ?? t("taxes.overview.none")}
      </Metric>
    </div>
  );
}
