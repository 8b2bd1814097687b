import { useCurrency } from "./contexts/runtime-settings.tsx";
import { money, plusSign } from "./format.ts";
import { Money } from "./kit/index.ts";

/** For amounts inside a sentence. */
export function useAmountText(): (cents: number) => string {
  const currency = useCurrency();
  return (cents) => money(cents, currency);
}

/** A change of a balance, or a difference in a count, carries a plus sign when it is above zero. */
export function SignedAmount({ cents }: { cents: number }) {
  return (
    <span className="money">
      {plusSign(cents)}
      <Money cents={cents} />
    </span>
  );
}

export const signedMoney = (cents: number, currency: string): string => plusSign(cents) + money(cents, currency);
