/*
 * Shows an instant as a formatted time, or a soft "not reported" text when it is null, empty or
 * unreadable.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";

export function DeviceDate({ instant }: { instant: string | null }) {
  const { t } = useI18n();
  // `Date.parse` gives NaN for text that it can't read, so such text never reaches `dateTime`.
  if (!instant || Number.isNaN(Date.parse(instant)))
    return <span className="soft">{t("users.devices.notReported")}</span>;
  return <time dateTime={instant}>{dateTime(instant)}</time>;
}
