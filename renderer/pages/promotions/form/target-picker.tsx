/*
 * Lets the user pick the products, variants or categories that a promotion applies to, with a
 * search beside the current selection. The selection belongs to the caller: each tick or removal
 * builds a whole new list, hands it to `onChange` and returns as `selected`. `useTargetSearch`
 * hides where results come from, the service for products and variants or the loaded tree for
 * categories. Both lists use the same `describe`, so an option reads alike in each.
 */
import { Search, X } from "lucide-react";
import { useMemo, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import {
  Badge,
  Button,
  Check,
  ErrorLine,
  Field,
  InlineRecord,
  NotAllowed,
  Records,
  Section,
} from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import {
  buildCategoryTree,
  type CategoryTreeModel,
  categoryPathLabel,
} from "../../catalog/category-tree/category-tree.ts";
import { CategoryTreeSelect } from "../../catalog/category-tree/category-tree-select.tsx";
import type { CategoryRow } from "../../catalog/records.ts";
import { itemCodeLabels } from "../labels.ts";
import { pageOf } from "../page-of.ts";
import { PageTurner } from "../page-turner.tsx";
import styles from "./form.module.css";
import {
  type PromotionTargetOption,
  promotionCategoryOptions,
  promotionProductOptions,
  type TargetScope,
  togglePromotionTargetPage,
} from "./targets.ts";

/**
 * Counts categories or products. In the variant scope a page is 20 products, so it may list more
 * or fewer than 20 variants.
 */
const pageSize = 20;
const typingRestMs = 250;

const headings = {
  PRODUCT: "promotions.targets.products",
  VARIANT: "promotions.targets.variants",
  CATEGORY: "promotions.targets.categories",
} as const;

interface PickerProps {
  scope: TargetScope;
  categories: readonly CategoryRow[];
  selected: readonly PromotionTargetOption[];
  /** Only shows the selection. */
  disabled: boolean;
  /** What is wrong with the selection. It stands under the search field. */
  selectionError: string | undefined;
  /** Receives the whole new selection. */
  onChange: (selected: PromotionTargetOption[]) => void;
}

type Describe = (option: PromotionTargetOption) => { name: string; detail: string };

export function PromotionTargetPicker({ disabled, ...picker }: PickerProps) {
  const { t } = useI18n();
  const { scope, categories, selected, onChange } = picker;
  // Shared by the descriptions and the category search, and built again only when the categories
  // change.
  const tree = useMemo(() => buildCategoryTree(categories), [categories]);

  const describe: Describe = (option) => {
    // A category shows its path from the tree. One that the tree doesn't have falls back to its
    // own name, and an option without a name, such as { id: "rice", name: null }, to a text with
    // its id.
    const node = scope === "CATEGORY" ? tree.byId.get(option.id) : undefined;
    return {
      name: node ? categoryPathLabel(node) : (option.name ?? t("promotions.targets.savedTarget", { id: option.id })),
      detail: [option.productName, ...itemCodeLabels(option, t)].filter(Boolean).join(" / "),
    };
  };

  // When disabled, the search isn't mounted at all, so it sends no requests, and the remove
  // buttons are left out. Removing one option uses the same function as a whole page, with a list
  // of one.
  return (
    <Section
      aria-label={t(headings[scope])}
      heading={t(headings[scope])}
      actions={
        <Badge tone="info" aria-live="polite">
          {t("promotions.targets.selectedCount", { count: selected.length })}
        </Badge>
      }
    >
      <div className={disabled ? undefined : "form-grid two"} data-results-below>
        {!disabled && <TargetSearch {...picker} tree={tree} describe={describe} />}
        <div className={styles.side}>
          <b className="row small">{t("promotions.targets.selection")}</b>
          {selected.length === 0 ? (
            <p className={styles.message}>{t("promotions.targets.noneSelected")}</p>
          ) : (
            <Records look="boxed" aria-label={t("promotions.targets.selection")}>
              {selected.map((option) => (
                <InlineRecord key={option.id} {...describe(option)}>
                  {option.active === false && <Badge tone="warning">{t("products.options.inactive")}</Badge>}
                  {!disabled && (
                    <Button
                      type="button"
                      variant="ghost"
                      size="sm"
                      icon={X}
                      title={t("promotions.targets.remove", { name: describe(option).name })}
                      onClick={() => onChange(togglePromotionTargetPage(selected, [option], false))}
                    />
                  )}
                </InlineRecord>
              ))}
            </Records>
          )}
        </div>
      </div>
    </Section>
  );
}

/**
 * `disabled` is left out because the search is rendered only when the picker is enabled.
 */
interface TargetSearchProps extends Omit<PickerProps, "disabled"> {
  tree: CategoryTreeModel;
  describe: Describe;
}

function TargetSearch({ scope, categories, tree, selected, selectionError, describe, onChange }: TargetSearchProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { search, setSearch, found, error, isLoading, reload } = useTargetSearch(scope, tree);
  const isOfCategories = scope === "CATEGORY";
  const options = found?.items ?? [];
  // Compares ids, since a search result and a saved target can be different objects for the same
  // thing.
  const isSelected = ({ id }: PromotionTargetOption) => selected.some((other) => other.id === id);
  // Takes the options first and gives back the handler for a check box, so one line and the whole
  // page share it.
  const toggle = (some: readonly PromotionTargetOption[]) => (checked: boolean) =>
    onChange(togglePromotionTargetPage(selected, some, checked));

  // The order of the cases matters: a missing right comes before an error, and an error before an
  // empty list, which would otherwise read as "no results".
  function results() {
    if (!can("products.read")) return <NotAllowed />;
    if (error)
      return (
        <div className={styles.message}>
          <ErrorLine slim onRetry={reload}>
            {errorMessage(error)}
          </ErrorLine>
        </div>
      );
    // The loading text appears only while there is nothing to list; options that are present stay
    // visible during a request.
    if (options.length === 0) {
      return (
        <p className={styles.message}>{t(isLoading ? "promotions.targets.loading" : "promotions.targets.noResults")}</p>
      );
    }
    // `every` is true for an empty list, so the empty case has to return before this. With 3 of 20
    // options selected the box is partly checked; with all 20 it is checked, and the next click
    // takes that page out.
    const isPageSelected = options.every(isSelected);
    return (
      <>
        <Check
          bare
          label={t("promotions.targets.selectPage")}
          checked={isPageSelected}
          some={!isPageSelected && options.some(isSelected)}
          onCheck={toggle(options)}
        />
        <Records key={options[0]?.id} look="boxed" aria-label={t(headings[scope])}>
          {options.map((option) => (
            <InlineRecord
              key={option.id}
              {...describe(option)}
              check={{ checked: isSelected(option), onCheck: toggle([option]) }}
            />
          ))}
        </Records>
      </>
    );
  }

  // A new query or category goes back to page 1, because the page that was open may not exist in
  // the new results. Until a total is known, the current page counts as the last. The field is
  // named after the form's `targetSelection`, whose error it shows.
  return (
    <>
      <Field
        type="search"
        name="targetSelection"
        error={selectionError}
        icon={Search}
        className={isOfCategories ? "wide" : undefined}
        label={t("promotions.targets.search")}
        placeholder={t(isOfCategories ? "promotions.targets.categorySearch" : "promotions.targets.productSearch")}
        takesCodes
        value={search.query}
        onValue={(query) => setSearch({ ...search, query, page: 1 })}
        // Enter would save the promotion.
        onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
      />
      {!isOfCategories && (
        <CategoryTreeSelect
          categories={categories}
          label={t("promotions.targets.categoryFilter")}
          emptyLabel={t("promotions.targets.allCategories")}
          value={search.categoryId}
          onChange={(categoryId) => setSearch({ ...search, categoryId, page: 1 })}
        />
      )}
      <div className={styles.side} aria-busy={isLoading}>
        {results()}
        <div className={styles.turner}>
          <PageTurner
            byProduct={scope === "VARIANT"}
            page={search.page}
            totalPages={found?.totalPages ?? search.page}
            busy={isLoading}
            onPage={(page) => setSearch({ ...search, page })}
          />
        </div>
      </div>
    </>
  );
}

/** The service searches products and variants. The categories are all here already. */
function useTargetSearch(scope: TargetScope, tree: CategoryTreeModel) {
  const token = useToken();
  // Kept in one state so that a new query and its page 1 are set together, and no search runs with
  // the new query and the old page.
  const [search, setSearch] = useState({ query: "", categoryId: "", page: 1 });
  const { query, categoryId, page } = search;

  // The service finds whole products, so the query is applied again to their options: a search for
  // "s-39" offers that variant and not the other sizes of the same sandal. `totalPages` still
  // counts pages of products.
  async function findProducts() {
    // An empty `categoryId` means all categories and is sent as undefined.
    const filters = {
      query: query.trim(),
      activeOnly: true,
      kind: "PRODUCT",
      categoryId: categoryId || undefined,
    } as const;
    const { items, totalPages } = await service.products.listPage({ token, ...filters, page, pageSize });
    return { items: promotionProductOptions(scope, items, query), totalPages };
  }
  // Categories pass null in place of a search, as the hook itself must be called on every render.
  // The list names all that `findProducts` depends on; a value missing there would leave old
  // results standing.
  const products = useLatest(scope === "CATEGORY" ? null : findProducts, [token, scope, query, categoryId, page], {
    delayMs: typingRestMs,
  });
  // Category results are filtered and paged at once from the tree, in the same shape as a page
  // from the service, so `TargetSearch` needs no second path.
  const found = scope === "CATEGORY" ? pageOf(promotionCategoryOptions(tree, query), page, pageSize) : products.data;
  return { ...products, found, search, setSearch };
}
