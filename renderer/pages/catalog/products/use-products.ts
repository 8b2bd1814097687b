import { useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import { useSearchParams } from "react-router";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { type Latest, useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import { loadProductChoices, noChoices, type ProductChoices } from "../product-form/product-choices.ts";
import type { ProductDetail, ProductPage } from "../records.ts";
import { exactProductMatch } from "./product-of-code.ts";

export type ProductStatusFilter = "ALL" | "ACTIVE" | "INACTIVE" | "LOW_STOCK";

export interface ProductSearch {
  query: string;
  status: ProductStatusFilter;
  /** Empty for all. */
  categoryId: string;
  page: number;
}

const everyProduct: ProductSearch = { query: "", status: "ALL", categoryId: "", page: 1 };
const nothingYet: ProductPage = {
  items: [],
  total: 0,
  page: 1,
  pageSize: 25,
  totalPages: 1,
  hasNextPage: false,
  hasPreviousPage: false,
};

interface Wanted extends ProductSearch {
  /** Still being typed: asked when the typing rests. */
  isTyped: boolean;
}

const typingRestMs = 250;

interface Answer {
  search: Wanted;
  products: ProductPage;
  choices: ProductChoices;
}

async function load(token: string, search: Wanted, known?: ProductChoices): Promise<Answer> {
  const { query, status, categoryId, page, isTyped } = search;
  const [products, choices] = await Promise.all([
    service.products.listPage({
      token,
      query: query || undefined,
      page,
      pageSize: nothingYet.pageSize,
      status,
      categoryId: categoryId || null,
    }),
    // Typing asks for products alone, so that they come at once.
    (isTyped && known) || loadProductChoices(token),
  ]);
  return { search, products, choices };
}

interface ProductsOptions {
  /** At each search, page turns and filters included. */
  onSearch: () => void;
  onCodeFound: (productId: string) => void;
}

/**
 * The catalog as searched. What is shown, filters included, always comes from one answer: a search that fails or is
 * overtaken by the next one changes nothing.
 */
export function useProducts({ onSearch, onCodeFound }: ProductsOptions) {
  const token = useToken();
  const [address, setAddress] = useSearchParams();
  const [wanted, setWanted] = useState<Wanted>(() => ({
    ...everyProduct,
    categoryId: address.get("categoryId") ?? "",
    isTyped: false,
  }));
  const list: Latest<Answer> = useLatest(() => load(token, wanted, list.data?.choices), [token, wanted], {
    delayMs: wanted.isTyped ? typingRestMs : 0,
  });
  const { data, error, isLoading } = list;
  const shown = data?.search ?? wanted;
  const isCode = useRef(false);

  function search(change: Partial<Wanted>) {
    onSearch();
    isCode.current = false;
    // After a failure it goes on from what is shown.
    const last = error && data ? { ...data.search, query: wanted.query } : wanted;
    setWanted({ ...last, page: 1, isTyped: false, ...change });
  }

  const openCode = useEffectEvent(() => {
    if (!data || !isCode.current) return;
    isCode.current = false;
    const product = exactProductMatch(data.products.items, data.search.query);
    if (product) onCodeFound(product.id);
  });
  const writeAddress = useEffectEvent(() => {
    if (shown.categoryId) address.set("categoryId", shown.categoryId);
    else address.delete("categoryId");
    setAddress(address, { replace: true });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each answer
  useEffect(() => openCode(), [data?.search]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a filter is no step of the back button
  useEffect(() => writeAddress(), [shown.categoryId]);

  const { patchData } = list;
  const replace = useCallback(
    (saved: ProductDetail) =>
      patchData((now) => {
        const items = now.products.items.map((product) => (product.id === saved.id ? saved : product));
        return { ...now, products: { ...now.products, items } };
      }),
    [patchData],
  );
  return {
    search,
    typeSearch(query: string) {
      if (query !== wanted.query) search({ query, isTyped: true });
    },
    /** Enter, as scanners send it too, or the button: a product's own code opens it. */
    submitSearch(query: string) {
      search({ query });
      isCode.current = true;
    },
    /** The user opened something else: a code that is still being looked up no longer opens its product. */
    forgetCode: useCallback(() => {
      isCode.current = false;
    }, []),
    shown,
    products: data?.products ?? nothingYet,
    choices: data?.choices ?? noChoices,
    isFirstLoad: !data && isLoading,
    isLoading,
    error,
    reload: list.reload,
    /** Puts a saved product in the place of its row. */
    replace,
  };
}
