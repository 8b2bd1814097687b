/*
 * Draws the list of products to choose labels from, with a switch for multiple selection in its
 * head and a pager below. A product becomes either one row to press or a heading followed by a row
 * for each active variant. The rows keep no state: a row is marked if its key is in the queue
 * passed in, and pressing it hands a target built by labelTarget to onSelect. What the press then
 * does, replace or toggle, is up to the caller. Queue, mode and callback travel unchanged from the
 * panel through the product components to the row.
 */
import { Eye, PackageSearch } from "lucide-react";
import type { ReactNode } from "react";
import { labelScanCode } from "../../../../shared/printing/label.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  Badge,
  Card,
  classNames,
  EmptyState,
  Money,
  Pager,
  Records,
  ScrollArea,
  Switch,
} from "../../../shell/kit/index.ts";
import type { ProductDetail } from "../records.ts";
import { type LabelQueueItem, labelTarget } from "./label-selection.ts";
import styles from "./labels.module.css";
import type { LabelCatalog } from "./use-label-catalog.ts";

/**
 * What a row needs to know of the selection. It is passed on as one bundle of rest props, so a
 * field added here reaches LabelChoice without changes in the components between.
 */
interface Choosing {
  queue: readonly LabelQueueItem[];
  isMultiple: boolean;
  onSelect: (target: LabelQueueItem) => void;
}

interface CatalogPanelProps extends Choosing {
  catalog: LabelCatalog;
  onMultiple: (isOn: boolean) => void;
}

export function CatalogPanel({ catalog, onMultiple, ...choosing }: CatalogPanelProps) {
  const { t } = useI18n();
  const { items, pager, isFirstLoad } = catalog;
  return (
    <Card
      flush
      className={styles.panel}
      hidden={catalog.isMissing}
      heading={t("labels.catalog.title")}
      description={t("labels.catalog.count", { count: pager.total })}
      actions={
        <Switch label={t("labels.catalog.multipleSelection")} checked={choosing.isMultiple} onCheck={onMultiple} />
      }
    >
      <ScrollArea shown={catalog.shown}>
        {isFirstLoad && <EmptyState title={t("labels.catalog.loading")} />}
        {!isFirstLoad && items.length === 0 && (
          <EmptyState icon={PackageSearch} title={t("labels.catalog.empty")}>
            {t("labels.catalog.emptyHelp")}
          </EmptyState>
        )}
        <Records>
          {items.map((product) => {
            // The choice goes by hasVariants, not by the number of variants: a product whose
            // variants are all inactive still gets a heading with a note, and no row to press.
            // Both components take the same props, so one element serves for either.
            const Product = product.hasVariants ? ProductWithVariants : SimpleProduct;
            return <Product key={product.id} product={product} {...choosing} />;
          })}
        </Records>
      </ScrollArea>
      <Pager {...pager} />
    </Card>
  );
}

function SimpleProduct({ product, ...choosing }: Choosing & { product: ProductDetail }) {
  const { t } = useI18n();
  const details = [
    product.sku ?? t("products.detail.noSku"),
    product.barcode ?? t("labels.catalog.noCode"),
    t("labels.catalog.stock", { count: product.stockQuantity }),
  ];
  return (
    <li>
      <LabelChoice target={labelTarget(product)} {...choosing}>
        <ProductName product={product} badge={<Badge plain>{t("labels.catalog.simple")}</Badge>} />
        <small className="cut">{details.join(" · ")}</small>
      </LabelChoice>
    </li>
  );
}

function ProductWithVariants({ product, ...choosing }: Choosing & { product: ProductDetail }) {
  const { t } = useI18n();
  // Filtered before counting, so that the badge and the rows agree: of three variants with one
  // inactive, the badge counts 2 and two rows follow. targetOfCode leaves out inactive variants in
  // the same way.
  const variants = product.variants.filter(({ active }) => active);
  const badge = <Badge tone="info">{t("labels.catalog.variantCount", { count: variants.length })}</Badge>;
  return (
    <li>
      <div className="record">
        <ProductName product={product} badge={badge} />
        {variants.length === 0 && <small>{t("labels.catalog.noActiveVariant")}</small>}
      </div>
      {variants.map((variant) => (
        <LabelChoice key={variant.id} target={labelTarget(product, variant)} {...choosing}>
          <b className="cut">{variant.name}</b>
          <small className="cut">
            {labelScanCode(variant) ?? t("labels.catalog.noCode")} ·{" "}
            {t("labels.catalog.stock", { count: variant.stockQuantity })}
          </small>
        </LabelChoice>
      ))}
    </li>
  );
}

function ProductName({ product, badge }: { product: ProductDetail; badge: ReactNode }) {
  const { t } = useI18n();
  return (
    <>
      <b className="cut" title={product.name}>
        {product.name}
      </b>
      <span className="row">
        <small className="cut">{product.categoryName ?? t("products.list.noCategory")}</small>
        {badge}
      </span>
    </>
  );
}

/** A row that is pressed as a whole: a radio button, or a check box in multiple selection. */
function LabelChoice({
  target,
  queue,
  isMultiple,
  onSelect,
  children,
}: Choosing & { target: LabelQueueItem; children: ReactNode }) {
  const { t } = useI18n();
  // Compared by key, because labelTarget builds a new object at each render and an identity test
  // would not find the queued one.
  const isQueued = queue.some(({ key }) => key === target.key);
  // A simple product has a null variantName, which the filter drops: "Shirt" and "Red" give "Shirt
  // Red", "Shirt" and null give "Shirt" with no space at the end.
  const name = [target.productName, target.variantName].filter(Boolean).join(" ");
  // Looked up by mode, then by state. A queued row in multiple selection reads
  // labels.actions.selected, but its accessible name is labels.actions.unselectItem, since that is
  // what the next press does.
  const words = choiceWords[isMultiple ? "multiple" : "single"][isQueued ? "queued" : "free"];
  return (
    <label
      className={classNames("record inline", styles.choice, target.variantId !== null && styles.variant)}
      aria-current={isQueued || undefined}
    >
      <span className="grow">{children}</span>
      <b>
        <Money cents={target.priceCents} />
      </b>
      <span className={styles.control}>
        <input
          type={isMultiple ? "checkbox" : "radio"}
          name="label-choice"
          aria-label={t(words.name, { name })}
          checked={isQueued}
          onChange={() => onSelect(target)}
        />
        {!isMultiple && <Eye className="icon" />}
        {t(words.text)}
      </span>
    </label>
  );
}

/**
 * Translation keys: text is what the row shows, name is the label for assistive technology, filled
 * with the product's name. The constant stands below its user, which works because LabelChoice
 * reads it only when it renders, after the module has been evaluated.
 */
const choiceWords = {
  single: {
    free: { text: "labels.actions.preview", name: "labels.actions.previewItem" },
    queued: { text: "labels.actions.previewing", name: "labels.actions.previewItem" },
  },
  multiple: {
    free: { text: "labels.actions.select", name: "labels.actions.selectItem" },
    queued: { text: "labels.actions.selected", name: "labels.actions.unselectItem" },
  },
} as const;
