import { moneyParts } from "../format.ts";
import { classNames } from "./class-names.ts";

interface MoneyProps {
  cents: number;
  currency: string;
  className?: string;
}

/** An amount whose digits win over its currency; the text stays whole for copying and for screen readers. */
export function Money({ cents, currency, className }: MoneyProps) {
  return (
    <span className={classNames("money", className)}>
      {moneyParts(cents, currency).map((part) =>
        part.isCurrency ? <small key="currency">{part.value}</small> : part.value,
      )}
    </span>
  );
}
