import { CircleCheck, CircleX, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { normalizeBadgeTone, type Tone, type ToneName } from "./badge.tsx";
import { classNames } from "./class-names.ts";
import type { Icon } from "./icon.ts";

const icons: Readonly<Record<Tone, Icon>> = {
  neutral: Info,
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleX,
};

interface NoticeProps {
  tone?: ToneName;
  icon?: Icon;
  title?: ReactNode;
  /** A small button that does something about it. */
  action?: ReactNode;
  className?: string;
  children?: ReactNode;
}

/** Stands above what it concerns and stays until that has changed. */
export function Notice({ tone = "info", icon, title, action, className, children }: NoticeProps) {
  const shownTone = normalizeBadgeTone(tone);
  const NoticeIcon = icon ?? icons[shownTone];
  return (
    <div className={classNames("notice", shownTone, className)} role={shownTone === "danger" ? "alert" : undefined}>
      <NoticeIcon className="icon" />
      <div>
        {title && <b>{title}</b>}
        {children}
      </div>
      {action}
    </div>
  );
}

/** The one error of a page or form; nothing without a text. */
export function ErrorLine({ children, action }: { children?: ReactNode; action?: ReactNode }) {
  return children ? (
    <Notice tone="danger" action={action}>
      {children}
    </Notice>
  ) : null;
}

/** One short notice of the stack at the edge of the window. */
export function Toast({ tone = "neutral", children }: { tone?: ToneName; children: ReactNode }) {
  const shownTone = normalizeBadgeTone(tone);
  const ToastIcon = icons[shownTone];
  return (
    <div className={classNames("toast", shownTone)}>
      <ToastIcon className="icon" />
      {children}
    </div>
  );
}
