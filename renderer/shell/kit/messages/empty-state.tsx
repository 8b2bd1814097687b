import { Lock } from "lucide-react";
import type { ReactNode } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";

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

/** In the place of what the user's role may not read. Nothing has failed, so it does not look like an error. */
export function NotAllowed({ title, action, children }: { title?: string; action?: ReactNode; children?: string }) {
  const { t } = useI18n();
  return (
    <EmptyState icon={Lock} title={title ?? t("errors.FORBIDDEN")} action={action}>
      {children}
    </EmptyState>
  );
}
