/*
 * Draws the toolbar that narrows the product list by status and by category. It keeps no selection
 * of its own: `shown` supplies both current values, and each choice goes back through `onFilter`
 * until the caller passes a new `shown`.
 */
import { LayoutGrid } from "lucide-react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Segmented } from "../../../shell/kit/index.ts";
import { CategoryTreeSelect } from "../category-tree/category-tree-select.tsx";
import type { CategoryRow } from "../records.ts";
import styles from "./products.module.css";
import type { ProductSearch, ProductStatusFilter } from "./use-products.ts";

/**
 * Holds label keys instead of texts, because no translator exists at module level. They are
 * translated at each render, and the buttons stand in this order.
 */
const statusFilterOptions: readonly { value: ProductStatusFilter; labelKey: LabelKey }[] = [
  { value: "ALL", labelKey: "common.filters.all" },
  { value: "ACTIVE", labelKey: "common.filters.active" },
  { value: "INACTIVE", labelKey: "common.filters.inactive" },
  { value: "LOW_STOCK", labelKey: "products.filters.lowStock" },
];

interface ProductFiltersProps {
  shown: ProductSearch;
  categories: readonly CategoryRow[];
  /**
   * Disables only the category field. The status can still be changed meanwhile.
   */
  isLoading: boolean;
  /**
   * Receives just the field that changed, such as `{ status: "ACTIVE" }`, so the caller has to
   * keep the rest of the search.
   */
  onFilter: (change: Partial<ProductSearch>) => void;
}

export function ProductFilters({ shown, categories, isLoading, onFilter }: ProductFiltersProps) {
  const { t } = useI18n();
  return (
    <div className="row" role="toolbar" aria-label={t("products.filters.aria")}>
      <Segmented
        label={t("tables.columns.status")}
        choices={statusFilterOptions.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
        value={shown.status}
        onValue={(status) => onFilter({ status })}
      />
      <CategoryTreeSelect
        className={styles.categoryFilter}
        categories={categories}
        value={shown.categoryId}
        onChange={(categoryId) => onFilter({ categoryId })}
        label={t("products.filters.category")}
        showLabel={false}
        emptyLabel={t("products.filters.allCategories")}
        emptyIcon={LayoutGrid}
        allowInactiveSelection
        disabled={isLoading}
      />
    </div>
  );
}
