import { useCurrency } from "./contexts/runtime-settings.tsx";
import { money } from "./format.ts";
import { Money } from "./kit/index.ts";

// Amounts of sales, returns and credit lead to one that somebody must match, so none of them hides its cents.

export function Amount({ cents, className }: { cents: number; className?: string }) {
  return <Money cents={cents} currency={useCurrency()} exact className={className} />;
}

/** For amounts inside a sentence. */
export function useAmountText(): (cents: number) => string {
  const currency = useCurrency();
  return (cents) => money(cents, currency, { exact: true });
}
