import { useEffect, useEffectEvent, useState } from "react";
import { useSearchParams } from "react-router";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { usePagedList } from "../../../shell/hooks/use-paged-list.ts";
import { service } from "../../../shell/service.ts";
import type { ProductDetail } from "../records.ts";

const pageSize = 15;

export type LabelCatalog = ReturnType<typeof useLabelCatalog>;

/** The products on offer: pages of a search, or the one product that the address names until somebody searches. */
export function useLabelCatalog({ report }: Failure, onDirectProduct: (product: ProductDetail) => void) {
  const { t } = useI18n();
  const token = useToken();
  const [address] = useSearchParams();
  const [directId, setDirectId] = useState(address.get("productId") || null);
  const [text, setText] = useState("");

  async function loadActiveProduct(id: string) {
    const product = await service.products.get({ token, id });
    if (!product.active) throw new TranslatedError(t("labels.validation.inactiveProduct"));
    return product;
  }
  const direct = useLatest(directId ? () => loadActiveProduct(directId) : null, [directId, token]);
  const list = usePagedList(
    { query: "" },
    directId
      ? null
      : ({ query, page }) => service.labels.listProducts({ token, query: query || undefined, page, pageSize }),
    { onSearch: () => report(null) },
  );

  const showDirect = useEffectEvent((product: ProductDetail) => {
    setText(product.name);
    onDirectProduct(product);
  });
  useEffect(() => {
    if (direct.data) showDirect(direct.data);
  }, [direct.data]);
  const error = direct.error ?? list.error;
  useEffect(() => {
    if (!error) return;
    report(error);
    setDirectId(null);
  }, [error, report]);

  const alone = direct.data && { items: [direct.data], pager: { ...list.pager, pageSize, total: 1 } };
  const { items, pager } = alone ?? list;
  return {
    items,
    pager,
    /** Changes with what the list was asked for. */
    shown: JSON.stringify(list.shown),
    isFirstLoad: direct.isLoading || list.isFirstLoad,
    text,
    type(next: string) {
      setDirectId(null);
      setText(next);
      list.type({ query: next.trim() });
    },
    search(query: string) {
      setDirectId(null);
      void list.search({ query });
    },
  };
}
