/*
 * Supplies the catalog's products: pages of a search, or the one product whose id the address
 * gives as productId. usePagedList holds the search and calls load for it, while this hook adds
 * the text of the search field and passes errors on to report. Typing or searching sets directId
 * to null, which ends the display of the single product.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { useSearchParams } from "react-router";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { type Paged, usePagedList } from "../../../shell/hooks/use-paged-list.ts";
import { service } from "../../../shell/service.ts";
import type { ProductDetail } from "../records.ts";

const pageSize = 15;

interface LabelSearch {
  query: string;
  /** The product that the address names stands alone, until somebody searches. */
  directId: string | null;
}

export type LabelCatalog = ReturnType<typeof useLabelCatalog>;

/** The products on offer. */
export function useLabelCatalog({ report }: Failure, onDirectProduct: (product: ProductDetail) => void) {
  const { t } = useI18n();
  const token = useToken();
  const [address] = useSearchParams();
  const [text, setText] = useState("");

  async function load({ directId, query, page }: Paged<LabelSearch>) {
    if (!directId) return service.labels.listProducts({ token, query: query || undefined, page, pageSize });
    const product = await service.products.get({ token, id: directId });
    // Thrown rather than answered with an empty list, so that an inactive product takes the same
    // way as a failed request: the error is reported and the whole catalog is loaded.
    if (!product.active) throw new TranslatedError(t("labels.validation.inactiveProduct"));
    return { items: [product], total: 1, page, pageSize };
  }
  const list = usePagedList({ query: "", directId: address.get("productId") || null }, load, {
    onSearch: () => report(null),
    onAnswer({ items: [product] }, { directId }) {
      if (!directId || !product) return;
      setText(product.name);
      onDirectProduct(product);
    },
  });

  // As an effect event it sees the current list and report without being a dependency, so the
  // effect runs when list.error changes and not at every render.
  const tellFailure = useEffectEvent((error: unknown) => {
    // Without the product of the address, all are on offer.
    if (list.shown.directId && !list.data) void list.search({ directId: null });
    // Comes after the search, since onSearch clears the failure and could wipe a message reported
    // before it.
    report(error);
  });
  useEffect(() => {
    if (list.error) tellFailure(list.error);
  }, [list.error]);

  return {
    items: list.items,
    pager: list.pager,
    /** Changes with what the list was asked for. */
    shown: JSON.stringify(list.shown),
    isFirstLoad: list.isFirstLoad,
    isMissing: list.isMissing,
    text,
    // The field keeps the text as typed, spaces included, while the list gets it trimmed.
    type(next: string) {
      setText(next);
      list.type({ query: next.trim(), directId: null });
    },
    search: (query: string) => list.search({ query, directId: null }),
  };
}
