/*
 * Loads one sale by the id in the address and lays out its facts, articles, totals, returns,
 * payments, promotions and taxes. Until the sale is there, the page shows a loading message, or
 * the error with a button back. One `failure` serves the loading, the receipts of the sale and
 * those of its returns, so their messages appear in the same line. A cancellation puts the sale
 * from the reply into the loaded data, and the parts that take `sale` render again from it.
 */
import { ArrowLeft, ReceiptText } from "lucide-react";
import { useState } from "react";
import { type Location, useLocation, useParams } from "react-router";
import { creditCents, handedOverCents } from "../../../../shared/sales/payments.ts";
import type { SaleDetail } from "../../../../shared/sales/sale-detail.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import {
  Button,
  Card,
  classNames,
  EmptyState,
  ErrorLine,
  Fact,
  Facts,
  Money,
  PageHead,
  StatusBadge,
} from "../../../shell/kit/index.ts";
import { useReceiptPrinting } from "../../../shell/receipts.tsx";
import { service } from "../../../shell/service.ts";
import { shownSaleStatus } from "../../../shell/statuses.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import styles from "../sales-history.module.css";
import { CancelSaleDialog } from "./cancel-sale-dialog.tsx";
import { RelatedReturns } from "./related-returns.tsx";
import { SaleActions } from "./sale-actions.tsx";
import { PromotionsAndTaxes, SaleTotals } from "./sale-sums.tsx";
import { SalePayments, SoldProducts } from "./sale-tables.tsx";

export function SaleDetailPage() {
  const { id = "" } = useParams();
  // Another sale gets another page, so that no late reply or open dialog of the former one can act under its address.
  return <SalePage key={id} id={id} />;
}

/**
 * Relies on being mounted anew for each id: the open dialog, the failure and the printing state
 * are never reset here when the id changes.
 */
function SalePage({ id }: { id: string }) {
  const { t } = useI18n();
  const token = useToken();
  const goTo = useGoTo();
  // `setData` lets the cancel dialog replace the sale without a second request.
  const { data: sale, error, setData } = useLatest(() => service.sales.get({ token, id }), [token, id]);
  // Starts from the loading error, while printing and previewing report to the same object.
  const failure = useFailure(error);
  const printing = useReceiptPrinting(failure);
  const [isCancelOpen, setCancelOpen] = useState(false);

  /** The customer's card or the search in which the sale was opened. A return that was made from it passes this on. */
  const from: Location | null = useLocation().state;
  // Opened directly by its address, the page has no origin: `from` is null and the label names the
  // history, which is also where `goBack` then leads.
  const backLabel = t(from?.pathname === "/customers" ? "common.actions.back" : "sales.detail.backToHistory");
  // Gives the former page its own state back along with its address. Without that, a page that was
  // itself opened from elsewhere would lose its origin.
  const goBack = () => goTo(from ?? "/sales/history", { state: from?.state });

  // Clears the message of an earlier failed print or preview. The dialog has a failure of its own,
  // so the old one would otherwise stay on the page behind it.
  function openCancel() {
    failure.report(null);
    setCancelOpen(true);
  }

  // Only a sale that never arrived leads here. Once there is one, a later failure shows above the
  // content and does not replace it.
  if (!sale) {
    return (
      <main className="page">
        <ErrorLine>{failure.text}</ErrorLine>
        {error ? (
          <div>
            <Button variant="secondary" onClick={goBack}>
              {backLabel}
            </Button>
          </div>
        ) : (
          <EmptyState icon={ReceiptText} title={t("sales.detail.loadingTitle")}>
            {t("sales.detail.loadingDescription")}
          </EmptyState>
        )}
      </main>
    );
  }
  // Date, cashier and register, joined with dots under the title. A sale without a register name
  // gets the translated default.
  const subtitle = [
    dateTime(sale.createdAt),
    sale.cashierName,
    storedWords(sale.registerName ?? t("sales.detail.defaultRegister")),
  ];
  return (
    <main className="page">
      <PageHead
        eyebrow={t("sales.detail.eyebrow")}
        start={<Button variant="ghost" icon={ArrowLeft} title={backLabel} onClick={goBack} />}
        title={<span className="cut">{sale.reference}</span>}
        description={subtitle.join(" · ")}
      >
        <SaleActions sale={sale} failure={failure} printing={printing} onCancel={openCancel} />
      </PageHead>
      <ErrorLine>{failure.text}</ErrorLine>
      <SaleFacts sale={sale} />
      <div className={classNames("with-aside", styles.aside)}>
        <SoldProducts items={sale.items} />
        <SaleTotals sale={sale} />
      </div>
      <RelatedReturns sale={sale} failure={failure} printing={printing} />
      <SalePayments sale={sale} />
      <PromotionsAndTaxes sale={sale} />
      {isCancelOpen && <CancelSaleDialog sale={sale} onCancelled={setData} onClose={() => setCancelOpen(false)} />}
    </main>
  );
}

/**
 * Sums up the sale in one card. Equal notes are shown once: payments with the notes null, "gift"
 * and "gift" give the single text "gift", and different notes are joined with a dot. Without notes
 * their row is left out.
 */
function SaleFacts({ sale }: { sale: SaleDetail }) {
  const { t } = useI18n();
  // The shown status depends on the payment methods as well as on the stored status, so both go
  // into `shownSaleStatus`.
  const methods = sale.payments.map(({ method }) => method);
  // Each payment has the note of the ticket. In older sales, it is the note as it was when the payment was taken.
  const notes = new Set(sale.payments.flatMap(({ note }) => note ?? []));
  return (
    <Card>
      <Facts close>
        <Fact label={t("tables.columns.status")}>
          <StatusBadge of="sale" status={shownSaleStatus(sale.status, methods)} />
        </Fact>
        <Fact label={t("tables.columns.return")}>
          <StatusBadge of="saleReturn" status={sale.returnStatus} />
        </Fact>
        <Fact label={t("sales.customer")}>{sale.customerName ?? t("sales.counterCustomer")}</Fact>
        <Fact label={t("tables.columns.cashSession")}>{sale.cashSessionReference ?? sale.cashSessionId ?? "-"}</Fact>
        <Fact label={t("sales.total")}>
          <Money cents={sale.totalCents} />
        </Fact>
        <Fact label={t("tables.columns.paid")}>
          <Money cents={handedOverCents(sale)} />
        </Fact>
        {creditCents(sale) > 0 && (
          <Fact label={t("sales.paymentMethods.CUSTOMER_CREDIT")}>
            <Money cents={creditCents(sale)} />
          </Fact>
        )}
        <Fact label={t("sales.remaining")}>
          <Money cents={sale.amountRemainingCents} className={sale.amountRemainingCents > 0 ? "watch" : undefined} />
        </Fact>
        <Fact label={t("sales.changeDue")}>
          <Money cents={sale.changeAmountCents} />
        </Fact>
      </Facts>
      {notes.size > 0 && (
        <Facts wraps>
          <Fact label={t("tables.columns.note")}>{[...notes].join(" · ")}</Fact>
        </Facts>
      )}
    </Card>
  );
}
