/*
 * Lets a permitted user see what the stock is worth, narrow it down, select lines and export them.
 * A paged list holds the scope and the service's answer, and the page adds a selection that
 * outlives the turning of pages. That selection takes precedence wherever it exists: figures,
 * scope label and export then follow the selected lines instead of the whole filtered list. New
 * filters and a refresh empty it, so it does not mix lines of different scopes.
 */
import { ArrowLeft, Download } from "lucide-react";
import { type ReactNode, useMemo, useRef, useState } from "react";
import { summarizeValuation } from "../../../../shared/catalog/valuation-amounts.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessageIfAny } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { type Paged, usePagedList } from "../../../shell/hooks/use-paged-list.ts";
import {
  Badge,
  Button,
  Card,
  ErrorLine,
  NotAllowed,
  PageHead,
  Pager,
  RefreshButton,
} from "../../../shell/kit/index.ts";
import { readEveryPage } from "../../../shell/read-every-page.ts";
import { service } from "../../../shell/service.ts";
import { buildCategoryTree, categoryPathLabel } from "../../catalog/category-tree/category-tree.ts";
import { downloadCsv } from "../download-csv.ts";
import {
  asListed,
  noSelection,
  toggled,
  type ValuationItem,
  type ValuationScope,
  valuationCsvRows,
  wholeStock,
} from "./valuation.ts";
import { ValuationFigures } from "./valuation-figures.tsx";
import { ValuationFilters } from "./valuation-filters.tsx";
import { ValuationTable } from "./valuation-table.tsx";

/**
 * Both permissions are needed. The check stands in a component of its own so that the hooks of
 * Valuation, and with them the request for cost figures, do not run for a user without access.
 */
export function StockValuationPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  if (can("stock.read") && can("products.cost.view")) return <Valuation />;
  return (
    <main className="page">
      <ValuationHead />
      <Card>
        <NotAllowed title={t("inventory.valuation.access.title")}>
          {t("inventory.valuation.access.description")}
        </NotAllowed>
      </Card>
    </main>
  );
}

