import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../class-names.ts";

interface CheckProps extends Omit<ComponentProps<"input">, "type" | "size" | "onChange"> {
  /** "radio" for one of several choices that share a `name`. */
  type?: "checkbox" | "radio";
  label: ReactNode;
  /** One line under the label. */
  hint?: ReactNode;
  /** Some of what it stands for is chosen, but not all. */
  some?: boolean;
  /** Without a frame, in a row of a table or beside other controls. */
  bare?: boolean;
  onCheck?: (checked: boolean) => void;
}

export function Check({ type = "checkbox", label, hint, some = false, bare, className, onCheck, ...rest }: CheckProps) {
  return (
    <label className={classNames("check", bare && "bare", className)}>
      <input
        {...rest}
        type={type}
        ref={(box) => {
          if (box) box.indeterminate = some;
        }}
        onChange={(event) => onCheck?.(event.target.checked)}
      />
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
    </label>
  );
}

/** Turns something on or off at once; a `Check` waits for the form to be saved. */
export function Switch({ label, hint, className, onCheck, ...rest }: Omit<CheckProps, "type" | "some" | "bare">) {
  return (
    <label className={classNames("check switch", className)}>
      <span>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a checkbox tells its state itself */}
      <input {...rest} type="checkbox" role="switch" onChange={(event) => onCheck?.(event.target.checked)} />
    </label>
  );
}
