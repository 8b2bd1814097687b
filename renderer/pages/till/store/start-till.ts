/*
 * Starts the till's watchers together and returns one function that ends them all. That function
 * also raises `scanEpoch`, so a look-up whose code was submitted earlier no longer counts when its
 * answer arrives.
 */
import { watchCatalogLoad } from "../catalog/catalog-actions.ts";
import { watchCompletedSale } from "../checkout/receipt-actions.ts";
import { watchCustomer } from "../quick-actions/customer-actions.ts";
import { watchAutosave } from "../recovery/draft-writer.ts";
import { watchAvailability } from "../recovery/listing.ts";
import { watchSuspendedTickets } from "../recovery/suspension-actions.ts";
import { watchQuote } from "../ticket/quote.ts";
import type { Till } from "./till.ts";

const watchers = [
  watchAvailability,
  watchCatalogLoad,
  watchQuote,
  watchCustomer,
  watchAutosave,
  watchCompletedSale,
  watchSuspendedTickets,
];

/** Keeps the till in step with the service while its page is shown. */
export function startTill(till: Till): () => void {
  // Each start returns its own stop, kept for the function below.
  const stops = watchers.map((start) => start(till));
  return () => {
    for (const stop of stops) stop();
    till.set({ scanEpoch: till.get().scanEpoch + 1 });
  };
}