function Valuation() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const failure = useFailure();
  const exporting = useAction(failure);
  const listCard = useRef<HTMLElement>(null);
  const [selection, setSelection] = useState(noSelection);
  // Reads 25 lines at a time, starting from the whole stock. A new search clears the last reported
  // failure, so an old export error does not stay above new results.
  const list = usePagedList(wholeStock, (search) => loadValuation(token, search, 25), {
    onSearch: () => failure.report(null),
  });
  const [items, setItems] = useState(list.items);
  // Adjusts the selection during the render instead of in an effect, so that no frame shows new
  // rows beside old selected values. The comparison is by identity, and storing the new array
  // first is what ends the repetition: React renders again at once and then finds them equal. It
  // needs list.items to stay the same array between answers.
  if (items !== list.items) {
    setItems(list.items);
    setSelection(asListed(selection, list.items));
  }
  const categories = list.data?.categories;
  const tree = useMemo(() => buildCategoryTree(categories ?? []), [categories]);
  const selected = [...selection.values()];
  const hasSelection = selected.length > 0;

  // Gives undefined when the id is null or not in the tree, so that each caller can put its own
  // words there: no category for a line, the whole stock for the scope.
  function pathOf(categoryId: string | null): string | undefined {
    const node = tree.byId.get(categoryId ?? "");
    return node && categoryPathLabel(node);
  }
  const categoryLabel = (item: ValuationItem) => pathOf(item.categoryId) ?? t("inventory.valuation.table.noCategory");
  // Read from list.shown, as the export is, while the filter controls are fed from list.filters.
  const scopeLabel = hasSelection
    ? t("inventory.valuation.scope.selection", { count: selected.length })
    : (pathOf(list.shown.categoryId) ?? t("inventory.valuation.scope.allStock"));

  // The selection has to go with the old scope, or the figures and the export would go on covering
  // lines picked under the former filters.
  function changeScope(change: Partial<ValuationScope>) {
    setSelection(noSelection);
    void list.search(change);
  }
  // Keeps the selection, unlike a change of scope, and brings the top of the list back into view,
  // as the pager stands below the rows.
  function turnTo(page: number) {
    list.pager.onPage(page);
    listCard.current?.scrollIntoView({ block: "start" });
  }
  function refresh() {
    failure.report(null);
    setSelection(noSelection);
    void list.reload();
  }
  const exportValuation = () =>
    exporting.run(
      async () => {
        // Starts from the shown scope but overrides its page, and asks for 200 lines at a time, so
        // 1,000 lines take about 5 requests instead of 40.
        const readPage = (page: number) => loadValuation(token, { ...list.shown, page }, 200);
        // A selection is written from the lines already held, without a request. Otherwise every
        // page is read, with the key telling the lines apart.
        const items = hasSelection ? selected : await readEveryPage(readPage, ({ key }) => key);
        // Has to finish before the toast, which would otherwise announce an export that could
        // still fail.
        await downloadCsv("stock-valuation", valuationCsvRows(items, categoryLabel, t));
        notify(t("inventory.valuation.toasts.exported", { count: items.length }), "good");
      },
      { failed: t("inventory.valuation.toasts.exportError") },
    );

  // With a selection the summary is worked out here from the selected lines; without one it is the
  // service's own, which is not limited to the 25 rows on screen.
  return (
    <main className="page">
      <ValuationHead description={t("inventory.valuation.page.description")}>
        <RefreshButton loading={list.isLoading} onClick={refresh} />
        {can("stock.export") && (
          <Button variant="secondary" icon={Download} loading={exporting.isBusy} onClick={exportValuation}>
            {t("common.actions.export")}
          </Button>
        )}
      </ValuationHead>
      <ValuationFilters
        scope={list.filters}
        categories={categories ?? []}
        isLoading={list.isLoading}
        onChange={changeScope}
      />
      <ErrorLine>{failure.text ?? errorMessageIfAny(list.error)}</ErrorLine>
      <ValuationFigures
        summary={hasSelection ? summarizeValuation(selected) : list.data?.summary}
        scopeLabel={scopeLabel}
        hasSubcategories={!hasSelection && list.shown.categoryId !== ""}
      />
      <p className="small soft">
        <b>{t("inventory.valuation.method.title")}</b> · {t("inventory.valuation.method.description")}
      </p>
      <Card
        ref={listCard}
        flush
        hidden={list.isMissing}
        eyebrow={t("inventory.valuation.table.eyebrow")}
        heading={t("inventory.valuation.table.title")}
        description={t("inventory.valuation.table.description")}
        actions={
          <>
            {hasSelection && (
              <Button variant="ghost" size="sm" onClick={() => setSelection(noSelection)}>
                {t("inventory.valuation.actions.clearSelection")}
              </Button>
            )}
            <Badge tone={hasSelection ? "info" : "neutral"}>{scopeLabel}</Badge>
            <Badge>{t("inventory.valuation.table.count", { count: list.total })}</Badge>
          </>
        }
      >
        <ValuationTable
          items={list.items}
          isFirstLoad={list.isFirstLoad}
          selection={selection}
          onToggle={(items) => setSelection(toggled(selection, items))}
          categoryLabel={categoryLabel}
        />
        <Pager {...list.pager} onPage={turnTo} />
      </Card>
    </main>
  );
}

/**
 * Shared by the page and its refusal, so the way back to the stock is there in both. Further
 * actions are placed after it.
 */
function ValuationHead({ description, children }: { description?: string; children?: ReactNode }) {
  const { t } = useI18n();
  const goTo = useGoTo();
  const title = t("inventory.valuation.page.title");
  return (
    <PageHead eyebrow={`${t("inventory.page.title")} / ${title}`} title={title} description={description}>
      <Button variant="ghost" icon={ArrowLeft} onClick={() => goTo("/inventory")}>
        {t("inventory.valuation.actions.backToStock")}
      </Button>
      {children}
    </PageHead>
  );
}

/**
 * The filters use empty strings for no choice, and the service gets undefined or null instead.
 * Subcategories are always included, which is what the note beside the scope label tells the user.
 */
function loadValuation(token: string, { query, categoryId, ...search }: Paged<ValuationScope>, pageSize: number) {
  return service.stock.getValuation({
    token,
    ...search,
    query: query || undefined,
    categoryId: categoryId || null,
    includeDescendants: true,
    pageSize,
  });
}
