/*
 * Shows a product's latest stock movements, or a notice in their place while they load, when they
 * are forbidden or when there are none. `Movements` carries these states and the list in one
 * value, so `ProductHistory` settles the special states first and then draws the rows.
 */
import { History, RefreshCw } from "lucide-react";
import { storedKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime, signedQuantity } from "../../../shell/format.ts";
import { Badge, EmptyState, NotAllowed } from "../../../shell/kit/index.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import lineStyles from "../product-form/product-lines.module.css";
import type { StockMovement } from "../records.ts";

/**
 * The list is cut, not sorted: of 30 movements the first 12 are drawn, so the newest must already
 * come first.
 */
const shownMovements = 12;

/** The newest first; null when they could not be loaded. */
export type Movements = readonly StockMovement[] | "loading" | "forbidden" | null;

export function ProductHistory({ movements }: { movements: Movements }) {
  const { t } = useI18n();
  if (movements === "forbidden") return <NotAllowed />;
  // A failed load draws nothing, whereas an empty list says that there was no movement.
  if (movements === null) return null;
  if (movements === "loading") return <EmptyState icon={RefreshCw} title={t("products.detail.historyLoading")} />;
  if (movements.length === 0) return <EmptyState icon={History} title={t("products.detail.noMovement")} />;
  return (
    <ul className={lineStyles.lines}>
      {movements.slice(0, shownMovements).map((movement) => (
        <li key={movement.id}>
          <div>
            <b>{t(storedKey("inventory.movement", movement.type, "ADJUSTMENT"))}</b>
            <span>{storedWords(movement.reason)}</span>
            <small>
              {[dateTime(movement.createdAt), movement.userName].filter(Boolean).join(" · ")}
              {stockChange(movement)}
            </small>
          </div>
          <Badge tone={movement.quantity < 0 ? "danger" : "success"}>{signedQuantity(movement.quantity)}</Badge>
        </li>
      ))}
    </ul>
  );
}

function stockChange({ previousStock, newStock }: StockMovement) {
  // Compared with null because 0 is a real stock: a first delivery of 5 reads "0 -> 5". If either
  // side is unknown, the separator is left out too.
  if (previousStock === null || newStock === null) return null;
  return (
    <>
      {" · "}
      <span className={lineStyles.whole}>{`${previousStock} -> ${newStock}`}</span>
    </>
  );
}
