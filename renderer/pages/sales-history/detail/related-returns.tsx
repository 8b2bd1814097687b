/*
 * Lists the returns made from one sale, each with buttons to open it and to preview or print its
 * receipt. The returns are found by searching for the sale's reference and then narrowed down by
 * the sale's id. The card's body is either the table or a message for missing access, loading,
 * failure or an empty result. Failures of the list stay in this card, while those of printing and
 * previewing go to the page that passes in `failure` and `printing`.
 */
import { Printer } from "lucide-react";
import type { ReactNode } from "react";
import type { SaleDetail } from "../../../../shared/sales/sale-detail.ts";
import { storedKey, type Translate } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { dateTime } from "../../../shell/format.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import {
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  ErrorLine,
  Money,
  PageLink,
  Section,
} from "../../../shell/kit/index.ts";
import { PreviewButton, type ReceiptPrinting } from "../../../shell/receipts.tsx";
import { type ReplyOf, service } from "../../../shell/service.ts";
import { paymentMethodsLabel } from "../../../shell/statuses.ts";
import styles from "../sales-history.module.css";

/**
 * Taken from the reply of the list request, so a change of that reply shows up here as a type
 * error.
 */
type RelatedReturn = ReplyOf<"returns:list">["items"][number];

/**
 * Both the view button and the link in the first column use this path; the returns page reads the
 * `return` parameter and selects that return.
 */
const returnPath = (id: string) => `/returns?return=${encodeURIComponent(id)}`;

interface RelatedReturnsProps {
  sale: SaleDetail;
  /** The page's own: a failed print is told there, a failed list in this card. */
  failure: Failure;
  /**
   * Shared with the buttons for the sale's own receipt. Each job is started under the id of its
   * document, here that of the return.
   */
  printing: ReceiptPrinting;
}

export function RelatedReturns({ sale, failure, printing }: RelatedReturnsProps) {
  const { t } = useI18n();
  const token = useToken();
  const goTo = useGoTo();
  const canRead = useAuth().can("returns.read");
  // Without the read permission there is no request at all. The search takes one page of at most
  // 50 matches, and the filter below works on those. The request follows the sale's id, so new
  // data for the same sale, as after a cancellation, does not repeat it.
  const found = useLatest(
    canRead ? () => service.returns.listReturns({ token, query: sale.reference, page: 1, pageSize: 50 }) : null,
    [token, sale.id, canRead],
    { forgets: true },
  );
  // The search also matches references that only contain this one.
  const returns = found.data?.items.filter(({ saleId }) => saleId === sale.id) ?? [];

  const actionsOf = ({ id }: RelatedReturn) => (
    <div className="row">
      <Button variant="secondary" size="sm" onClick={() => goTo(returnPath(id))}>
        {t("common.actions.view")}
      </Button>
      <PreviewButton size="sm" failure={failure} onPreview={() => service.returns.previewReturnReceipt({ token, id })}>
        {t("sales.detail.previewReceipt")}
      </PreviewButton>
      <Button
        variant="secondary"
        size="sm"
        icon={Printer}
        {...printing(
          id,
          () => service.returns.printReturnReceipt({ token, id }),
          t("sales.detail.toasts.returnReceiptPrinted"),
        )}
      >
        {t("sales.detail.printReturn")}
      </Button>
    </div>
  );

  // The reason is part of the translation keys: "noRelatedReturn" gives
  // `sales.detail.noRelatedReturnTitle` and `sales.detail.noRelatedReturnDescription`. A new
  // reason needs both keys.
  const absent = (reason: "returnsAccessRequired" | "returnsLoading" | "noRelatedReturn") => (
    <EmptyState title={t(`sales.detail.${reason}Title`)}>{t(`sales.detail.${reason}Description`)}</EmptyState>
  );
  // The order matters. `returns` is also empty without access, while loading and after a failure,
  // so the message that there are no returns may come only after those three are ruled out.
  function content() {
    if (!canRead) return absent("returnsAccessRequired");
    if (found.isLoading) return absent("returnsLoading");
    if (found.error) {
      return (
        <Section>
          <ErrorLine onRetry={found.reload}>{errorMessage(found.error)}</ErrorLine>
        </Section>
      );
    }
    if (returns.length === 0) return absent("noRelatedReturn");
    return <DataTable dense columns={returnColumns(t, actionsOf)} rows={returns} getRowKey={({ id }) => id} />;
  }

  // Counts the filtered rows, not the matches of the search, and is 0 for as long as there is no
  // data.
  const count = returns.length;
  return (
    <Card
      flush
      heading={t("sales.detail.relatedReturns")}
      actions={
        <Badge tone={count > 0 ? "warning" : "neutral"}>{t("sales.detail.returnDocumentsCount", { count })}</Badge>
      }
    >
      {content()}
    </Card>
  );
}

/**
 * Built during rendering, since the headers depend on the language and the last column on the
 * caller's buttons. That is also why the constant may stand below the component that uses it.
 */
const returnColumns = (t: Translate, actionsOf: (row: RelatedReturn) => ReactNode): Column<RelatedReturn>[] => [
  {
    key: "return",
    header: t("tables.columns.return"),
    render: ({ id, returnNumber }) => (
      <PageLink className={styles.reference} to={returnPath(id)}>
        {returnNumber}
      </PageLink>
    ),
    below: { render: ({ createdAt }) => dateTime(createdAt) },
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // Only a cancelled return is shown as danger; any other status gets the success tone.
    render: ({ status }) => (
      <Badge tone={status === "CANCELLED" ? "danger" : "success"}>
        {t(storedKey("sales.detail.returnDocumentStatus", status, "ACTIVE"))}
      </Badge>
    ),
  },
  {
    key: "amount",
    header: t("tables.columns.amount"),
    kind: "number",
    render: (row) => <Money cents={row.refundAmountCents} />,
  },
  {
    key: "refund",
    header: t("tables.columns.refund"),
    kind: "name",
    render: ({ refundMethods }) => <div className="cut">{paymentMethodsLabel(refundMethods, t)}</div>,
    below: {
      header: t("tables.columns.type"),
      render: ({ type }) => t(storedKey("sales.detail.returnDocumentType", type, "PARTIAL")),
    },
  },
  {
    key: "items",
    header: t("tables.columns.items"),
    kind: "number",
    dispensable: true,
    render: ({ itemsCount }) => itemsCount,
  },
  { key: "actions", header: t("tables.columns.actions"), render: actionsOf },
];
