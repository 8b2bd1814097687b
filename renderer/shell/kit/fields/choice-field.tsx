import type { ComponentProps } from "react";
import { SelectField } from "./field.tsx";

interface ChoiceFieldProps<Value> extends Omit<ComponentProps<typeof SelectField>, "value" | "onValue" | "children"> {
  values: readonly Value[];
  labelOf: (value: Value) => string;
  value: Value;
  onValue: (value: Value) => void;
}

/** A `SelectField` over a list of values, which reports the chosen one with its type. */
export function ChoiceField<Value extends string | number>({
  values,
  labelOf,
  onValue,
  ...rest
}: ChoiceFieldProps<Value>) {
  return (
    <SelectField {...rest} onChange={(event) => onValue(values[event.target.selectedIndex] ?? rest.value)}>
      {values.map((value) => (
        <option key={value} value={value}>
          {labelOf(value)}
        </option>
      ))}
    </SelectField>
  );
}
