import type { ComponentProps } from "react";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";

export interface ButtonProps extends ComponentProps<"button"> {
  variant?: "primary" | "secondary" | "ghost" | "warning" | "danger" | "success";
  size?: "sm" | "md" | "lg" | "xl";
  /** Shows a spinner and takes no press until the work is done. A button that has it counts a double press as one. */
  loading?: boolean;
  icon?: Icon;
  iconPosition?: "start" | "end";
  fullWidth?: boolean;
}

/** Inside a form it submits, unless its type is "button". Without children it is an icon that needs a title. */
export function Button({
  variant = "primary",
  size = "md",
  loading,
  icon: ButtonIcon,
  iconPosition = "start",
  fullWidth = false,
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  const isOnlyIcon = children === undefined || children === null;
  const startIcon = iconPosition === "start" && ButtonIcon && <ButtonIcon className="icon" />;
  return (
    <button
      aria-label={isOnlyIcon ? rest.title : undefined}
      {...rest}
      className={classNames(
        "button",
        variant,
        size,
        isOnlyIcon && "only-icon",
        fullWidth && "full",
        loading && "busy",
        className,
      )}
      disabled={disabled || loading}
      aria-busy={loading || (rest["aria-busy"] ?? loading)}
    >
      {loading ? <span className="spinner" aria-hidden="true" /> : startIcon}
      {children}
      {!loading && iconPosition === "end" && ButtonIcon && <ButtonIcon className="icon" />}
    </button>
  );
}
