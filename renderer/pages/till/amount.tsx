import { useCurrency } from "../../shell/contexts/runtime-settings.tsx";
import { money } from "../../shell/format.ts";
import { Money } from "../../shell/kit/index.ts";

// Every amount at the till leads to one that somebody must match, so none of them hides its cents.

export function Amount({ cents, className }: { cents: number; className?: string }) {
  return <Money cents={cents} currency={useCurrency()} exact className={className} />;
}

/** For amounts inside a sentence. */
export function useAmountText(): (cents: number) => string {
  const currency = useCurrency();
  return (cents) => money(cents, currency, { exact: true });
}
