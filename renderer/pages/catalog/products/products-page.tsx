/*
 * Shows the catalog's products as a searchable, paged list beside a panel for the opened one. The
 * list hook supplies the rows and filters, while the opened record holds just an id and a tab; the
 * product itself is looked up on each render, in the rows or in the copy kept from the last read.
 * Moving to another product first asks whether the page may be left. A save in the panel is
 * written back to both the copy and the rows, which have to agree.
 */
import { Package, Plus } from "lucide-react";
import { useCallback, useRef, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessageIfAny, isForbidden } from "../../../shell/errors.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { mayLeavePage } from "../../../shell/hooks/use-leave-guard.ts";
import { useOpenRecord } from "../../../shell/hooks/use-open-record.ts";
import { Badge, Button, Card, EmptyState, ErrorLine, PageHead, Pager } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { noChoices } from "../product-form/product-choices.ts";
import { useTaxCategories } from "../product-form/use-tax-categories.ts";
import type { ProductDetail } from "../records.ts";
import { ProductFilters } from "./product-filters.tsx";
import { exactProductMatch } from "./product-of-code.ts";
import { ProductPanel, type ProductTab } from "./product-panel.tsx";
import { ProductSearchForm } from "./product-search-form.tsx";
import { ProductTable } from "./product-table.tsx";
import type { AddVariantHandle } from "./product-variants.tsx";
import { useProducts } from "./use-products.ts";

/**
 * The tab is kept with the id, so opening a product sets both at once.
 */
interface Opened {
  id: string;
  tab: ProductTab;
}

