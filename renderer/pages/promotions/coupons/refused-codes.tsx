import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Notice } from "../../../shell/kit/index.ts";
import { statusKey } from "../../../shell/statuses.ts";

/** Warns before coupons are printed that no till takes today; nothing for those that work. */
export function RefusedCodes({ state = "ACTIVE" }: { state: string | undefined }) {
  const { t } = useI18n();
  if (state === "ACTIVE") return null;
  return (
    <Notice slim tone="warning">
      {t("promotions.codes.refused", { status: t(statusKey("promotion", state)) })}
    </Notice>
  );
}
