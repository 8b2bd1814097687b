// The small pieces by which a customer is shown in the list, on the card and in the dialogs.

import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber, userInitials } from "../../shell/format.ts";
import { Money } from "../../shell/kit/index.ts";
import styles from "./customers.module.css";
import type { CustomerRecord } from "./records.ts";

export function CustomerAvatar({ customer }: { customer: CustomerRecord }) {
  return (
    <span className={styles.avatar} aria-hidden="true">
      {userInitials(customer.companyName || customer.fullName)}
    </span>
  );
}

export function CustomerCodeBadge({ code }: { code: string }) {
  const { t } = useI18n();
  const shown = code.trim().toUpperCase();
  return (
    <code
      className={styles.code}
      role="note"
      title={shown}
      aria-label={`${t("customers.detail.labels.customerCode")} ${shown}`}
    >
      {shown}
    </code>
  );
}

/** The service sends null for a figure that the user may not see. It must never read as 0. */
function Masked() {
  return <span className="soft">{useI18n().t("customers.form.masked")}</span>;
}

export function MoneyOrMasked({ cents, className }: { cents: number | null; className?: string }) {
  return cents === null ? <Masked /> : <Money cents={cents} className={className} />;
}

export function NumberOrMasked({ value, unit = "" }: { value: number | null; unit?: string }) {
  return value === null ? <Masked /> : formatNumber(value) + unit;
}
