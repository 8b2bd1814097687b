// Cash is counted to the cent, so these screens never round an amount.
import { useCurrency } from "../../shell/contexts/runtime-settings.tsx";
import { money } from "../../shell/format.ts";
import { Money } from "../../shell/kit/index.ts";

interface CashAmountProps {
  cents: number;
  /** For a change or a difference: above zero it carries a plus sign. */
  signed?: boolean;
  className?: string;
}

export function CashAmount({ cents, signed = false, className }: CashAmountProps) {
  return (
    <span className={className}>
      {signed && plusSign(cents)}
      <Money exact cents={cents} currency={useCurrency()} />
    </span>
  );
}

export const signedMoney = (cents: number, currency: string): string =>
  plusSign(cents) + money(cents, currency, { exact: true });

const plusSign = (cents: number) => (cents > 0 ? "+" : "");
