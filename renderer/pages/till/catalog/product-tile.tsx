/*
 * Draws one sellable as a button that adds it to the ticket, with its codes, stock and price. The
 * parent works out quantity, promotion and highlight and passes them in, so a tile reads neither
 * the ticket nor the promotions itself. A promotion adds a badge and replaces the plain price with
 * a struck regular price beside the reduced one.
 */
import { Barcode } from "lucide-react";
import { memo } from "react";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, classNames, Money } from "../../../shell/kit/index.ts";
import { useTill } from "../store/use-till.ts";
import { availableStockFor, type Sellable, stockStatusOf } from "../ticket/sellable.ts";
import { SellableImage } from "../ticket/sellable-image.tsx";
import { addSellable } from "../ticket/ticket-actions.ts";
import type { TilePromotion } from "./tile-promotions.ts";
import styles from "./tiles.module.css";

interface ProductTileProps {
  sellable: Sellable;
  /**
   * Undefined until a quote has found a promotion for this tile, and again when the promotions are
   * taken back.
   */
  promotion: TilePromotion | undefined;
  quantityOnTicket: number;
  isAdded: boolean;
}

const stockClasses = { OUT_OF_STOCK: styles.out, LOW_STOCK: styles.low, IN_STOCK: undefined };

/**
 * The memo pays off because quantity and highlight arrive as plain values: adding one article
 * redraws just the tiles for which they change. Each published map is new, but keeps the promotion
 * objects of earlier batches, so those tiles are not redrawn for a later batch.
 */
export const ProductTile = memo(function ProductTile({
  sellable,
  promotion,
  quantityOnTicket,
  isAdded,
}: ProductTileProps) {
  const { t } = useI18n();
  const till = useTill();
  const { product, variant, name, sku, barcode } = sellable;
  const available = availableStockFor(sellable);
  // With 3 available, a quantity of 2 leaves the tile open and 3 puts it at its limit. With none
  // available it is there from the start.
  const isAtLimit = quantityOnTicket >= available;
  return (
    <button
      type="button"
      className={classNames(styles.tile, isAdded && styles.added)}
      data-counts-presses
      // It still takes the press, and says why nothing is added.
      aria-disabled={isAtLimit}
      title={isAtLimit ? t("sales.stockLimitReached", { count: available }) : undefined}
      onClick={() => addSellable(till, sellable)}
    >
      {promotion && (
        <Badge tone="success" className={styles.promo} title={promotion.name}>
          {t(promotion.isOncePerLine ? "sales.posUi.catalog.promoPerLine" : "sales.posUi.catalog.promo")}
        </Badge>
      )}
      <SellableImage sellable={sellable} className={styles.image} />
      <b title={name} className={classNames(variant && styles.beforeVariant)}>
        {product.name}
      </b>
      {variant && <b title={name}>{variant.name}</b>}
      {sku && <small title={t("sales.posUi.catalog.skuTitle", { sku })}>SKU {sku}</small>}
      {barcode && (
        <small title={t("sales.posUi.catalog.barcodeTitle", { barcode })}>
          <Barcode className="icon" role="img" aria-label={t("sales.posUi.catalog.barcode")} /> {barcode}
        </small>
      )}
      {!sku && !barcode && <small>{t("sales.posUi.catalog.noCode")}</small>}
      <small className={stockClasses[stockStatusOf(sellable)]}>
        {t("sales.inStock", { count: sellable.stockQuantity })}
      </small>
      {promotion ? <PromotionPrice {...promotion} /> : <Money cents={sellable.priceCents} className={styles.price} />}
    </button>
  );
});

/**
 * The image role hides the two inner amounts from assistive technology, so the label has to carry
 * both. The regular price equals the tile's own, since priceBatch drops a promotion quoted on any
 * other.
 */
function PromotionPrice({ regularPriceCents, promotionalPriceCents }: TilePromotion) {
  const { t } = useI18n();
  const amountText = useAmountText();
  const prices = { regular: amountText(regularPriceCents), reduced: amountText(promotionalPriceCents) };
  return (
    <span role="img" aria-label={t("sales.posUi.catalog.promotionPrice", prices)} className={styles.price}>
      <s>
        <Money cents={regularPriceCents} />
      </s>{" "}
      <Money cents={promotionalPriceCents} />
    </span>
  );
}
