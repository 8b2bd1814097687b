// What may have changed elsewhere while a ticket is open: the catalog, the cash day, the ticket's articles, its price and
// its customer.
import { isSameValue } from "../../../shell/same-value.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import { readCatalog, showCatalog } from "../catalog/catalog-actions.ts";
import { readCustomer } from "../quick-actions/customer-actions.ts";
import { readPrice, showPrice } from "../ticket/quote.ts";
import { flattenProducts, isService } from "../ticket/sellable.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { isOccupied, type TillState } from "./state.ts";
import { showFailure, type Till } from "./till.ts";

type News = Awaited<ReturnType<typeof readNews>>;

async function readNews(till: Till) {
  const { ticket, customer } = till.get();
  return Promise.all([
    readCatalog(till),
    readArticles(till),
    readPrice(till),
    // Not everybody who sells may read customers.
    ticket.customerId ? readCustomer(till, ticket.customerId).catch(() => customer) : null,
  ]);
}

/** Those of the ticket: the catalog is read only in part. What can't be read stays as it is. */
async function readArticles({ service, token, get }: Till): Promise<ProductDetail[]> {
  const articles = get().ticket.lines.filter(({ sellable }) => !isService(sellable));
  const ids = new Set(articles.map(({ sellable }) => sellable.product.id));
  const products = await Promise.all([...ids].map((id) => service.products.get({ token, id }).catch(() => null)));
  return products.filter((product) => product !== null);
}

/** The lines show and check today's stock. A new price comes with the price of the ticket, which says so. */
function showArticles(till: Till, articles: readonly ProductDetail[]): void {
  const { lines } = till.get().ticket;
  const sellables = new Map(flattenProducts(articles).map((sellable) => [sellable.key, sellable]));
  const current = lines.map((line) => {
    const { priceCents, key } = line.sellable;
    return { ...line, sellable: { ...(sellables.get(key) ?? line.sellable), priceCents } };
  });
  if (!isSameValue(lines, current)) changeTicket(till, { lines: current });
}

function showNews(till: Till, [catalog, articles, price, customer]: News, before: TillState): void {
  showCatalog(till, catalog, before);
  showArticles(till, articles);
  if (price) showPrice(till, price);
  if (till.get().ticket.customerId === before.ticket.customerId) till.set({ customer });
}

/** For `useNews`. What a till misses while it is selling or locked, it reads afterwards. */
export function followNews(till: Till) {
  const before = till.get();
  if (isOccupied(before)) return null;
  return {
    ask: () => readNews(till),
    show(news: News) {
      const isOvertaken = till.get() !== before;
      if (!isOvertaken) showNews(till, news, before);
      return !isOvertaken;
    },
  };
}

export async function refreshTill(till: Till): Promise<void> {
  const before = till.get();
  try {
    showNews(till, await readNews(till), before);
    till.notify(till.t("sales.refreshed"), "good");
    till.refocusScanner();
  } catch (failure) {
    showFailure(till, failure);
  }
}
