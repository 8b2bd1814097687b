import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import type { Icon } from "./icon.ts";

interface EmptyStateProps {
  /** What is missing, or what is being loaded. */
  title: ReactNode;
  icon?: Icon;
  /** A button, only where it solves it. */
  action?: ReactNode;
  className?: string;
  /** What to do about it. */
  children?: ReactNode;
}

export function EmptyState({ title, icon: StateIcon, action, className, children }: EmptyStateProps) {
  return (
    <div className={classNames("empty", className)}>
      {StateIcon && <StateIcon className="icon" />}
      <b>{title}</b>
      {children && <div>{children}</div>}
      {action}
    </div>
  );
}
