// What may have changed elsewhere while a ticket is open: the catalog, the cash day, the ticket's price and its customer.
import { readCatalog, showCatalog } from "../catalog/catalog-actions.ts";
import { readCustomer } from "../quick-actions/customer-actions.ts";
import { readPrice, showPrice } from "../ticket/quote.ts";
import { isOccupied, type TillState } from "./state.ts";
import { showFailure, type Till } from "./till.ts";

type News = Awaited<ReturnType<typeof readNews>>;

async function readNews(till: Till) {
  const { ticket, customer } = till.get();
  return Promise.all([
    readCatalog(till),
    readPrice(till),
    // Not everybody who sells may read customers.
    ticket.customerId ? readCustomer(till, ticket.customerId).catch(() => customer) : null,
  ]);
}

function showNews(till: Till, [catalog, price, customer]: News, before: TillState): void {
  showCatalog(till, catalog, before);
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
