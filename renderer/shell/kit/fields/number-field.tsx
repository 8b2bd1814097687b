// Numbers are typed as text, which `typed-numbers.ts` reads: the browser's number field would turn "2,5" into 25.
import { useCurrency } from "../../contexts/runtime-settings.tsx";
import { currencySign } from "../../format.ts";
import { withoutCurrency } from "../../typed-numbers.ts";
import { classNames } from "../class-names.ts";
import { Field, type FieldProps } from "./field.tsx";
import { Input, type InputProps } from "./input.tsx";

interface InCurrency {
  /** The shop's currency unless another is given. */
  currency?: string;
}

/** An amount of money. It shows its currency, and what is typed after entering it replaces the old amount. */
export function AmountField({ currency, onValue, ...rest }: FieldProps & InCurrency) {
  return <Field {...useAmountProps(currency, onValue)} {...rest} />;
}

/** An `AmountField` without a label, for the cells of a table. It needs an `aria-label`. */
export function AmountInput({ currency, className, onValue, ...rest }: InputProps & InCurrency) {
  return <Input {...useAmountProps(currency, onValue)} {...rest} className={classNames("num", className)} />;
}

/** A whole number: a quantity, a threshold, a number of minutes. */
export function QuantityField(props: FieldProps) {
  return <Field {...quantityProps} {...props} />;
}

/** A `QuantityField` without a label, for the cells of a table. It needs an `aria-label`. */
export function QuantityInput({ className, ...rest }: InputProps) {
  return <Input {...quantityProps} {...rest} className={classNames("num", className)} />;
}

const quantityProps = { keyboard: "integer", selectsOnEntry: true } as const;

function useAmountProps(ownCurrency: string | undefined, onValue: InputProps["onValue"]) {
  const currency = useCurrency(ownCurrency);
  return {
    keyboard: "numeric",
    selectsOnEntry: true,
    unit: currencySign(currency),
    onValue: onValue && ((text: string, former: string) => onValue(withoutCurrency(text, currency), former)),
  } as const;
}
