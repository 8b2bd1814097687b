/*
 * Keeps a range of days as two texts, draws the two date fields that bound each other, and turns
 * the range into optional limits for service calls.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { DateField } from "../../../shell/kit/index.ts";

/** An empty text leaves that end open. */
export interface DayRange {
  dateFrom: string;
  dateTo: string;
}

export const noDays: DayRange = { dateFrom: "", dateTo: "" };

/**
 * An empty text becomes undefined, so `dateTo: ""` gives `dateTo: undefined`. Both keys are
 * present in the result, which lets it overwrite the raw texts when it is spread after a filter.
 */
export const givenDays = ({ dateFrom, dateTo }: DayRange) => ({
  dateFrom: dateFrom || undefined,
  dateTo: dateTo || undefined,
});

export function DayRangeFields({ days, onChange }: { days: DayRange; onChange: (change: Partial<DayRange>) => void }) {
  const { t } = useI18n();
  return (
    <>
      <DateField
        label={t("apiCloud.activity.dateFrom")}
        max={days.dateTo}
        value={days.dateFrom}
        onValue={(dateFrom) => onChange({ dateFrom })}
      />
      <DateField
        label={t("apiCloud.activity.dateTo")}
        min={days.dateFrom}
        value={days.dateTo}
        onValue={(dateTo) => onChange({ dateTo })}
      />
    </>
  );
}
