/*
 * Shows four key figures above the cash control lists, taken from the summaries that come with the
 * two replies and not counted from the rows on the page. Operations supply three of them, the
 * drawer list the fourth, and each side can be absent without holding up the other.
 */
import { SignedAmount } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { Card, Figure, Figures } from "../../../shell/kit/index.ts";
import type { ReplyOf } from "../../../shell/service.ts";

/** Over every matching row of the two lists; absent until the first reply. */
interface ControlSummaryProps {
  operations: ReplyOf<"cashOperations:list">["summary"] | undefined;
  drawer: ReplyOf<"cashDrawer:list">["summary"] | undefined;
}

export function ControlSummary({ operations, drawer }: ControlSummaryProps) {
  const { t } = useI18n();
  // Before the first reply the empty object lets the defaults apply, so the card shows zeros and
  // keeps its layout.
  const { count = 0, activeCount = 0, sensitiveCount = 0, netImpactCents = 0 } = operations ?? {};
  // The tone turns on the sign alone: -1 cent is "danger", while 0 and anything above are
  // "success".
  return (
    <Card>
      <Figures even across={4}>
        <Figure
          label={t("cashControl.summary.operations")}
          detail={t("cashControl.summary.active", { count: activeCount })}
        >
          {formatNumber(count)}
        </Figure>
        <Figure
          label={t("cashControl.summary.netImpact")}
          detail={t("cashControl.summary.activeOnly")}
          tone={netImpactCents < 0 ? "danger" : "success"}
        >
          <SignedAmount cents={netImpactCents} />
        </Figure>
        <Figure
          label={t("cashControl.summary.drawerOpenings")}
          detail={t("cashControl.summary.hardwareFailures", { count: drawer?.failedCount ?? 0 })}
        >
          {formatNumber(drawer?.count ?? 0)}
        </Figure>
        <Figure label={t("cashControl.summary.sensitiveActions")} detail={t("cashControl.summary.sensitiveDetails")}>
          {formatNumber(sensitiveCount)}
        </Figure>
      </Figures>
    </Card>
  );
}
