/*
 * Shows the one return that the page has loaded, or says why there is none to show. The outer card
 * reads the state of the request and picks between an error with a retry, the return, a loading
 * text and an empty state. A loaded return then goes down to the content, which lays out facts,
 * items, refunds and reason in a scrolling part and keeps the buttons in a footer outside it. The
 * component requests nothing itself: retrying goes through `detail.reload`, and the buttons report
 * through `actions`.
 */
import { Plus, Printer, RotateCcw } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import type { Latest } from "../../shell/hooks/use-latest.ts";
import {
  Badge,
  Button,
  Card,
  EmptyState,
  ErrorLine,
  Fact,
  Facts,
  InlineRecord,
  ItemName,
  Money,
  Records,
  ScrollArea,
  Section,
  StatusBadge,
} from "../../shell/kit/index.ts";
import { paymentMethodLabel, paymentMethodsLabel } from "../../shell/statuses.ts";
import type { ReturnDetail } from "./records.ts";
import { CancelReturnButton, ReceiptButtons, type ReturnActions } from "./return-actions.tsx";
import { returnCashierErrorMessage } from "./return-messages.ts";

export function ReturnDetailCard({ detail, actions }: { detail: Latest<ReturnDetail>; actions: ReturnActions }) {
  const { t } = useI18n();
  // The heading and the status badge follow `shown` alone, so they stay if there is data beside an
  // error, although the body then shows the error.
  const { data: shown, error, isLoading } = detail;

  // The order of the tests matters. An error comes first and hides data that is still held. Data
  // comes before loading, so a return that is already there stays on screen while it is fetched
  // again, and only `aria-busy` tells of the request. The empty state is left for when there is no
  // error, no data and no request.
  function content() {
    if (error) {
      return (
        <Section>
          <ErrorLine onRetry={detail.reload}>{returnCashierErrorMessage(error, t)}</ErrorLine>
        </Section>
      );
    }
    if (shown) return <ReturnContent shown={shown} actions={actions} />;
    if (isLoading) return <p className="empty">{t("returns.detail.loadingDetail")}</p>;
    return (
      <EmptyState icon={RotateCcw} title={t("returns.detail.emptyTitle")}>
        {t("returns.detail.emptyDescription")}
      </EmptyState>
    );
  }

  return (
    <Card
      eyebrow={t("returns.detail.eyebrow")}
      heading={shown?.returnNumber ?? (error ? undefined : t("returns.detail.loading"))}
      actions={shown && <StatusBadge of="returnDocument" status={shown.status} />}
      aria-busy={isLoading}
    >
      {content()}
    </Card>
  );
}

/**
 * Rendered only with a loaded return, so the fields are read without a test for the return itself.
 * Missing values fall back one by one: no customer gives the counter customer, and a cash session
 * without a reference shows its id, or "-" if that is missing too. A refund line prefers its
 * reference to its note. These fallbacks use `??`, so an empty string would be shown as it is.
 */
function ReturnContent({ shown, actions }: { shown: ReturnDetail; actions: ReturnActions }) {
  const { t } = useI18n();
  return (
    <>
      <ScrollArea shown={shown.id}>
        <Section
          description={`${t("returns.detail.originalSale", { sale: shown.saleNumber })} · ${dateTime(shown.createdAt)}`}
        >
          <Facts look="quiet" close>
            <Fact label={t("returns.columns.client")}>
              {shown.customer?.name ?? t("returns.detail.counterCustomer")}
            </Fact>
            <Fact label={t("tables.columns.type")}>{t(`returns.type.${shown.type}`)}</Fact>
            <Fact label={t("returns.detail.refundedAmount")}>
              <Money cents={shown.refundAmountCents} />
            </Fact>
            <Fact label={t("returns.detail.returnedPromotions")}>
              <Money cents={shown.promotionReturnedCents} />
            </Fact>
            <Fact label={t("returns.detail.refund")}>{paymentMethodsLabel(shown.refundMethods, t)}</Fact>
            <Fact label={t("returns.columns.cashier")}>{shown.cashierName}</Fact>
            <Fact label={t("returns.detail.cashSession")}>
              {shown.cashSessionReference ?? shown.cashSessionId ?? "-"}
            </Fact>
          </Facts>
        </Section>
        <Section heading={t("returns.detail.returnedItems")} />
        <Records>
          {shown.items.map((item) => (
            <ReturnedItem key={item.id} item={item} />
          ))}
        </Records>
        <Section heading={t("returns.detail.refunds")} />
        <Records>
          {shown.refunds.map(({ id, method, reference, note, refundAmountCents }) => (
            <InlineRecord
              key={id}
              name={paymentMethodLabel(method, t)}
              detail={reference ?? note ?? t("returns.detail.noReference")}
            >
              <b>
                <Money cents={refundAmountCents} />
              </b>
            </InlineRecord>
          ))}
        </Records>
        <Section heading={t("returns.detail.reason")}>
          <p className="small lines-kept">{shown.reason}</p>
          {shown.note && <p className="small soft lines-kept">{shown.note}</p>}
        </Section>
      </ScrollArea>
      <footer>
        <ReceiptButtons
          returnId={shown.id}
          printing={actions.printing}
          printLook={{ variant: "secondary", icon: Printer }}
        >
          {t("returns.actions.reprint")}
        </ReceiptButtons>
        <CancelReturnButton of={shown} onCancel={actions.onCancel} />
        <Button className="push" icon={Plus} onClick={actions.onNew}>
          {t("returns.actions.new")}
        </Button>
      </footer>
    </>
  );
}

/**
 * One line of returned goods. The badge takes both its tone and its text from `restock`, so the
 * two have to change together.
 */
function ReturnedItem({ item }: { item: ReturnDetail["items"][number] }) {
  const { t } = useI18n();
  // The code is the SKU, else the barcode, else a text that there is none. The promotion amount is
  // held as a positive number of cents and the minus sign is written in the text before it; at 0
  // the whole part is left out, so that no "-0" appears.
  const detail = (
    <>
      {item.sku ?? item.barcode ?? t("returns.detail.noCode")} · x{item.quantity}
      {item.promotionAmountCents > 0 && (
        <>
          {` · ${t("returns.detail.promotion")} -`}
          <Money cents={item.promotionAmountCents} />
        </>
      )}
    </>
  );
  return (
    <InlineRecord name={<ItemName>{item.productName}</ItemName>} detail={detail}>
      <Badge tone={item.restock ? "success" : "warning"}>
        {t(item.restock ? "returns.detail.resellable" : "returns.detail.notResellable")}
      </Badge>
      <b>
        <Money cents={item.totalAmountCents} />
      </b>
    </InlineRecord>
  );
}
