/*
 * Lists the first low-stock items in the order received and opens the pressed one by its target
 * key. The rows and the overview are separate inputs: the rows decide what is listed, while the
 * overview, which may still be null, supplies the totals.
 */
import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Badge, Card, InlineRecord, ItemName, Records, Section, StatusBadge, Thumb } from "../../shell/kit/index.ts";
import type { ReplyOf } from "../../shell/service.ts";
import type { InventoryOverview } from "./stock-targets.ts";
import { alertLimit } from "./use-inventory.ts";

type LowStockRow = ReplyOf<"stock:getLowStockProducts">[number];

/**
 * Limits the list alone; the badge still counts what is not shown.
 */
const shownAlerts = 8;

interface StockAlertsProps {
  /** The most urgent first. */
  rows: readonly LowStockRow[];
  overview: InventoryOverview | null;
  onOpen: (targetKey: string) => void;
}

export function StockAlerts({ rows, overview, onOpen }: StockAlertsProps) {
  const { t } = useI18n();
  // Nothing is rendered here without an overview or without rows.
  const counts = overview && rows.length > 0 && (
    <span className="small soft">
      {overview.summary.outOfStockCount} {t("inventory.alerts.outOfStockCount")} · {overview.summary.lowStockCount}{" "}
      {t("inventory.alerts.lowThresholdCount")}
    </span>
  );
  return (
    <Card
      flush
      eyebrow={t("inventory.alerts.eyebrow")}
      heading={t("inventory.alerts.title")}
      actions={
        <>
          {counts}
          <Badge tone={rows.length > 0 ? "warning" : "neutral"}>{alertCount(rows, overview)}</Badge>
        </>
      }
    >
      {rows.length === 0 ? (
        <Section className="small soft">{t("inventory.alerts.empty")}</Section>
      ) : (
        <Records look="columns">
          {rows.slice(0, shownAlerts).map((row) => (
            <Alert key={targetKey(row)} row={row} onPress={() => onOpen(targetKey(row))} />
          ))}
        </Records>
      )}
    </Card>
  );
}

/** The overview counts the same items, also those beyond the limit. */
function alertCount(rows: readonly LowStockRow[], overview: InventoryOverview | null): number | string {
  // Fewer rows than the limit means that none were cut off, so their number is exact.
  if (rows.length < alertLimit) return rows.length;
  // At the limit the list may be cut: 4 out of stock and 150 low give 154, and without an overview
  // the badge shows the limit with a plus sign.
  return overview ? overview.summary.outOfStockCount + overview.summary.lowStockCount : `${alertLimit}+`;
}

function Alert({ row, onPress }: { row: LowStockRow; onPress: () => void }) {
  const { t } = useI18n();
  const level = t("inventory.alerts.stockThreshold", { stock: row.stockQuantity, threshold: row.lowStockThreshold });
  // The variant's SKU goes before the product's, and a dash stands for both missing.
  return (
    <InlineRecord
      start={<Thumb image={row.imagePath} />}
      name={<ItemName>{row.variantName ? `${row.productName} - ${row.variantName}` : row.productName}</ItemName>}
      detail={`${row.variantSku ?? row.productSku ?? "SKU —"} · ${level}`}
      onPress={onPress}
    >
      <StatusBadge of="stock" status={row.stockStatus} plain={!row.isOutOfStock} />
    </InlineRecord>
  );
}
