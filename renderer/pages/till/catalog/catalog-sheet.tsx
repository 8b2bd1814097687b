/*
 * Covers the ticket with a search field, category chips and product tiles. Query, category and
 * products live in the till store: typing or choosing writes there, the search hook asks the
 * service and writes the products back, and the sheet filters them into tiles. Enter first tries
 * the text as a whole code to sell; otherwise it searches at once and moves the focus to the
 * tiles. Promotions are quoted separately, and shown only while they belong to the current
 * request.
 */
import { PackageSearch, X } from "lucide-react";
import { type RefObject, useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { useDialogFocus } from "../../../shell/hooks/use-dialog-focus.ts";
import { useInterval } from "../../../shell/hooks/use-interval.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { useWindowEvent } from "../../../shell/hooks/use-window-event.ts";
import {
  Button,
  Chips,
  classNames,
  EmptyState,
  ErrorLine,
  SearchField,
  submitOnly,
  useLayer,
} from "../../../shell/kit/index.ts";
import { isVariantFound } from "../../catalog/variant-search.ts";
import { submitScannerValue } from "../scanner/scan-actions.ts";
import { closeDialog, lookUp, showDialogFailure } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { flattenProducts, type Sellable } from "../ticket/sellable.ts";
import { isWholeCode, listAndCountProducts, tileCategoryId } from "./catalog-actions.ts";
import { ProductTile } from "./product-tile.tsx";
import { emptyPrices, fetchTilePromotions, type TilePromotions } from "./tile-promotions.ts";
import styles from "./tiles.module.css";

const allCategories = "";

/** The product tiles. They cover the ticket and leave the total in sight. */
export function CatalogSheet() {
  const { t } = useI18n();
  const till = useTill();
  const products = useTillValue((state) => state.products);
  const categories = useTillValue((state) => state.categories);
  const error = useTillValue((state) => state.dialogError);
  const { scanner } = useTillValue((state) => state.settings.peripheralConfig);
  const search = useCatalogSearch();
  const { categoryId, query } = search;
  // The store can still hold the last answer's products while a new one is on its way. Filtering
  // here narrows them to a newly chosen category at once. Variants are checked against the query
  // one by one; a sellable without a variant stays until the service leaves it out.
  const sellables = useMemo(
    () =>
      flattenProducts(products.filter((one) => !categoryId || one.categoryId === categoryId)).filter(
        ({ product, variant }) => !variant || isVariantFound(product, variant, query),
      ),
    [products, categoryId, query],
  );
  const sheet = useRef<HTMLElement>(null);
  const enterTiles = useWayToTiles(sheet, search.isAnswered);
  const keepTabInside = useDialogFocus(sheet);
  const [, whileEntering] = useBusy();
  /** Sells a whole code, as the scan field does. Any other text leads to the tiles that it finds. */
  async function enter() {
    // The query is the one of the render in which Enter was pressed, though the field may change
    // during the wait. A failed request counts as no whole code, so the text is searched.
    if (await isWholeCode(till, query)) {
      submitScannerValue(till, query);
      // Clears the field only if nothing was typed meanwhile: with 123 entered and 1234 in the
      // store by now, the new text stays.
      if (till.get().catalogQuery === query) search.type("");
    } else {
      void search.reload();
      enterTiles();
    }
  }
  const close = () => closeDialog(till);
  useLayer("page", true, close);

  // Having no tiles means that nothing was found only once the search has answered, so the empty
  // state stays away during loading and after a failure.
  return (
    <section
      ref={sheet}
      role="dialog"
      aria-label={t("sales.productCatalog")}
      tabIndex={-1}
      className={styles.sheet}
      onKeyDown={keepTabInside}
    >
      <header className="row">
        <div>
          <span className="eyebrow">{t("sales.touchCatalog")}</span>
          <h1>{t("sales.productCatalog")}</h1>
        </div>
        {search.cut && <p className={styles.cut}>{t("sales.posUi.catalog.more", search.cut)}</p>}
        <Button
          type="button"
          variant="secondary"
          icon={X}
          title={t("common.actions.close")}
          className="push"
          onClick={close}
        />
      </header>
      <form className="row" onSubmit={submitOnly(search.reload)}>
        <SearchField
          label={t("sales.posUi.catalog.searchTouch")}
          placeholder={t("sales.productCatalogSearch")}
          takesCodes={!scanner.enabled}
          selectsOnEntry
          value={query}
          onValue={search.type}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            // Without this, Enter would submit the form as well, and reload the search beside the
            // lookup.
            event.preventDefault();
            // What is typed next takes its place, even before it is looked up.
            event.currentTarget.select();
            void whileEntering(() => lookUp(till, enter));
          }}
        />
        <Button variant="secondary">{t("common.actions.filter")}</Button>
      </form>
      <div className="row">
        <Chips
          label={t("nav.items.categories")}
          choices={[
            { value: allCategories, label: t("sales.all") },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={categoryId ?? allCategories}
          onValue={search.choose}
        />
      </div>
      <ErrorLine slim>{error}</ErrorLine>
      {sellables.length > 0 && <Tiles key={categoryId} sellables={sellables} />}
      {sellables.length === 0 && search.isAnswered && (
        <EmptyState icon={PackageSearch} title={t("sales.noVisibleProducts")}>
          {t("sales.noVisibleProductsDescription")}
        </EmptyState>
      )}
    </section>
  );
}

/** Lists the products when the sheet opens, at each choice of a category, and again once the typing rests. */
function useCatalogSearch() {
  const till = useTill();
  const query = useTillValue((state) => state.catalogQuery);
  const categoryId = useTillValue(tileCategoryId);
  const isLocked = useTillValue((state) => state.isLocked);
  const [hasTyped, setHasTyped] = useState(false);
  // The fetch reads query and category from the store itself, so the list below has to name what
  // tileSearch uses; a filter added there belongs here too. Typing waits 180 ms, while the first
  // listing and a chosen category wait 0.
  const { data, error, isLoading, reload } = useLatest(
    isLocked ? null : () => listAndCountProducts(till),
    [query, categoryId, isLocked],
    { delayMs: hasTyped ? 180 : 0 },
  );
  useEffect(() => {
    if (data) till.set({ products: data.products, dialogError: null });
  }, [till, data]);
  useEffect(() => {
    if (error) showDialogFailure(till, error);
  }, [till, error]);

  function type(catalogQuery: string) {
    setHasTyped(true);
    till.set({ catalogQuery });
  }
  function choose(chosen: string) {
    setHasTyped(false);
    till.set({ dialog: { kind: "catalog", categoryId: chosen || undefined } });
  }
  // With 50 products listed of 120 found, the header shows both numbers. They count products, not
  // tiles.
  const isCut = data !== null && data.products.length < data.total;
  const cut = isCut ? { shown: formatNumber(data.products.length), total: formatNumber(data.total) } : null;
  return { query, type, categoryId, choose, cut, isAnswered: !isLoading && !error, reload };
}

/** After Enter in the search, the focus goes on to the first tile that it has found. */
function useWayToTiles(sheet: RefObject<HTMLElement | null>, isAnswered: boolean): () => void {
  // Kept as state because the answer comes later than the key press. It is cleared before the
  // focus moves, so that answers to further typing leave the focus alone.
  const [isWanted, setWanted] = useState(false);
  useEffect(() => {
    if (!isWanted || !isAnswered) return;
    setWanted(false);
    // Later: the answer is drawn after this.
    setTimeout(() => sheet.current?.querySelector<HTMLElement>("[data-tiles] button")?.focus());
  }, [sheet, isWanted, isAnswered]);
  return () => setWanted(true);
}

/**
 * The sheet keys this by category, so another category mounts it anew: it scrolls from the top and
 * starts its promotions over.
 */
function Tiles({ sellables }: { sellables: readonly Sellable[] }) {
  const lines = useTillValue((state) => state.ticket.lines);
  const addedKey = useTillValue((state) => state.addedKey);
  const promotions = useProductCardPromotions(sellables);
  const quantities = new Map(lines.map((line) => [line.sellable.key, line.quantity]));
  return (
    <div className={classNames("scroll", styles.scroll)}>
      <div className={styles.tiles} data-tiles>
        {sellables.map((sellable) => (
          <ProductTile
            key={sellable.key}
            sellable={sellable}
            promotion={promotions.get(sellable.key)}
            quantityOnTicket={quantities.get(sellable.key) ?? 0}
            isAdded={sellable.key === addedKey}
          />
        ))}
      </div>
    </div>
  );
}

/** Asks again every minute and when the window gets the focus. An answer to an older request is never shown. */
function useProductCardPromotions(tiles: readonly Sellable[]): TilePromotions {
  const till = useTill();
  const isEnabled = useTillValue((state) => !state.isLocked && state.can("sales.create"));
  const [refreshes, setRefreshes] = useState(0);
  const [published, setPublished] = useState({ requestKey: "", promotions: emptyPrices });
  const refresh = () => setRefreshes((count) => count + 1);
  useInterval(refresh, 60_000);
  useWindowEvent("focus", refresh);

  // Only key and price count: a reloaded list with the same articles at the same prices gives the
  // same string, and starts no new quote.
  const tilesKey = useMemo(() => JSON.stringify(tiles.map(({ key, priceCents }) => [key, priceCents])), [tiles]);
  const requestKey = isEnabled ? `${refreshes} ${tilesKey}` : null;
  // Reads the current tiles without making them a dependency, so the request key alone decides
  // when to fetch.
  const fetchFor = useEffectEvent((key: string) =>
    fetchTilePromotions(till, tiles, (promotions) => setPublished({ requestKey: key, promotions })),
  );
  // The returned stop function becomes the effect's cleanup: a new key, a lock or unmounting ends
  // the running request.
  useEffect(() => (requestKey === null ? undefined : fetchFor(requestKey)), [requestKey]);
  // When refreshes goes from 0 to 1 the key changes, and the tiles show plain prices until the
  // first batch for the new key is published.
  return published.requestKey === requestKey ? published.promotions : emptyPrices;
}
