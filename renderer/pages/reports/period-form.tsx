/*
 * Lets the user choose the days of a report by a named preset or by two date fields. The form does
 * not store the period: each change goes out through onChange as a whole Period, and the parent
 * has to pass it back in. Submitting hands over no data, so the parent must hold the latest period
 * by then. reportDaysOf turns a preset into its days.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, ChoiceField, classNames, DateField, SelectField, submitOnly } from "../../shell/kit/index.ts";
import { type DatePreset, datePresetLabels, daysOf, type Period, periodOf } from "../../shell/period/period.ts";
import styles from "./reports.module.css";

const presets: readonly DatePreset[] = [
  "ALL",
  "TODAY",
  "YESTERDAY",
  "THIS_WEEK",
  "LAST_WEEK",
  "LAST_7",
  "THIS_MONTH",
  "LAST_MONTH",
  "LAST_30",
  "THIS_YEAR",
  "CUSTOM",
];

interface PeriodFormProps {
  period: Period;
  isLoading: boolean;
  onChange: (period: Period) => void;
  onSubmit: () => void;
}

/** The service checks the dates, so the form sends whatever it holds. */
export function PeriodForm({ period, isLoading, onChange, onSubmit }: PeriodFormProps) {
  const { t } = useI18n();
  // The fields show the days that a preset stands for, not the raw from and to of the period.
  const days = reportDaysOf(period);
  const dateField = (name: "from" | "to") => ({
    label: t(`reports.filters.${name}`),
    value: days[name],
    // Starts from the days on display, so the other day is kept, and the choice moves to CUSTOM
    // because the days no longer follow a preset. The order matters: the new day and CUSTOM must
    // come after the spread, or the old values would win.
    onValue: (day: string) => onChange({ ...days, [name]: day, datePreset: "CUSTOM" }),
  });
  return (
    <form noValidate className={classNames("filters", styles.periodForm)} onSubmit={submitOnly(onSubmit)}>
      <ChoiceField
        label={t("reports.filters.period")}
        values={presets}
        labelOf={(preset) => t(preset === "ALL" ? "reports.filters.all" : datePresetLabels[preset])}
        value={period.datePreset}
        onValue={(datePreset) => onChange({ ...days, datePreset })}
      />
      <DateField {...dateField("from")} />
      <DateField {...dateField("to")} />
      <SelectField label={t("reports.filters.mode")} defaultValue="calendar">
        <option value="calendar">{t("reports.filters.calendar")}</option>
        <option value="cashSession" disabled>
          {t("reports.filters.cashSession")}
        </option>
      </SelectField>
      <Button loading={isLoading}>{t("common.actions.filter")}</Button>
    </form>
  );
}

/** Unlike a search, a report has both its days also for all time. */
export const reportDaysOf = (period: Period): Period =>
  period.datePreset === "ALL" ? { ...periodOf("TODAY"), datePreset: "ALL", from: "1970-01-01" } : daysOf(period);
