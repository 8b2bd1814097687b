/*
 * Shows four figures about the stock: articles tracked, low, out of stock, and the value of it
 * all. The numbers come ready from the summary; the code here decides between a number and a dash,
 * and when a figure gets a warning colour. The value also depends on the user's right to see
 * costs.
 */
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../shell/format.ts";
import { Card, Figure, Figures, Money } from "../../shell/kit/index.ts";
import type { InventoryOverview } from "./stock-targets.ts";

/**
 * Tells a missing count from a real zero: undefined gives the dash, while 0 is formatted like
 * other numbers.
 */
const count = (value: number | undefined) => (value === undefined ? "—" : formatNumber(value));

/** The figures of the whole store, whatever is searched. Without a summary they show a dash, never 0. */
export function InventoryFigures({ summary }: { summary: InventoryOverview["summary"] | undefined }) {
  const { t } = useI18n();
  // Without this right the value stays a dash even if the summary contains one, and the detail
  // under it switches to the restricted text.
  const seesCost = useAuth().can("products.cost.view");
  // A missing summary leaves the three counts undefined, which count() turns into dashes. The
  // value falls back to 0 instead, and as Money is shown for amounts above 0 alone, it ends as a
  // dash too. A count of 0 or undefined gives no tone.
  const { trackedItemCount, lowStockCount, outOfStockCount, stockValueCents = 0 } = summary ?? {};
  return (
    <Card>
      <Figures across={4}>
        <Figure label={t("inventory.metrics.tracked")} detail={t("inventory.metrics.trackedDetail")}>
          {count(trackedItemCount)}
        </Figure>
        <Figure
          label={t("inventory.metrics.lowStock")}
          detail={t("inventory.metrics.lowStockDetail")}
          tone={lowStockCount ? "warning" : undefined}
        >
          {count(lowStockCount)}
        </Figure>
        <Figure
          label={t("inventory.metrics.outOfStock")}
          detail={t("inventory.metrics.outOfStockDetail")}
          tone={outOfStockCount ? "danger" : undefined}
        >
          {count(outOfStockCount)}
        </Figure>
        <Figure
          label={t("inventory.metrics.stockValue")}
          detail={t(seesCost ? "inventory.metrics.stockValueDetail" : "inventory.metrics.stockValueRestricted")}
        >
          {seesCost && stockValueCents > 0 ? <Money cents={stockValueCents} /> : "—"}
        </Figure>
      </Figures>
    </Card>
  );
}
