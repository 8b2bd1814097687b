/*
 * Lays out the customers page: search and paged list on one side, the chosen customer's card on
 * the other, and at most one dialog above them. The filters drive usePagedList, whose rows go on
 * to useSelectedCustomer, which settles whose card is loaded. Changes made through the card or a
 * dialog end in reload, so that list and card are read again from the service. One failure is
 * shared by the page's actions, and it is cleared when the user searches, selects a customer or
 * opens a dialog.
 */
import { Plus, Users } from "lucide-react";
import { useRef, useState } from "react";
import { withWholeName } from "../../../shared/searchable.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessageIfAny } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { usePagedList } from "../../shell/hooks/use-paged-list.ts";
import {
  ask,
  Badge,
  Button,
  Card,
  classNames,
  EmptyState,
  ErrorLine,
  PageHead,
  Pager,
  pageRange,
} from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { CustomerCard, type CustomerTab } from "./customer-card.tsx";
import { CustomerDialog } from "./customer-dialog.tsx";
import { buildUpdatePayload, toForm } from "./customer-form.ts";
import { customerDisplayName, customerShortName } from "./customer-identity.ts";
import { CustomerList } from "./customer-list.tsx";
import { CustomerFigures, CustomerSearch, everyCustomer } from "./customer-search.tsx";
import styles from "./customers.module.css";
import { accountFigure, type CustomerDetail, type CustomerRecord } from "./records.ts";
import { SettlementDialog } from "./settlement-dialog.tsx";
import { useSelectedCustomer } from "./use-selected-customer.ts";

/**
 * A null customer opens the form for a new one. The settlement keeps the balance it was opened
 * with, for use while the card's data cannot supply a current one.
 */
type Dialog =
  | { kind: "form"; customer: CustomerRecord | null }
  | { kind: "settlement"; customer: CustomerRecord; balanceCents: number };

