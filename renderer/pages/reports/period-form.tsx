import { dayOf } from "../../../shared/days.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, classNames, DateField, SelectField } from "../../shell/kit/index.ts";
import { type DayRange, dateRangeForPreset, type PeriodPreset, periodPresets } from "./period-presets.ts";
import styles from "./reports.module.css";

export interface PeriodChoice extends DayRange {
  preset: PeriodPreset;
}

interface PeriodFormProps {
  choice: PeriodChoice;
  isLoading: boolean;
  onChange: (choice: PeriodChoice) => void;
  onSubmit: () => void;
}

/** The service checks the dates, so the form sends whatever it holds. */
export function PeriodForm({ choice, isLoading, onChange, onSubmit }: PeriodFormProps) {
  const { t } = useI18n();
  const choosePreset = (preset: PeriodPreset) =>
    onChange({ ...(preset === "CUSTOM" ? choice : dateRangeForPreset(preset, dayOf(new Date()))), preset });
  const dateField = (name: keyof DayRange) => ({
    value: choice[name],
    onValue: (day: string) => onChange({ ...choice, [name]: day, preset: "CUSTOM" }),
  });
  return (
    <form
      noValidate
      className={classNames("filters", styles.periodForm)}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <SelectField
        label={t("reports.filters.period")}
        value={choice.preset}
        onValue={(preset) => choosePreset(preset as PeriodPreset)}
      >
        {periodPresets.map(({ value, label }) => (
          <option key={value} value={value}>
            {t(label)}
          </option>
        ))}
      </SelectField>
      <DateField label={t("reports.filters.from")} {...dateField("fromDate")} />
      <DateField label={t("reports.filters.to")} {...dateField("toDate")} />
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
