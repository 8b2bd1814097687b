/*
 * Shows one customer as a side card: a head with the name and badges, the tabs, the content of the
 * current tab and a footer to edit, activate or deactivate. The card keeps no state: the current
 * tab and the busy flags come in as props, and presses go out through callbacks. Permissions
 * decide which tabs and buttons are enabled, and where the history is missing a notice stands in
 * for it.
 */
import { Pencil } from "lucide-react";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import {
  ActiveBadge,
  Badge,
  Button,
  Card,
  classNames,
  Fact,
  Facts,
  ScrollArea,
  Section,
  Tabs,
} from "../../shell/kit/index.ts";
import { CreditTab, LoyaltyTab } from "./account-tabs.tsx";
import { customerDisplayName, splitCustomerName } from "./customer-identity.ts";
import { CustomerAvatar, CustomerCodeBadge } from "./customer-marks.tsx";
import styles from "./customers.module.css";
import { HistoryDenied } from "./history-rows.tsx";
import { PaymentsTab, ReturnsTab, SalesTab } from "./history-tabs.tsx";
import type { CustomerDetail, CustomerRecord } from "./records.ts";

/**
 * The order here is the order on screen. CustomerTab is derived from this list, so a new value
 * also needs a case in content() and a label under customers.detail.tabs.
 */
const tabs = ["information", "sales", "payments", "returns", "credit", "loyalty", "notes"] as const;
export type CustomerTab = (typeof tabs)[number];
/**
 * Only these tabs are disabled without the permission to view the history. Credit and loyalty stay
 * open because they have account figures to show even without movements.
 */
const historyTabs: readonly CustomerTab[] = ["sales", "payments", "returns"];

/** It reports the customer that it shows, so that nothing is ever done to one who was only selected. */
interface CustomerCardProps {
  detail: CustomerDetail;
  tab: CustomerTab;
  isLoading: boolean;
  isToggling: boolean;
  onTab: (tab: CustomerTab) => void;
  onEdit: (customer: CustomerRecord) => void;
  onToggle: (customer: CustomerRecord) => void;
  onSettle: (customer: CustomerRecord, balanceCents: number) => void;
}

export function CustomerCard({
  detail,
  tab,
  isLoading,
  isToggling,
  onTab,
  onEdit,
  onToggle,
  onSettle,
}: CustomerCardProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { customer, history } = detail;

  // The parent sets the tab, so a history tab can be current although it is disabled or its data
  // is absent. Each case that needs the history therefore checks for it and falls back to the
  // notice.
  function content() {
    switch (tab) {
      case "information":
        return <InformationTab detail={detail} />;
      case "sales":
        return history ? <SalesTab history={history} /> : <HistoryDenied of="history" />;
      case "payments":
        return history ? <PaymentsTab history={history} /> : <HistoryDenied of="payments" />;
      case "returns":
        return history ? <ReturnsTab history={history} /> : <HistoryDenied of="returns" />;
      case "credit":
        return <CreditTab detail={detail} isLoading={isLoading} onSettle={(cents) => onSettle(customer, cents)} />;
      case "loyalty":
        return <LoyaltyTab detail={detail} />;
      // Notes made only of blanks are trimmed to an empty text, which then gives way to the "no
      // notes" text just as null does.
      case "notes":
        return (
          <Section heading={t("customers.detail.tabs.notes")}>
            <p className="small lines-kept">{customer.notes?.trim() || t("customers.detail.empty.noNotes")}</p>
          </Section>
        );
    }
  }

  // Both footer buttons wait for the load to end, so that no action starts from a record that is
  // being read again. Deactivating needs customers.disable, whereas activating needs
  // customers.update, so a user may be able to do one and not the other. The key given to the
  // scroll area combines customer and tab, and so changes when either does.
  return (
    <Card as="aside" aria-label={customerDisplayName(customer, t)} aria-busy={isLoading}>
      <CustomerHead customer={customer} />
      <Tabs
        className={styles.tabs}
        label={t("customers.form.recordTitle")}
        choices={tabs.map((value) => ({
          value,
          label: t(`customers.detail.tabs.${value}`),
          disabled: historyTabs.includes(value) && !can("customers.history.view"),
        }))}
        value={tab}
        onValue={onTab}
      />
      <ScrollArea shown={`${customer.id} ${tab}`}>{content()}</ScrollArea>
      <Section as="footer">
        <div className="row">
          <Button
            variant="secondary"
            className="grow"
            icon={Pencil}
            disabled={!can("customers.update") || isLoading}
            onClick={() => onEdit(customer)}
          >
            {t("common.actions.edit")}
          </Button>
          <Button
            variant={customer.active ? "danger" : "success"}
            size="sm"
            loading={isToggling}
            disabled={!can(customer.active ? "customers.disable" : "customers.update") || isLoading}
            onClick={() => onToggle(customer)}
          >
            {t(customer.active ? "common.actions.deactivate" : "common.actions.activate")}
          </Button>
        </div>
      </Section>
    </Card>
  );
}

function CustomerHead({ customer }: { customer: CustomerRecord }) {
  const { t } = useI18n();
  const { customerType, companyName, fullName, district } = customer;
  const name = customerDisplayName(customer, t);
  // A business gets its contact's full name as a badge, other customers the company name if there
  // is one. The Set removes repeats, which matters because the text is also the React key: company
  // "Akwa" in district "Akwa" gives one such badge beside the type. Null and empty marks are
  // filtered out afterwards.
  const marks = [
    t(`customers.type.${customerType}`),
    customerType === "BUSINESS" ? fullName.trim() : companyName,
    district,
  ];
  return (
    <div className={classNames("banner", styles.head)}>
      <CustomerAvatar customer={customer} />
      <div className={classNames("grow", styles.names)}>
        <h2 className="cut" title={name}>
          {name}
        </h2>
        <p className={classNames("row", styles.marks)}>
          <CustomerCodeBadge code={customer.customerCode} />
          {[...new Set(marks)].filter(Boolean).map((mark) => (
            <Badge key={mark} className={styles.mark}>
              <span className="cut">{mark}</span>
            </Badge>
          ))}
        </p>
      </div>
      <ActiveBadge isActive={customer.active} />
    </div>
  );
}

/**
 * Takes the last activity from the history's summary when there is a history, and otherwise from
 * the record.
 */
function InformationTab({ detail: { customer, history } }: { detail: CustomerDetail }) {
  const { t } = useI18n();
  const { companyName, phone, email, address, district, city, country, landmark } = customer;
  // The record itself only knows the last sale.
  const { lastActivityAt } = history?.summary ?? customer;
  // Each name is also the last part of its label's key, and the order here is the order on screen.
  // Empty and null values are shown as a dash. A missing last activity is passed on without
  // formatting, so that it gets the dash too.
  const facts = {
    customerType: t(`customers.type.${customer.customerType}`),
    salutation: t(`customers.salutation.${customer.salutation}`),
    ...splitCustomerName(customer.fullName),
    ...{ companyName, phone, email, address, district, city, country, landmark },
    createdAt: dateTime(customer.createdAt),
    lastActivity: lastActivityAt && dateTime(lastActivityAt),
  };
  return (
    <Section heading={t("customers.detail.generalInformation")}>
      <Facts look="quiet" across={3}>
        {(Object.keys(facts) as (keyof typeof facts)[]).map((name) => (
          <Fact key={name} label={t(`customers.detail.labels.${name}`)}>
            {facts[name] || "-"}
          </Fact>
        ))}
      </Facts>
    </Section>
  );
}
