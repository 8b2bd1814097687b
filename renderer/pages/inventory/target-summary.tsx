/*
 * Shows the chosen stock target in two parts: a summary with codes, level and distance to the
 * threshold, and a footnote with its latest listed movement and its filing. Both are drawn from
 * the same InventoryTarget and keep no state of their own. In the summary, the quantity and
 * threshold give one status, and that status decides the badge, the colour of the figure and the
 * tone of the bar, so the three cannot disagree. The footnote also needs the journal's rows, which
 * it searches for the target.
 */
import { getStockStatus } from "../../../shared/catalog/stock-status.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, signedQuantity } from "../../shell/format.ts";
import { Bar, classNames, Section, StatusBadge, Thumb } from "../../shell/kit/index.ts";
import type { StockMovement } from "../catalog/records.ts";
import styles from "./inventory.module.css";
import { movementTypeLabel } from "./movements.ts";
import { fillPercent, type InventoryTarget } from "./stock-targets.ts";

/**
 * Indexed by the target's stockTrackingMode, so a new mode needs an entry here before its label
 * can be translated.
 */
const kindKeys = {
  PRODUCT: "inventory.selected.simpleProduct",
  VARIANT: "inventory.selected.variant",
  AGGREGATED_VARIANTS: "inventory.selected.productWithVariants",
} as const;

/**
 * Indexed by the result of getStockStatus. The tone goes to the bar and the class to the figure; a
 * stock that is in order leaves the figure without a class.
 */
const levels = {
  IN_STOCK: { tone: "success", className: undefined },
  LOW_STOCK: { tone: "warning", className: "watch" },
  OUT_OF_STOCK: { tone: "danger", className: "due" },
} as const;

export function TargetSummary({ target }: { target: InventoryTarget }) {
  const { t } = useI18n();
  // The gap shown further down is stock minus threshold: a stock of 3 with a threshold of 5 passes
  // -2 to signedQuantity, and a stock equal to the threshold passes 0.
  const { stockQuantity: stock, lowStockThreshold: threshold } = target;
  const status = getStockStatus(stock, threshold);
  // The variant's own code wins over the product's. Only null or undefined falls through to the
  // next choice; an empty string would be shown as it is.
  const sku = target.variantSku ?? target.productSku ?? "—";
  const barcode = target.variantBarcode ?? target.productBarcode ?? t("inventory.selected.noBarcode");
  return (
    <Section eyebrow={t("inventory.selected.title")} actions={<StatusBadge of="stock" status={status} />}>
      <div className="banner">
        <Thumb image={target.imagePath} initialOf={target.productName} />
        <div>
          <h2>{target.label}</h2>
          <p className={classNames("wrap", styles.codes)}>
            <span>{t(kindKeys[target.stockTrackingMode])}</span>
            <span>{`SKU ${sku} • ${barcode}`}</span>
          </p>
        </div>
      </div>
      <div>
        <div className={styles.level}>
          <p>
            <span className="soft">{t("inventory.selected.availableStock")}</span>{" "}
            <b className={levels[status].className}>{stock}</b>
          </p>
          <p className="soft">
            {t("inventory.selected.threshold", { value: threshold })} ·{" "}
            {t("inventory.selected.gap", { value: signedQuantity(stock - threshold) })}
          </p>
        </div>
        <Bar percent={fillPercent(stock, threshold)} tone={levels[status].tone} />
      </div>
    </Section>
  );
}

interface TargetNotesProps {
  target: InventoryTarget;
  /** The movements of the journal's current page. */
  movements: readonly StockMovement[];
}

/** Stands under the quick form, whose required fields would be out of sight on a low screen otherwise. */
export function TargetNotes({ target, movements }: TargetNotesProps) {
  const { t } = useI18n();
  // Takes the first match in the order given, so it is the most recent one only if the list runs
  // from newest to oldest. A target without a variantId matches a movement of any variant of its
  // product.
  const last = movements.find(
    ({ productId, variantId }) =>
      productId === target.productId && (!target.variantId || variantId === target.variantId),
  );
  // Both branches give two parts, so the join below reads the same with or without a movement.
  const lastMovement = last
    ? [movementTypeLabel(last.type, t), dateTime(last.createdAt)]
    : ["—", t("inventory.selected.noCurrentMovement")];
  const filing = [
    target.categoryName ?? t("inventory.selected.noCategory"),
    t(target.active ? "common.status.active" : "common.status.inactive"),
    target.supplierName ?? t("inventory.selected.noSupplier"),
  ];
  return (
    <Section>
      <p className="footnote">
        {t("inventory.selected.lastMovement")} {lastMovement.join(" • ")}
        <br />
        {filing.join(" • ")}
      </p>
    </Section>
  );
}
