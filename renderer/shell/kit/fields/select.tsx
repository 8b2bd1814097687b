/*
 * Draws a native select in the look shared with `input.tsx` and hands over the chosen value as a
 * string, which for `NamedOptions` is the record's id.
 */
import type { ComponentProps } from "react";
import { type ControlLook, controlClass } from "./input.tsx";

export interface SelectProps extends Omit<ComponentProps<"select">, "size">, ControlLook {
  /**
   * Becomes the element's own `size` attribute, because `size` here belongs to the look.
   */
  nativeSize?: number;
  /** Receives the value of the chosen option. */
  onValue?: (value: string) => void;
}

export function Select({
  size,
  density,
  invalid,
  fullWidth,
  nativeSize,
  className,
  onValue,
  onChange,
  ...rest
}: SelectProps) {
  // `rest` comes first so that it cannot override these; a caller's `aria-invalid` still counts
  // when `invalid` is falsy.
  return (
    <select
      {...rest}
      className={controlClass({ size, density, fullWidth }, className)}
      size={nativeSize}
      aria-invalid={invalid || rest["aria-invalid"]}
      onChange={(event) => {
        onValue?.(event.target.value);
        onChange?.(event);
      }}
    />
  );
}

/** The options of a select that offers records by their names. */
export function NamedOptions({ of: records }: { of: readonly { id: string; name: string }[] }) {
  return records.map(({ id, name }) => (
    <option key={id} value={id}>
      {name}
    </option>
  ));
}
