/*
 * Shows the customer of the ticket as a card, or a search field while there is none. Every choice
 * and removal goes through selectCustomer, and the changed ticket then swaps one view for the
 * other. Typing feeds a delayed search for suggestions, while Enter starts a lookup of its own and
 * doesn't wait for them. A scanned code that belongs to no customer is handed on to the article
 * scanner.
 */
import { UserRound } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { displayLocale } from "../../../shell/format.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Badge, Button, classNames, Reference, SearchField } from "../../../shell/kit/index.ts";
import { endsScan } from "../../../shell/scanner/scanner-enter-guard.tsx";
import { customerDisplayName, customerShortName } from "../../customers/customer-identity.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import { submitScannerValue } from "../scanner/scan-actions.ts";
import { lookUp, showFailure, type Till } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import {
  accountBalances,
  customerInitials,
  customerNamedBy,
  customerOptionLabel,
  onlyCustomerNamedBy,
} from "./customer.ts";
import { selectCustomer } from "./customer-actions.ts";
import styles from "./quick-actions.module.css";

/** The card shows as long as the ticket has a customer, also without a record: no sale goes to somebody unseen. */
export function CustomerPanel() {
  const hasCustomer = useTillValue((state) => state.ticket.customerId !== null);
  // This lives here because the card is gone by the time the search needs it. It starts as true,
  // so a ticket without a customer opens with the field in focus.
  const [wantsSearch, setWantsSearch] = useState(true);
  return hasCustomer ? <CustomerCard onRemoved={setWantsSearch} /> : <CustomerSearch autoFocus={wantsSearch} />;
}

/**
 * Until the record has loaded, or when loading failed, an icon takes the place of the initials.
 */
export function CustomerAvatar({ customer }: { customer: CustomerRecord | undefined }) {
  return (
    <span className="initials" aria-hidden="true">
      {customer ? customerInitials(customerShortName(customer), displayLocale()) : <UserRound className="icon" />}
    </span>
  );
}

function CustomerCard({ onRemoved }: { onRemoved: (wantsAnother: boolean) => void }) {
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const customer = useTillValue((state) => state.customer);
  const record = customer?.record;
  const { creditCents, points } = accountBalances(customer);
  const hidden = t("sales.posUi.hidden");
  // These are built without a record too, but shown only with one, so a balance isn't called
  // hidden while the customer is still loading.
  const details = [
    `${t("sales.posUi.quick.credit")} ${creditCents === null ? hidden : amountText(creditCents)}`,
    `${t("sales.posUi.quick.loyalty")} ${points === null ? hidden : t("sales.posUi.points", { count: points })}`,
  ];
  // The wish comes first because autoFocus counts only when the search mounts, which happens once
  // the customer is off the ticket. Change passes true and puts the cursor in the field, Remove
  // passes false and leaves it out.
  function remove(wantsAnother: boolean) {
    onRemoved(wantsAnother);
    selectCustomer(till, null);
  }
  return (
    <>
      <CustomerAvatar customer={record} />
      <div className={styles.customer}>
        <b className="cut">{record ? customerDisplayName(record, t) : t("sales.posUi.methodPanel.selectedCustomer")}</b>
        {record && <DetailLine customer={record} details={details} />}
      </div>
      {record?.active === false && <Badge tone="danger">{t("common.status.inactive")}</Badge>}
      <Button type="button" variant="secondary" size="sm" className="push" onClick={() => remove(true)}>
        {t("sales.posUi.quick.change")}
      </Button>
      <Button type="button" variant="danger" size="sm" onClick={() => remove(false)}>
        {t("sales.posUi.quick.remove")}
      </Button>
    </>
  );
}

/** The code comes last, since it is what gives way. */
function DetailLine({ customer, details }: { customer: CustomerRecord; details: readonly string[] }) {
  // The card passes the balances as details, a search result the telephone number if there is one.
  // Each text is its own key, so the details of one customer must differ.
  return (
    <span className={classNames("wrap small soft", styles.details)}>
      {details.map((detail) => (
        <span key={detail}>{detail}</span>
      ))}
      <Reference>{customer.customerCode}</Reference>
    </span>
  );
}

/**
 * Ties the field to its datalist, and is also how removeCustomerAndSearch finds the field in the
 * page.
 */
const suggestionsId = "sales-customer-options";

/** Takes the customer off the ticket, and goes to the search for another one. */
export function removeCustomerAndSearch(till: Till): void {
  // React has to render the search before the field can be found. Without flushSync the query
  // could run while the card is still there, and the optional call would skip the focus without a
  // word.
  flushSync(() => {
    till.set({ quickAction: "client" });
    selectCustomer(till, null);
  });
  document.querySelector<HTMLElement>(`[list=${suggestionsId}]`)?.focus();
}

