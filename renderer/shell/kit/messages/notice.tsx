import { CircleCheck, CircleX, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button } from "../actions/button.tsx";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";
import { normalizeBadgeTone, type Tone, type ToneName } from "./badge.tsx";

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
  /** Less padding, inside a card or a form. */
  slim?: boolean;
  /** Has screen readers announce it. An error always is an alert. */
  role?: "alert" | "status";
  className?: string;
  children?: ReactNode;
}

/** Stands above what it concerns and stays until that has changed. */
export function Notice({ tone = "info", icon, title, action, slim, role, className, children }: NoticeProps) {
  const shownTone = normalizeBadgeTone(tone);
  const NoticeIcon = icon ?? icons[shownTone];
  return (
    <div
      className={classNames("notice", shownTone, slim && "slim", className)}
      role={shownTone === "danger" ? "alert" : role}
    >
      <NoticeIcon className="icon" />
      <div>
        {title && <b>{title}</b>}
        {children}
      </div>
      {action}
    </div>
  );
}

interface ErrorLineProps extends Pick<NoticeProps, "action" | "slim" | "children"> {
  /** Offers to try again, as after a list that could not be loaded. */
  onRetry?: () => void;
}

/** The one error of a page or form; nothing without a text. */
export function ErrorLine({ children, action, slim, onRetry }: ErrorLineProps) {
  const { t } = useI18n();
  const retry = onRetry && (
    <Button type="button" variant="secondary" size="sm" onClick={() => onRetry()}>
      {t("common.actions.retry")}
    </Button>
  );
  return children ? (
    <Notice tone="danger" slim={slim} action={action ?? retry}>
      {children}
    </Notice>
  ) : null;
}

/** An icon on a round tint; without an icon of its own, that of its tone. */
export function Sign({ tone = "neutral", icon, size }: { tone?: Tone; icon?: Icon; size?: "lg" }) {
  const SignIcon = icon ?? icons[tone];
  return (
    <span className={classNames("sign", tone, size)}>
      <SignIcon className="icon" />
    </span>
  );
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