export function CustomersPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const failure = useFailure();
  const toggling = useAction(failure);
  const listColumn = useRef<HTMLDivElement>(null);
  // Held by the page and not by the card, so the chosen tab stays when another customer is
  // selected.
  const [tab, setTab] = useState<CustomerTab>("information");
  const [dialog, setDialog] = useState<Dialog | null>(null);

  // An empty query is sent as undefined, so the service gets no search text at all; the other
  // filters pass through unchanged.
  const list = usePagedList(
    everyCustomer,
    ({ query, ...others }) => service.customers.list({ token, ...others, query: query || undefined }),
    {
      typingRestMs: 180,
      onSearch() {
        // A new search makes the last action's message stale and may leave the column scrolled
        // past the new first row, so both are reset.
        failure.report(null);
        listColumn.current?.scrollTo({ top: 0 });
      },
    },
  );
  const { query, status } = list.filters;
  const named = withWholeName(list.items, query, customerShortName);
  // ALL becomes empty text, so an unfiltered list passes two empty strings, just as an unused
  // query does. "ann" with ACTIVE passes "ann" and "ACTIVE".
  const selected = useSelectedCustomer({ ...list, named }, [query, status.replace("ALL", "")]);

  function select(customerId: string) {
    failure.report(null);
    selected.select(customerId);
    // Selecting the open customer again leaves the id as it was, and an unchanged id starts no new
    // load. After a failed load this explicit reload makes a second press work as a retry.
    if (customerId === selected.id && selected.error) void selected.reload();
  }
  // The promise covers both reads, so whoever awaits it continues after card and list have been
  // refreshed.
  const reload = () => Promise.all([selected.reload(), list.reload()]);

  function open(opened: Dialog) {
    failure.report(null);
    // Each opening passes a new object, and close compares by that identity: even the same
    // customer opened twice counts as two dialogs.
    setDialog(opened);
  }
  // A save that outlives its dialog must not close the next one.
  const close = () => setDialog((now) => (now === dialog ? null : now));

  async function toggle(customer: CustomerRecord) {
    const { id: customerId, customerCode: code, active } = customer;
    const text = t("customers.confirmDeactivate", { name: customerDisplayName(customer, t), code });
    // Only deactivating asks first. A refusal returns before toggling.run, so nothing is sent and
    // no toast appears.
    if (active && !(await ask({ title: t("common.actions.deactivate"), text, tone: "danger" }))) return;
    async function activate() {
      // The update carries a whole profile, so it is built from a fresh read; the record on the
      // card may be older and would write back outdated fields.
      const current = await service.customers.getById({ token, customerId });
      const profile = buildUpdatePayload(toForm(current), false, t);
      // active comes after the spread so that it wins over any value the profile might hold.
      return service.customers.update({ token, customerId, customer: { ...profile, active: true } });
    }
    await toggling.run(
      async () => {
        // The reload waits for the service to accept the change; if the call throws, the reload is
        // skipped.
        await (active ? service.customers.deactivate({ token, customerId }) : activate());
        await reload();
      },
      { done: t(active ? "customers.toasts.deactivated" : "customers.toasts.activated", { code }) },
    );
  }

  const { total } = list;
  const { from, to } = pageRange(list.pager);
  // The list's error goes before the card's, and in the error line a failed action's text goes
  // before both.
  const loadError = list.error ?? selected.error;
  return (
    <main className="page fixed">
      <PageHead title={t("customers.page.title")} description={t("customers.page.description")}>
        <Button icon={Plus} disabled={!can("customers.create")} onClick={() => open({ kind: "form", customer: null })}>
          {t("customers.actions.new")}
        </Button>
      </PageHead>
      <CustomerSearch
        filters={list.filters}
        isLoading={list.isLoading && list.filters.query === list.shown.query}
        onType={(query) => list.type({ query })}
        onSearch={list.search}
      />
      <ErrorLine>{failure.text ?? errorMessageIfAny(loadError)}</ErrorLine>
      <div className={classNames("split", styles.halves)} hidden={list.isMissing}>
        <div ref={listColumn} className="stack">
          <CustomerFigures metrics={list.data?.metrics} />
          <Card
            flush
            heading={t("customers.list.title")}
            description={total > 0 && t("customers.list.range", { from, to, total })}
            actions={
              <Badge>{list.data ? t("customers.list.results", { count: total }) : t("tables.empty.loading")}</Badge>
            }
          >
            <CustomerList
              customers={list.items}
              isFirstLoad={list.isFirstLoad}
              selectedId={selected.id}
              onSelect={select}
            />
            {total > 0 && <Pager {...list.pager} />}
          </Card>
        </div>
        {selected.data ? (
          <CustomerCard
            detail={selected.data}
            tab={tab}
            isLoading={selected.isLoading}
            isToggling={toggling.isBusy}
            onTab={setTab}
            onEdit={(customer) => open({ kind: "form", customer })}
            onToggle={toggle}
            onSettle={(customer, balanceCents) => open({ kind: "settlement", customer, balanceCents })}
          />
        ) : (
          <NoCustomer isLoading={selected.isLoading} />
        )}
      </div>
      {dialog?.kind === "form" && (
        <CustomerDialog
          customer={dialog.customer}
          onClose={close}
          onSaved={(customerId) => {
            // For a new customer the changed id loads the card, and reload brings the row into the
            // list. After an edit of the open customer the id is the same, so it is reload that
            // refreshes the card.
            selected.select(customerId);
            void reload();
          }}
        />
      )}
      {dialog?.kind === "settlement" && (
        <SettlementDialog
          customer={dialog.customer}
          balanceCents={balanceOf(selected.data, dialog.customer) ?? dialog.balanceCents}
          onClose={close}
          onSettled={reload}
          onRefused={selected.reload}
        />
      )}
    </main>
  );
}

/** What the customer owes now; null while that is not known. */
const balanceOf = (detail: CustomerDetail | null, { id }: CustomerRecord): number | null =>
  detail?.customer.id === id ? accountFigure(detail, "creditBalanceCents") : null;

function NoCustomer({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n();
  return (
    <Card>
      {isLoading ? (
        <p className="empty">{t("customers.detail.loading")}</p>
      ) : (
        <EmptyState icon={Users} title={t("customers.detail.selectTitle")}>
          {t("customers.detail.selectDescription")}
        </EmptyState>
      )}
    </Card>
  );
}
