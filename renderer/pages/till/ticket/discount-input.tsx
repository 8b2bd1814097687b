import { useRef } from "react";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { currencySign } from "../../../shell/format.ts";
import { Input, Segmented } from "../../../shell/kit/index.ts";
import type { Discount } from "./discount.ts";

interface DiscountInputProps {
  id: string;
  discount: Discount;
  onChange: (discount: Discount) => void;
  /** What the field, the choice of mode and its two buttons are called. */
  labels: { field: string; mode: string; amount: string; percent: string };
  invalid: boolean;
  disabled?: boolean;
  autoFocus?: boolean;
}

/** A discount's text and whether it is an amount or a percentage. Whoever has chosen one of them types the number next. */
export function DiscountInput({ id, discount, onChange, labels, invalid, disabled, autoFocus }: DiscountInputProps) {
  const currency = useCurrency();
  const field = useRef<HTMLInputElement>(null);
  function choose(mode: Discount["mode"]) {
    onChange({ ...discount, mode });
    field.current?.focus({ preventScroll: true });
  }
  return (
    <>
      <Input
        ref={field}
        id={id}
        keyboard="numeric"
        selectsOnEntry
        className="num"
        placeholder={discount.mode === "PERCENT" ? "0" : "0.00"}
        data-touch-label={labels.field}
        data-touch-submit-on-close="true"
        invalid={invalid}
        disabled={disabled}
        autoFocus={autoFocus}
        value={discount.text}
        onValue={(text) => onChange({ ...discount, text })}
      />
      <Segmented
        label={labels.mode}
        choices={[
          { value: "AMOUNT", label: currencySign(currency), name: labels.amount },
          { value: "PERCENT", label: "%", name: labels.percent },
        ]}
        disabled={disabled}
        value={discount.mode}
        onValue={choose}
      />
    </>
  );
}
