import { longestProductList } from "../../../../shared/catalog/list-length.ts";
import { isRefusedByLock } from "../../../shell/errors.ts";
import { compareCategories } from "../../catalog/category-tree/category-tree.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import { isOccupied, isReady, type TillState } from "../store/state.ts";
import { closeDialog, showFailure, type Till, watch } from "../store/till.ts";
import { flattenProducts } from "../ticket/sellable.ts";
import { withLineChanged } from "../ticket/ticket.ts";
import { addSellable, changeTicket } from "../ticket/ticket-actions.ts";

export const tileCategoryId = ({ dialog }: TillState): string | undefined =>
  dialog?.kind === "catalog" ? dialog.categoryId : undefined;

/** The products of the tiles. The service searches within the category: it answers with the first products only. */
export const listProducts = ({ service, token, get }: Till) => service.products.list({ token, ...tileSearch(get()) });

/** With the number of those that the search finds, which can be more. */
export async function listAndCountProducts(till: Till) {
  const { service, token, get } = till;
  const search = tileSearch(get());
  const products = await listProducts(till);
  if (products.length < longestProductList(search.query)) return { products, total: products.length };
  const { total } = await service.products.listPage({ token, ...search, pageSize: 1 });
  return { products, total };
}

const tileSearch = (state: TillState) => ({
  query: state.catalogQuery.trim(),
  activeOnly: true,
  categoryId: tileCategoryId(state),
});

/** Whether the scan field would sell or apply this text at once. Whatever is refused there is searched here. */
export const isWholeCode = ({ service, token }: Till, query: string): Promise<boolean> =>
  service.products.resolveScan({ token, query }).then(
    ({ exactMatch, isPromotionCode = false }) => exactMatch !== null || isPromotionCode,
    () => false,
  );

/** Reads the products, the categories and the cash day. Fails without products. */
export async function readCatalog(till: Till) {
  const { service, token } = till;
  const [products, categories, cashSession] = await Promise.all([
    listProducts(till),
    service.categories.list({ token }).catch(() => []),
    service.cashSessions.current({ token }).catch(() => undefined),
  ]);
  return {
    products,
    cashSession: cashSession ?? null,
    isCashDayKnown: cashSession !== undefined,
    categories: categories.filter(({ active }) => active).sort(compareCategories),
  };
}

export async function load(till: Till): Promise<void> {
  const before = till.get();
  showCatalog(till, await readCatalog(till), before);
}

/** Without the products when others are wanted now than before. */
export function showCatalog(till: Till, catalog: Awaited<ReturnType<typeof readCatalog>>, before: TillState): void {
  const { products, ...others } = catalog;
  const state = till.get();
  const isOvertaken = state.catalogQuery !== before.catalogQuery || tileCategoryId(state) !== tileCategoryId(before);
  till.set(isOvertaken ? others : catalog);
}

/** Somebody else may have closed the cash day, or opened the next one. */
export async function reloadCashDay(till: Till): Promise<void> {
  till.set({ cashSession: await till.service.cashSessions.current({ token: till.token }) });
}

export const watchCatalogLoad = (till: Till) =>
  watch(
    till,
    ({ isLocked }) => [isLocked],
    ({ isLocked }, signal) => {
      if (isLocked) return;
      load(till)
        .catch((failure) => {
          if (!signal.aborted && !isRefusedByLock(failure)) showFailure(till, failure);
        })
        .finally(() => till.set({ hasLoaded: true }));
    },
  );

/** Not during a checkout: a tile would go onto the ticket that is being sold, and vanish with it. */
export function openProductCatalog(till: Till): void {
  const state = till.get();
  if (!state.settings.posProductTilesEnabled || isOccupied(state)) return;
  // What was found for the customer before is not shown again, not even until the service has answered.
  if (state.catalogQuery !== "") till.set({ catalogQuery: "", products: [] });
  till.set({ dialog: { kind: "catalog" } });
}

export function openServicePicker(till: Till): void {
  const state = till.get();
  if (isOccupied(state) || !state.can("sales.create")) return;
  if (state.cashSession) till.set({ dialog: { kind: isReady(state) ? "services" : "recovery" } });
  else till.set({ error: till.t("errors.CASH_SESSION_REQUIRED") });
}

/** Choosing a service that is already on the ticket also brings its line to today's name and price. */
export function selectService(till: Till, service: ProductDetail): void {
  const state = till.get();
  const [sellable] = flattenProducts([service]);
  if (!sellable || isOccupied(state) || !isReady(state)) return;
  changeTicket(till, { lines: withLineChanged(state.ticket.lines, sellable.key, { sellable }) });
  addSellable(till, sellable);
  closeDialog(till);
}
