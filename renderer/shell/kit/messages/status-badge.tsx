/*
 * Shows states as translated badges. For a status, its kind and value together choose both the
 * tone and the text key, so the two lookups must get the same pair; for use or disuse a boolean is
 * enough.
 */
import { useI18n } from "../../contexts/i18n.tsx";
import { type StatusKind, statusKey, statusTone } from "../../statuses.ts";
import { Badge } from "./badge.tsx";

/** `<StatusBadge of="sale" status={sale.status} />` */
export function StatusBadge({ of: kind, status, plain }: { of: StatusKind; status: string; plain?: boolean }) {
  const { t } = useI18n();
  return (
    <Badge tone={statusTone(kind, status)} plain={plain}>
      {t(statusKey(kind, status))}
    </Badge>
  );
}

interface ActiveBadgeProps {
  isActive: boolean;
  /**
   * Counts only while `isActive` is false; an active one is shown as "success".
   */
  inactiveTone?: "danger" | "warning";
  title?: string;
}

/** Whether something is in use: a product, a supplier, a user. */
export function ActiveBadge({ isActive, inactiveTone = "danger", title }: ActiveBadgeProps) {
  const { t } = useI18n();
  return (
    <Badge tone={isActive ? "success" : inactiveTone} title={title}>
      {t(isActive ? "common.status.active" : "common.status.inactive")}
    </Badge>
  );
}
