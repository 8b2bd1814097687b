import { useI18n } from "../contexts/i18n.tsx";
import { ChoiceField, DateField } from "../kit/index.ts";
import { type DatePreset, datePresetLabels, daysOf, type Period, periodOf } from "./period.ts";

interface PeriodFieldsProps {
  /** Those that this page offers, "CUSTOM" among them. */
  presets: readonly DatePreset[];
  period: Period;
  onChange: (change: Partial<Period>) => void;
}

/** A preset and the two days that it stands for, in a row of filters. */
export function PeriodFields({ presets, period, onChange }: PeriodFieldsProps) {
  const { t } = useI18n();
  const days = daysOf(period);
  return (
    <>
      <ChoiceField
        label={t("tables.columns.date")}
        values={presets}
        labelOf={(preset) => t(datePresetLabels[preset])}
        value={period.datePreset}
        onValue={(datePreset) => onChange(datePreset === "CUSTOM" ? { ...days, datePreset } : periodOf(datePreset))}
      />
      <DateField
        label={t("audit.filters.from")}
        value={days.from}
        onValue={(from) => onChange({ ...days, datePreset: "CUSTOM", from })}
      />
      <DateField
        label={t("audit.filters.to")}
        value={days.to}
        onValue={(to) => onChange({ ...days, datePreset: "CUSTOM", to })}
      />
    </>
  );
}
