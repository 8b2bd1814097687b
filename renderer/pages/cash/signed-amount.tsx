// A change of the cash, or a difference in its count, carries a plus sign when it is above zero.
import { Amount } from "../../shell/amount.tsx";
import { money } from "../../shell/format.ts";

export function SignedAmount({ cents }: { cents: number }) {
  return (
    <span className="money">
      {plusSign(cents)}
      <Amount cents={cents} />
    </span>
  );
}

export const signedMoney = (cents: number, currency: string): string =>
  plusSign(cents) + money(cents, currency, { exact: true });

const plusSign = (cents: number) => (cents > 0 ? "+" : "");
