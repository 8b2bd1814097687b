/*
 * Lists the found products in a table and reports the id of a clicked row. It holds no state: the
 * caller supplies the rows, the opened product and the search text, and `productColumns` decides
 * how each product is drawn. Missing codes appear as dashes, so a row keeps its shape.
 */
import { memo } from "react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { ActiveBadge, Badge, type Column, DataTable, Money, NameCell, Thumb } from "../../../shell/kit/index.ts";
import { statusTone } from "../../../shell/statuses.ts";
import type { ProductDetail } from "../records.ts";
import styles from "./products.module.css";

interface ProductTableProps {
  /**
   * Compared by identity, so the caller should pass the same array as long as the products are the
   * same.
   */
  products: readonly ProductDetail[];
  /**
   * Matters only while there are no rows: it tells a list still loading from a search that found
   * nothing.
   */
  isFirstLoad: boolean;
  /** Another search begins at the top of the table. */
  searched: string;
  openedId: string | null;
  /**
   * Should be a stable function, since a new one at each render would defeat the memo.
   */
  onOpen: (productId: string) => void;
}

/** Redrawn only when the rows change, so that the page stays quick while somebody searches. */
export const ProductTable = memo(function ProductTable({
  products,
  isFirstLoad,
  searched,
  openedId,
  onOpen,
}: ProductTableProps) {
  const { t } = useI18n();
  return (
    <DataTable
      columns={productColumns(t)}
      rows={products}
      empty={t(isFirstLoad ? "products.list.loading" : "products.list.empty")}
      label={t("products.list.title")}
      getRowKey={({ id }) => id}
      onRowClick={({ id }) => onOpen(id)}
      selectedRowKey={openedId}
      shown={searched}
    />
  );
});

/**
 * Built at render time because the headers need the translator of the current language.
 */
const productColumns = (t: Translate): Column<ProductDetail>[] => [
  {
    key: "product",
    header: t("products.columns.product"),
    kind: "name",
    render: (product) => (
      <NameCell
        start={<Thumb image={product.imagePath} />}
        name={product.name}
        detail={
          product.hasVariants
            ? t("products.list.variants", { count: product.variants.length })
            : t("products.list.simple")
        }
      />
    ),
  },
  {
    key: "sku",
    header: "SKU",
    dispensable: "early",
    // Only null becomes a dash; an empty text would stay empty.
    render: ({ sku }) => <span className={styles.code}>{sku ?? "-"}</span>,
  },
  {
    key: "barcode",
    header: t("products.columns.barcode"),
    dispensable: true,
    render: ({ barcode }) => <span className={styles.code}>{barcode ?? "-"}</span>,
  },
  {
    key: "category",
    header: t("products.columns.category"),
    dispensable: "late",
    maxWidthPx: 180,
    render: ({ categoryName }) => categoryName ?? t("products.list.noCategory"),
  },
  {
    key: "price",
    header: t("products.columns.salePrice"),
    kind: "number",
    render: ({ salePriceCents }) => <Money cents={salePriceCents} />,
  },
  {
    key: "stock",
    header: t("products.columns.stock"),
    kind: "number",
    // The colour follows the stock status, not the number, so no threshold is compared here.
    render: ({ stockQuantity, stockStatus }) => <Badge tone={statusTone("stock", stockStatus)}>{stockQuantity}</Badge>,
  },
  {
    key: "status",
    header: t("products.columns.status"),
    render: ({ active }) => <ActiveBadge isActive={active} />,
  },
];
