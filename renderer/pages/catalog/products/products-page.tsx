import "./products.css";
import { Package, Plus } from "lucide-react";
import { useCallback, useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Badge, Button, Card, EmptyState, ErrorLine, PageHead, Pager } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { useTaxCategories } from "../product-form/use-tax-categories.ts";
import type { StockMovement } from "../records.ts";
import { ProductFilters } from "./product-filters.tsx";
import { ProductPanel, type ProductTab } from "./product-panel.tsx";
import { ProductSearchForm } from "./product-search-form.tsx";
import { ProductTable } from "./product-table.tsx";
import { useProducts } from "./use-products.ts";

export function ProductsPage() {
  const { t } = useI18n();
  const goTo = useGoTo();
  const [openedId, setOpenedId] = useState<string | null>(null);
  const [tab, setTab] = useState<ProductTab>("info");
  const catalog = useProducts({ onSearch: () => report(null), onCodeFound: (productId) => open(productId) });
  const { products, shown, isLoading } = catalog;
  const [areFiltersOpen, setFiltersOpen] = useState(shown.categoryId !== "");

  const product = products.items.find(({ id }) => id === openedId);
  const taxes = useTaxCategories();
  const history = useHistory(product?.id);
  const failure = useFailure(history.error ?? taxes.error);

  const { forgetCode } = catalog;
  const { report } = failure;
  const open = useCallback(
    (productId: string) => {
      forgetCode();
      report(null);
      setOpenedId(productId);
      setTab("info");
    },
    [forgetCode, report],
  );

  const retry = (
    <Button type="button" variant="secondary" size="sm" onClick={catalog.reload}>
      {t("common.actions.retry")}
    </Button>
  );
  return (
    <main className="page fixed">
      <PageHead title={t("products.page.title")} description={t("products.page.description")}>
        <Button icon={Plus} onClick={() => goTo("/products/new")}>
          {t("products.actions.new")}
        </Button>
      </PageHead>
      <ProductSearchForm
        onType={catalog.typeSearch}
        onSubmit={catalog.submitSearch}
        areFiltersOpen={areFiltersOpen}
        onFiltersToggle={() => setFiltersOpen(!areFiltersOpen)}
      />
      {areFiltersOpen && (
        <ProductFilters
          shown={shown}
          categories={catalog.choices.categories}
          isLoading={isLoading}
          onFilter={catalog.search}
        />
      )}
      <ErrorLine action={!failure.text && catalog.error ? retry : null}>
        {failure.text ?? (catalog.error ? errorMessage(catalog.error) : null)}
      </ErrorLine>
      <div className="split">
        <Card className="list">
          <header>
            <h2>{t("products.list.title")}</h2>
            <span className="small soft">
              {t("products.list.count", { shown: products.items.length, total: products.total })}
            </span>
            <Badge>{isLoading ? t("products.list.loadingShort") : t("products.list.page", products)}</Badge>
          </header>
          <ProductTable
            products={products.items}
            isFirstLoad={catalog.isFirstLoad}
            searched={JSON.stringify(shown)}
            openedId={openedId}
            onOpen={open}
          />
          <Pager {...products} busy={isLoading} onPage={(page) => catalog.search({ page })} />
        </Card>
        {product ? (
          <ProductPanel
            // Filled anew for another product, and when it becomes known how products are taxed.
            key={`${product.id} ${taxes.state === "ready"} ${taxes.isEnabled}`}
            product={product}
            choices={catalog.choices}
            taxes={taxes}
            movements={history.movements}
            tab={tab}
            onTab={setTab}
            failure={failure}
            onSaved={catalog.replace}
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

const none: readonly StockMovement[] = [];

/** The newest movements of a product and of its variants. */
function useHistory(productId: string | undefined) {
  const token = useToken();
  const { data, isLoading, error, reload } = useLatest(
    productId ? () => service.stock.getMovements({ token, productId, page: 1, pageSize: 50 }) : null,
    [token, productId],
    { forgets: true },
  );
  return { movements: data?.items ?? (isLoading ? null : none), error, reload };
}
