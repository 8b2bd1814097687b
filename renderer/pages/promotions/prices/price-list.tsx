/*
 * Renders one page of promotional prices as rows that set the regular total against the
 * promotional one, with a pager when there is more than one page. It keeps no page of its own: the
 * wanted page goes out through onPage and the new items come back in as prices. Totals are in
 * cents and percentages in basis points, and a null percentageBps marks a discount that is not a
 * percentage.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { money } from "../../../shell/format.ts";
import { Badge, classNames, InlineRecord, Money, Records, Thumb } from "../../../shell/kit/index.ts";
import type { ReplyOf } from "../../../shell/service.ts";
import { itemCodeLabels, shortPercent } from "../labels.ts";
import { PageTurner } from "../page-turner.tsx";
import type { PromotionDetail } from "../records.ts";
import styles from "./prices.module.css";

/** Names its offer where the list covers several promotions. */
type PriceItem = NonNullable<PromotionDetail["pricePreview"]>["items"][number] &
  Partial<ReplyOf<"promotions:list-active-prices">["items"][number]>;

interface PriceListProps {
  label: string;
  /**
   * The pages count products while items has a row for each variant or offer, so the number of
   * rows can differ from page to page.
   */
  prices: { items: readonly PriceItem[]; page: number; totalPages: number };
  busy: boolean;
  onPage: (page: number) => void;
}

/** One page of items with their regular and promotional prices. */
export function PriceList({ label, prices: { items, page, totalPages }, busy, onPage }: PriceListProps) {
  const { t } = useI18n();
  // The row key includes the promotion because the same variant can appear once for each offer;
  // without it two such rows would share a key. Where promotionId is undefined, join leaves its
  // place empty.
  return (
    <div className="stack" aria-busy={busy}>
      <p className="small soft">
        {t("promotions.preview.checkoutContext")}
        {items.some(takesAmountOff) && ` ${t("promotions.preview.oncePerLine")}`}
      </p>
      {items.length === 0 ? (
        <p>{t("promotions.preview.noItems")}</p>
      ) : (
        <Records look="boxed" aria-label={label}>
          {items.map((item) => (
            <PromotionPriceRow key={[item.productId, item.variantId, item.promotionId].join(":")} item={item} />
          ))}
        </Records>
      )}
      {totalPages > 1 && (
        <footer className={classNames("pager", styles.turner)}>
          <PageTurner byProduct page={page} totalPages={totalPages} busy={busy} onPage={onPage} />
        </footer>
      )}
    </div>
  );
}

/**
 * From 1000 to 800 cents with a null percentageBps gives true, while the same totals with 2000
 * basis points give false. One such item is enough to add the once-per-line note above the rows.
 */
const takesAmountOff = ({ percentageBps, regularTotalCents, promotionalTotalCents }: PriceItem) =>
  percentageBps === null && promotionalTotalCents < regularTotalCents;

function PromotionPriceRow({ item }: { item: PriceItem }) {
  const { t } = useI18n();
  const currency = useCurrency();
  const { regularTotalCents, promotionalTotalCents, percentageBps, promotionName, quantity } = item;
  // Zero or less means that the offer does not lower the price: the row then shows the regular
  // total alone with the "unchanged" text. Totals of 1500 and 1200 give 300, which the badge shows
  // as an amount only if percentageBps is null.
  const savingCents = regularTotalCents - promotionalTotalCents;
  const offer = promotionName && t("promotions.prices.offer", { name: promotionName });
  // The label says which of the two prices this is, as strike-through and bold type alone may not
  // be announced by a screen reader. The img role lets that label stand for the whole element.
  const named = (text: "regularPrice" | "promoPrice", cents: number) => ({
    role: "img",
    "aria-label": t(`promotions.preview.${text}`, { price: money(cents, currency) }),
    children: <Money cents={cents} />,
  });
  return (
    <InlineRecord
      start={<Thumb image={item.imagePath} />}
      name={item.productName}
      detail={[item.variantName, ...itemCodeLabels(item, t), offer].filter(Boolean).join(" · ")}
    >
      {item.triggerType === "CODE" && <Badge>{t("promotions.preview.codeRequired")}</Badge>}
      {item.requiresManager && <Badge tone="warning">{t("promotions.form.managerRequired")}</Badge>}
      <span className={styles.pricing}>
        {quantity > 1 && <small>{t("promotions.preview.forQuantity", { count: quantity })}</small>}
        {savingCents > 0 ? (
          <span className="row">
            <s {...named("regularPrice", regularTotalCents)} />
            <b {...named("promoPrice", promotionalTotalCents)} />
          </span>
        ) : (
          <b>
            <Money cents={regularTotalCents} />
          </b>
        )}
      </span>
      <span className={styles.saving}>
        {savingCents > 0 ? (
          <Badge tone="success">
            -{percentageBps === null ? money(savingCents, currency) : shortPercent(percentageBps)}
          </Badge>
        ) : (
          <small>{t("promotions.preview.unchanged")}</small>
        )}
      </span>
    </InlineRecord>
  );
}