export function ProductsPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const goTo = useGoTo();
  // `failure` is declared further down. That works because this callback runs for a later search,
  // not during the render, when the constant would not be set yet.
  const catalog = useProducts(() => failure.report(null));
  const { items: products, shown, isLoading, patch } = catalog;
  const choices = catalog.data?.choices ?? noChoices;
  // Read on the first render only: a category that is already part of the search shows its filters
  // from the start.
  const [areFiltersOpen, setFiltersOpen] = useState(shown.categoryId !== "");

  const [isEdited, setEdited] = useState(false);
  /** The opened product as it was last read. */
  const [stored, setStored] = useState<ProductDetail>();
  // Unsaved changes stay, whatever is searched.
  const found = { items: isEdited && stored ? [stored] : products, isLoading };
  const { query, status, categoryId } = catalog.filters;
  // "ALL" narrows nothing, so it is passed as an empty string like an empty query or category:
  // with no filters the list is ["", "", ""], while "LOW_STOCK" stays as it is.
  const [opened, setOpened] = useOpenRecord<Opened>(found, [query, status.replace("ALL", ""), categoryId]);
  // The rows come first, so a reloaded row wins over the older copy. `stored` is the fallback for
  // a product that is open but not on the page of results shown.
  const product = [...products, stored].find((one) => one?.id === opened?.id);
  // Sets state during the render, which React answers by rendering again at once. It settles
  // because the next pass finds the very object just stored; without the comparison it would loop.
  if (product !== stored) setStored(product);
  const taxes = useTaxCategories();
  const history = useHistory(product?.id);
  const newVariant = useRef<AddVariantHandle>(null);
  // The page shows one failure at a time: an error of the history goes before one of the tax
  // categories.
  const failure = useFailure(history.error ?? taxes.error);
  const { report } = failure;

  const open = useCallback(
    async (id: string) => {
      // Choosing the product that is already open skips the question about leaving, and just
      // returns to its "info" tab.
      if (id !== opened?.id && !(await mayLeavePage())) return;
      report(null);
      setOpened({ id, tab: "info" });
    },
    [opened, setOpened, report],
  );
  const showTab = useCallback((tab: ProductTab) => opened && setOpened({ ...opened, tab }), [opened, setOpened]);
  // Both places must change. If only the copy did, the lookup above would find the old row first
  // and put it back into `stored`.
  const showStored = useCallback(
    (stored: ProductDetail) => {
      // A save can finish after another product was opened, so the copy is replaced only if it is
      // still of the same product.
      setStored((now) => (now?.id === stored.id ? stored : now));
      patch((now) => ({ ...now, items: now.items.map((item) => (item.id === stored.id ? stored : item)) }));
    },
    [patch],
  );

  /** Enter, as scanners send it too: a product's own code opens it, unless the user has opened another meanwhile. */
  async function submitSearch(query: string) {
    // Without an answer nothing is opened. The match is sought in the answer itself, since
    // `products` in this closure still holds the rows from before the search.
    const answer = await catalog.search({ query });
    const match = answer && exactProductMatch(answer.items, query);
    if (match) await open(match.id);
  }

  /**
   * A code that was scanned beside the search. The box of a new size has one that no product has yet: it fills in that size.
   * Any other unknown code, such as that of an invoice, leaves the list and the open product as they are.
   */
  async function takeScan(code: string) {
    // Asks the service directly instead of through `catalog.search`, which is what leaves the rows
    // and filters alone.
    const found = (await service.products.list({ token, query: code }).catch(report)) ?? [];
    // A code that some product already has is not offered to the new variant. One with merely
    // similar hits still is. Once the variant takes it, the result is false, as it is when nothing
    // was found.
    if (!exactProductMatch(found, code) && newVariant.current?.takeBarcode(code)) return false;
    if (found.length === 0) notify(t("common.messages.noResults"), "bad");
    return found.length > 0;
  }

  // The panel is keyed by the product's id, so another product mounts a fresh panel, while a new
  // tab or a save keeps the current one. Retry reloads the list, so it is offered only when no
  // other failure fills the error line.
  return (
    <main className="page fixed">
      <PageHead title={t("products.page.title")} description={t("products.page.description")}>
        <Button icon={Plus} disabled={!can("products.create")} onClick={() => goTo("/products/new")}>
          {t("products.actions.new")}
        </Button>
      </PageHead>
      <ProductSearchForm
        onType={(query) => catalog.type({ query })}
        onSubmit={submitSearch}
        onScan={takeScan}
        filterCount={[shown.status !== "ALL", shown.categoryId !== ""].filter(Boolean).length}
        areFiltersOpen={areFiltersOpen}
        onFiltersOpen={setFiltersOpen}
      />
      {areFiltersOpen && (
        <ProductFilters shown={shown} categories={choices.categories} isLoading={isLoading} onFilter={catalog.search} />
      )}
      <ErrorLine onRetry={failure.text ? undefined : catalog.reload}>
        {failure.text ?? errorMessageIfAny(catalog.error)}
      </ErrorLine>
      <div className="split" hidden={catalog.isMissing}>
        <Card className="list">
          <header>
            <h2>{t("products.list.title")}</h2>
            <span className="small soft">
              {t("products.list.count", { shown: products.length, total: catalog.total })}
            </span>
            {isLoading && <Badge>{t("products.list.loadingShort")}</Badge>}
          </header>
          <ProductTable
            products={products}
            isFirstLoad={catalog.isFirstLoad}
            searched={JSON.stringify(shown)}
            openedId={opened?.id ?? null}
            onOpen={open}
          />
          <Pager {...catalog.pager} />
        </Card>
        {opened && product ? (
          <ProductPanel
            key={product.id}
            product={product}
            choices={choices}
            taxes={taxes}
            movements={history.movements}
            tab={opened.tab}
            onTab={showTab}
            failure={failure}
            onStored={showStored}
            onEdited={setEdited}
            newVariant={newVariant}
            onVariantAdded={history.reload}
          />
        ) : (
          <Card className="detail">
            <EmptyState icon={Package} title={t("products.detail.selectTitle")}>
              {t("products.detail.selectDescription")}
            </EmptyState>
          </Card>
        )}
      </div>
    </main>
  );
}

/** The newest movements of a product and of its variants. */
function useHistory(productId: string | undefined) {
  const token = useToken();
  // Without an open product there is no loader, so nothing is requested. One page of 50 movements
  // is all that is read.
  const { data, isLoading, error, reload } = useLatest(
    productId ? () => service.stock.getMovements({ token, productId, page: 1, pageSize: 50 }) : null,
    [token, productId],
    { forgets: true },
  );
  // A missing permission becomes a value for the panel rather than an error, which keeps it off
  // the page's shared error line.
  if (isForbidden(error)) return { movements: "forbidden" as const, error: null, reload };
  // Rows that are there win over "loading", and null is left for when there are neither rows nor a
  // load under way.
  return { movements: data?.items ?? (isLoading ? ("loading" as const) : null), error, reload };
}
