import { useSearchParams } from "react-router";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { type Paged, usePagedList } from "../../../shell/hooks/use-paged-list.ts";
import { service } from "../../../shell/service.ts";
import { loadProductChoices, type ProductChoices } from "../product-form/product-choices.ts";

export type ProductStatusFilter = "ALL" | "ACTIVE" | "INACTIVE" | "LOW_STOCK";

export interface ProductSearch {
  query: string;
  status: ProductStatusFilter;
  /** Empty for all. */
  categoryId: string;
}

/** The catalog as searched. Its category stands in the address, where other pages put it too. */
export function useProducts(onSearch: () => void) {
  const token = useToken();
  const [address, setAddress] = useSearchParams();
  const categoryInAddress = address.get("categoryId") ?? "";

  function writeAddress({ categoryId }: ProductSearch) {
    if (categoryId === categoryInAddress) return;
    if (categoryId) address.set("categoryId", categoryId);
    else address.delete("categoryId");
    // Changing a filter adds no entry to the browser history.
    setAddress(address, { replace: true });
  }

  return usePagedList<ProductSearch, Catalog>(
    { query: "", status: "ALL", categoryId: categoryInAddress },
    (search, last) => loadCatalog(token, search, last?.choices),
    { onSearch, onAnswer: (_, search) => writeAddress(search) },
  );
}

type Catalog = Awaited<ReturnType<typeof loadCatalog>>;

async function loadCatalog(token: string, search: Paged<ProductSearch>, known?: ProductChoices) {
  const { query, status, categoryId, page } = search;
  const [products, choices] = await Promise.all([
    service.products.listPage({
      token,
      query: query || undefined,
      page,
      pageSize: 25,
      status,
      categoryId: categoryId || null,
    }),
    // Typing reloads only the products, so that results appear quickly.
    known ?? loadProductChoices(token),
  ]);
  return { ...products, choices };
}
