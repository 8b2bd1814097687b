import { useCurrency } from "../../contexts/runtime-settings.tsx";
import { moneyParts } from "../../format.ts";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";

interface MoneyProps {
  cents: number;
  /** The shop's currency unless another is given. */
  currency?: string;
  className?: string;
}

/** An amount whose currency is drawn smaller than its digits. The text stays whole for copying and for screen readers. */
export function Money({ cents, currency, className }: MoneyProps) {
  const parts = moneyParts(cents, useCurrency(currency));
  const digits = parts.filter((part) => !part.isCurrency).map((part) => part.value);
  // Its length lets the style sheets make a long amount fit where it stands.
  const style = cssVariables({ characters: digits.join("").trim().length });
  return (
    <span className={classNames("money", className)} style={style}>
      {parts.map((part) => (part.isCurrency ? <small key="currency">{part.value}</small> : part.value))}
    </span>
  );
}
