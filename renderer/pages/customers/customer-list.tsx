/*
 * Lists customers as rows that can be pressed, each with a name, a contact line and a short
 * summary of activity, credit and points. The selection belongs to the parent: a press reports the
 * customer's id, and the row whose id equals selectedId is marked as current. During the first
 * load, or without customers, a text replaces the list.
 */
import { Users } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import { ActiveBadge, Badge, EmptyState, RecordRow, Records } from "../../shell/kit/index.ts";
import { customerDisplayName } from "./customer-identity.ts";
import { CustomerAvatar, MoneyOrMasked, NumberOrMasked } from "./customer-marks.tsx";
import type { CustomerRecord } from "./records.ts";

interface CustomerListProps {
  customers: readonly CustomerRecord[];
  isFirstLoad: boolean;
  selectedId: string | null;
  onSelect: (customerId: string) => void;
}

export function CustomerList({ customers, isFirstLoad, selectedId, onSelect }: CustomerListProps) {
  const { t } = useI18n();
  // Tested before the length, because an empty list during the first load doesn't yet mean that
  // there are no customers.
  if (isFirstLoad) return <p className="empty">{t("customers.list.loading")}</p>;
  if (customers.length === 0) {
    return (
      <EmptyState icon={Users} title={t("customers.list.emptyTitle")}>
        {t("customers.list.emptyDescription")}
      </EmptyState>
    );
  }
  return (
    <Records aria-label={t("customers.list.aria")}>
      {customers.map((customer) => (
        <RecordRow
          key={customer.id}
          className="inline"
          current={customer.id === selectedId}
          onPress={() => onSelect(customer.id)}
        >
          <CustomerAvatar customer={customer} />
          <CustomerLines customer={customer} />
        </RecordRow>
      ))}
    </Records>
  );
}

/**
 * Uses only inline elements, because the row around it is a button and may not hold blocks.
 */
function CustomerLines({ customer }: { customer: CustomerRecord }) {
  const { t } = useI18n();
  const { customerType, fullName, phone, email, lastActivityAt, creditBalanceCents } = customer;
  const name = customerDisplayName(customer, t);
  const isBusiness = customerType === "BUSINESS";
  // A business names its contact person here, and other customers show their type. Missing details
  // get a text of their own, so the line keeps its three parts: type, phone and "no email" for an
  // individual without an email.
  const contact = [
    isBusiness ? t("customers.list.contact", { name: fullName }) : t(`customers.type.${customerType}`),
    phone ?? t("customers.list.noPhone"),
    email ?? t("customers.list.noEmail"),
  ].join(" · ");
  // A null balance counts as zero only for the "due" mark. MoneyOrMasked still receives the null,
  // so it can show the balance as masked. The name and the contact line may be cut, so their full
  // text is repeated as a title.
  return (
    <span className="grow">
      <span className="row cut">
        <b className="cut" title={name}>
          {name}
        </b>
        {isBusiness && <Badge>{t("customers.list.professional")}</Badge>}
        <span className="push">
          <ActiveBadge isActive={customer.active} />
        </span>
      </span>
      <small className="cut" title={contact}>
        {contact}
      </small>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't stand inside a button */}
      <small className="wrap" role="group" aria-label={t("customers.list.summaryAria")}>
        <span>
          {t("customers.list.activity")} {dateTime(lastActivityAt)}
        </span>
        <span>
          {t("customers.list.credit")}{" "}
          <b>
            <MoneyOrMasked cents={creditBalanceCents} className={(creditBalanceCents ?? 0) > 0 ? "due" : undefined} />
          </b>
        </span>
        <span>
          {t("customers.list.points")}{" "}
          <b>
            <NumberOrMasked value={customer.loyaltyPoints} />
          </b>
        </span>
      </small>
    </span>
  );
}