function CustomerSearch({ autoFocus }: { autoFocus: boolean }) {
  const { t } = useI18n();
  const till = useTill();
  const mayCreate = useTillValue((state) => state.can("customers.create"));
  const [text, setText] = useState("");
  /** What the last scan has left in the field: nobody is sought by it. */
  const leftByScan = useRef<string>(null);
  const query = text.trim();
  // Up to eight customers become suggestions of the field, and the first three of them also show
  // as buttons.
  const search = () => till.service.customers.search({ token: till.token, query, limit: 8 });
  // The trimmed text is the dependency, so a space at either end leaves the query as it was.
  // Without a query, null takes the place of the search.
  const { data, error } = useLatest(query ? search : null, [query], { delayMs: 180 });
  const results = data ?? [];
  // Reporting a failure acts on the till, so it waits for an effect instead of happening while
  // React renders.
  useEffect(() => {
    if (error) showFailure(till, error);
  }, [till, error]);

  function type(typed: string) {
    // The browser reports a chosen suggestion as ordinary typing, so the text is compared with the
    // labels of the results. A complete customer code selects in the same way, without Enter. Only
    // customers of the latest results can match.
    const named = customerNamedBy(typed, results);
    if (named) selectCustomer(till, named);
    else setText(typed);
  }
  /** The customer to whom this code was given. Whoever may not read customers finds nobody, and scans articles only. */
  const findByCode = (customerCode: string) =>
    till.service.customers.getByCode({ token: till.token, customerCode }).then(
      (customer) => (customer.active ? [customer] : []),
      () => [],
    );
  /** Enter chooses the only customer whom the text names. A scan chooses one by their own code, or is the next article's. */
  async function takeText(field: HTMLInputElement, typed: string, isScanned: boolean) {
    // Remembered before the request, to tell afterwards whether the answer still belongs to the
    // same ticket.
    const { clientRequestId } = till.get().ticket;
    if (isScanned) leftByScan.current = typed;
    // Reads the field itself, since the text of this render is out of date after the request. If
    // "awa" was looked up and the field now says "kossou", somebody else is sought and the answer
    // is dropped. What a scan has left there doesn't count as a search.
    const isOtherSought = () => ![typed, leftByScan.current].includes(field.value.trim());
    try {
      // Two results are enough to know that a text is ambiguous. For a scan, a failed request and
      // an inactive customer both count as nobody found, so the code can still be an article's.
      const found = isScanned
        ? await findByCode(typed)
        : await till.service.customers.search({ token: till.token, query: typed, limit: 2 });
      const only = onlyCustomerNamedBy(typed, found);
      const { ticket } = till.get();
      // Meanwhile the next ticket may have begun, or somebody else may have been chosen or be sought.
      if (ticket.clientRequestId !== clientRequestId) return;
      // This comes before the check for a chosen customer, because an article belongs on the
      // ticket whether or not it has got a customer meanwhile. When the scanner doesn't take the
      // value, the text stays in the field.
      if (isScanned && found.length === 0) {
        if (!submitScannerValue(till, typed)) return;
        leftByScan.current = "";
        // The functional form compares the newest text, so anything typed during the lookup is
        // kept.
        setText((current) => (current.trim() === typed ? "" : current));
      } else if (ticket.customerId !== null || isOtherSought()) return;
      else if (only) selectCustomer(till, only);
      else if (found.length > 0) till.notify(t("sales.posUi.quick.noneChosen", { text: typed }), "bad");
      else till.notify(t("common.messages.noResults"), "bad");
    } catch (failure) {
      // Mostly the search of a typed text ends here, as findByCode turns its own refusals into an
      // empty result.
      showFailure(till, failure);
    }
  }
  return (
    <div className={styles.search} data-results-below={64}>
      <div className="row">
        <SearchField
          label={t("customers.search.label")}
          placeholder={t("customers.search.placeholder")}
          list={suggestionsId}
          autoFocus={autoFocus}
          value={text}
          onValue={type}
          onKeyDown={({ key, nativeEvent, currentTarget }) => {
            if (key !== "Enter" || query === "") return;
            // The field is taken out of the event beforehand, because React clears currentTarget
            // after the handler, while takeText still reads the field once its request is
            // answered.
            void lookUp(till, () => takeText(currentTarget, query, endsScan(nativeEvent)));
          }}
        />
        <datalist id={suggestionsId}>
          {results.map((customer) => (
            <option key={customer.id} value={customerOptionLabel(customer)} />
          ))}
        </datalist>
        {mayCreate && (
          <Button
            type="button"
            variant="secondary"
            size="sm"
            onClick={() => till.set({ dialog: { kind: "quickCustomer" } })}
          >
            {t("sales.posUi.quick.newCustomer")}
          </Button>
        )}
      </div>
      <div className={styles.results}>
        {results.slice(0, 3).map((customer) => (
          <button
            key={customer.id}
            type="button"
            className={styles.result}
            onClick={() => selectCustomer(till, customer)}
          >
            <b className="cut">{customerDisplayName(customer, t)}</b>
            <DetailLine customer={customer} details={customer.phone ? [customer.phone] : []} />
          </button>
        ))}
        {results.length === 0 && (
          <span className="row small soft">
            <UserRound className="icon" />
            {t("sales.posUi.quick.noCustomer")}
          </span>
        )}
      </div>
    </div>
  );
}
