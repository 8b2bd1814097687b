import { dayOf, startOfDay, startOfMonth } from "../../shared/days.ts";
import { useI18n } from "./contexts/i18n.tsx";
import { formatDate } from "./format.ts";
import { Notice } from "./kit/index.ts";

/** For a dialog that cancels a sale or a return: the reports of its month change, also when they were handed in. */
export function EarlierMonthNotice({ createdAt }: { createdAt: string }) {
  const { t } = useI18n();
  const created = new Date(createdAt);
  if (created >= startOfDay(startOfMonth(dayOf(new Date())))) return null;
  return (
    <Notice tone="warning" slim>
      {t("common.messages.earlierMonth", { month: formatDate(created, { month: "long", year: "numeric" }) })}
    </Notice>
  );
}
