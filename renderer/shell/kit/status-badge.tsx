/*
 * Both badges turn a raw value into a tone and a translated text. A status is looked up together
 * with its kind, for the tone and for the text alike, while the active flag chooses between two
 * fixed pairs.
 */
import { useI18n } from "../contexts/i18n.tsx";
import { type StatusKind, statusKey, statusTone } from "../statuses.ts";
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

/** Whether something is in use: a product, a supplier, a user. */
export function ActiveBadge({ isActive }: { isActive: boolean }) {
  const { t } = useI18n();
  return (
    <Badge tone={isActive ? "success" : "danger"}>
      {t(isActive ? "common.status.active" : "common.status.inactive")}
    </Badge>
  );
}
