import { Package, Plus } from "lucide-react";
import { useCallback, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessageIfAny, isForbidden } from "../../../shell/errors.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { mayLeavePage } from "../../../shell/hooks/use-leave-guard.ts";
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
import { useProducts } from "./use-products.ts";

interface Opened {
  productId: string;
  tab: ProductTab;
}

export function ProductsPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const goTo = useGoTo();
  const [opened, setOpened] = useState<Opened | null>(null);
  const catalog = useProducts(() => failure.report(null));
  const { items: products, shown, isLoading, patch } = catalog;
  const choices = catalog.data?.choices ?? noChoices;
  const [areFiltersOpen, setFiltersOpen] = useState(shown.categoryId !== "");

  const openedId = opened?.productId ?? null;
  const isOpened = ({ id }: ProductDetail) => id === openedId;
  const [isEdited, setEdited] = useState(false);
  const [listed, setListed] = useState(products);
  /** The opened product if it had unsaved changes when it left the list. It stays until the list changes again. */
  const [unlisted, setUnlisted] = useState<ProductDetail>();
  if (listed !== products) {
    setListed(products);
    setUnlisted(isEdited ? (listed.find(isOpened) ?? unlisted) : undefined);
  }
  const product = products.find(isOpened) ?? unlisted;
  const taxes = useTaxCategories();
  const history = useHistory(product?.id);
  const failure = useFailure(history.error ?? taxes.error);
  const { report } = failure;

  const open = useCallback(
    async (productId: string) => {
      if (productId !== openedId && !(await mayLeavePage())) return;
      report(null);
      setOpened({ productId, tab: "info" });
    },
    [openedId, report],
  );
  const showTab = useCallback((tab: ProductTab) => setOpened((now) => now && { ...now, tab }), []);
  const showStored = useCallback(
    (stored: ProductDetail) => {
      setUnlisted((now) => (now?.id === stored.id ? stored : now));
      patch((now) => ({ ...now, items: now.items.map((item) => (item.id === stored.id ? stored : item)) }));
    },
    [patch],
  );

  /** Enter, as scanners send it too: a product's own code opens it, unless the user has opened another meanwhile. */
  async function submitSearch(query: string) {
    const found = await catalog.search({ query });
    const match = found && exactProductMatch(found.items, query);
    if (!match || (match.id !== openedId && !(await mayLeavePage()))) return;
    setOpened((now) => (now === opened ? { productId: match.id, tab: "info" } : now));
  }

  /** An unknown code, such as that of an invoice, leaves the list and the open product as they are. */
  async function isKnown(code: string) {
    const found = await service.products.list({ token, query: code }).catch(report);
    return found !== undefined && exactProductMatch(found, code) !== undefined;
  }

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
        onScan={isKnown}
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
            openedId={openedId}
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
  const { data, isLoading, error, reload } = useLatest(
    productId ? () => service.stock.getMovements({ token, productId, page: 1, pageSize: 50 }) : null,
    [token, productId],
    { forgets: true },
  );
  if (isForbidden(error)) return { movements: "forbidden" as const, error: null, reload };
  return { movements: data?.items ?? (isLoading ? ("loading" as const) : null), error, reload };
}
