/*
 * Offers the search and filters of the valuation and reports each change to the page. The applied
 * scope belongs to the caller and comes back through props; only the text being typed is kept
 * here. Every control sends just the field it governs, so the caller has to merge the change into
 * the scope it holds. While a list is loading the selects and the checkbox are disabled, and the
 * search form is told that it is busy.
 */
import { LayoutGrid } from "lucide-react";
import { useState } from "react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Check, SearchForm, SelectField } from "../../../shell/kit/index.ts";
import { CategoryTreeSelect } from "../../catalog/category-tree/category-tree-select.tsx";
import type { CategoryRow } from "../../catalog/records.ts";
import { activityLabels, sortLabels, type ValuationScope } from "./valuation.ts";

interface ValuationFiltersProps {
  scope: ValuationScope;
  categories: readonly CategoryRow[];
  isLoading: boolean;
  /**
   * Receives only the changed fields, such as { includeZeroStock: true }; the fields left out keep
   * their value.
   */
  onChange: (change: Partial<ValuationScope>) => void;
}

export function ValuationFilters({ scope, categories, isLoading, onChange }: ValuationFiltersProps) {
  const { t } = useI18n();
  // Kept apart from scope.query, so typing alone does not change the scope: that happens when the
  // form calls onSearch. It starts empty and does not follow later changes of the scope.
  const [text, setText] = useState("");
  // The options stand in the order in which the label objects are written. The values are the keys
  // of those objects, which is what makes the casts in the onValue handlers below hold; an option
  // added by hand would have to be a key too.
  const options = (labels: Readonly<Record<string, LabelKey>>) =>
    Object.entries(labels).map(([value, label]) => (
      <option key={value} value={value}>
        {t(label)}
      </option>
    ));
  return (
    <section className="stack" aria-label={t("inventory.valuation.filters.aria")}>
      <SearchForm
        label={t("inventory.valuation.search.label")}
        placeholder={t("inventory.valuation.search.placeholder")}
        value={text}
        onValue={setText}
        applied={scope.query}
        busy={isLoading}
        onSearch={(query) => onChange({ query })}
      />
      <div className="filters">
        <CategoryTreeSelect
          className="grow"
          label={t("inventory.valuation.filters.category")}
          categories={categories}
          value={scope.categoryId}
          emptyLabel={t("inventory.valuation.filters.allCategories")}
          emptyIcon={LayoutGrid}
          allowInactiveSelection
          disabled={isLoading}
          onChange={(categoryId) => onChange({ categoryId })}
        />
        <SelectField
          label={t("inventory.valuation.filters.activity")}
          value={scope.activity}
          disabled={isLoading}
          onValue={(activity) => onChange({ activity: activity as ValuationScope["activity"] })}
        >
          {options(activityLabels)}
        </SelectField>
        <SelectField
          label={t("inventory.valuation.filters.sort")}
          value={scope.sort}
          disabled={isLoading}
          onValue={(sort) => onChange({ sort: sort as ValuationScope["sort"] })}
        >
          {options(sortLabels)}
        </SelectField>
        <Check
          label={t("inventory.valuation.filters.showZeroStock")}
          checked={scope.includeZeroStock}
          disabled={isLoading}
          onCheck={(includeZeroStock) => onChange({ includeZeroStock })}
        />
      </div>
    </section>
  );
}
