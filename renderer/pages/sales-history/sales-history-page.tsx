/*
 * Shows the sales found by the current filters, with sums for the page in view. One paged list
 * holds the state: the search form, the pager and the refresh button act on it, and its filters
 * are turned into a request by listRequest. Headings, figures and the table follow the filters of
 * that list and not the unfinished draft of the search form. The table also receives these filters
 * as location state, so that the way back from a sale can start the list from them again.
 */
import { useRef } from "react";
import { type Location, useLocation } from "react-router";
import { sumCents } from "../../../shared/pricing/amounts.ts";
import { collectedCents, creditCents } from "../../../shared/sales/payments.ts";
import type { SaleListItem } from "../../../shared/sales/sale-detail.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { errorMessageIfAny } from "../../shell/errors.ts";
import { formatNumber } from "../../shell/format.ts";
import { type Paged, usePagedList } from "../../shell/hooks/use-paged-list.ts";
import {
  Badge,
  Card,
  ErrorLine,
  Figure,
  Figures,
  Money,
  PageHead,
  Pager,
  pageRange,
  RefreshButton,
} from "../../shell/kit/index.ts";
import { datePresetLabels } from "../../shell/period/period.ts";
import { service } from "../../shell/service.ts";
import {
  initialFilters,
  isTodayDefaultView,
  listRequest,
  listTitle,
  type SalesHistoryFilters,
} from "./history-filters.ts";
import { HistorySearch } from "./history-search.tsx";
import styles from "./sales-history.module.css";
import { SalesTable } from "./sales-table.tsx";

export function SalesHistoryPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const page = useRef<HTMLElement>(null);
  // After a look at one sale, its way back brings the search along.
  const here: Location<Paged<SalesHistoryFilters> | null> = useLocation();
  // The state of the location wins over the initial filters. It is typed as paged, so a return can
  // restore the page number as well as the filters.
  const list = usePagedList(
    here.state ?? initialFilters(),
    (search) => service.sales.list({ token, ...listRequest(search), page: search.page }),
    {
      onSearch: () => page.current?.scrollTo({ top: 0 }),
    },
  );
  const { total, shown } = list;
  // A search over all dates gives "searchResults" with the scope "globalSearch". Where the scope
  // is null, the card is described by the label of its period instead.
  const { heading, scope } = listTitle(shown);
  const { from, to } = pageRange(list.pager);

  // The toast depends on what the reload reports; an error of the list has its own line on the
  // page.
  async function refresh() {
    if (await list.reload()) notify(t("sales.history.toasts.refreshed"), "good");
  }

  // Recent sales are offered when today's unfiltered list has loaded and is empty; without the
  // loading check the offer could show before the answer. On a missing list the figures are
  // removed, while the card is only hidden and so stays mounted.
  return (
    <main ref={page} className="page">
      <PageHead title={t("sales.history.title")} description={t("sales.history.description")}>
        <RefreshButton loading={list.isLoading} onClick={refresh} />
      </PageHead>
      <HistorySearch
        first={shown}
        isLoading={list.isLoading}
        offersRecentSales={!list.isLoading && total === 0 && isTodayDefaultView(shown)}
        onApply={list.search}
      />
      <ErrorLine>{!can("sales.read") && t("sales.history.accessDenied")}</ErrorLine>
      <ErrorLine>{errorMessageIfAny(list.error)}</ErrorLine>
      {!list.isMissing && (
        <PageFigures sales={list.items} total={total} hasAllDates={["RECENT", "ALL"].includes(shown.datePreset)} />
      )}
      <Card
        flush
        hidden={list.isMissing}
        heading={t(`sales.history.headings.${heading}`)}
        description={t(scope ? `sales.history.scope.${scope}` : datePresetLabels[shown.datePreset])}
        actions={
          <Badge>{total === 0 ? t("sales.history.noSales") : t("tables.pagination.range", { from, to, total })}</Badge>
        }
      >
        <SalesTable sales={list.items} isLoading={list.isLoading} from={{ ...here, state: shown }} />
        <Pager {...list.pager} />
      </Card>
    </main>
  );
}

/**
 * Pairs a translation key with the amount to add up, in the order shown. Together with the number
 * of sales found they fill the five columns of the figures, so another pair needs a wider grid.
 */
const pageSums = [
  ["pageTotal", (sale: SaleListItem) => sale.totalCents],
  ["pagePaid", collectedCents],
  ["pageRemaining", (sale: SaleListItem) => sale.amountRemainingCents],
  ["pageReturned", (sale: SaleListItem) => sale.returnedAmountCents],
] as const;

interface PageFiguresProps {
  sales: readonly SaleListItem[];
  /** Of all pages; the sums are those of this page alone, without cancelled sales. */
  total: number;
  /**
   * True for "RECENT" as well, since those sales are not bound to one period either.
   */
  hasAllDates: boolean;
}

function PageFigures({ sales, total, hasAllDates }: PageFiguresProps) {
  const { t } = useI18n();
  // Sales of 1000, 500 and a cancelled 200 cents add up to 1500, though the cancelled one still
  // counts in the total found.
  const counted = sales.filter(({ status }) => status !== "CANCELLED");
  const onCreditCents = sumCents(counted.map(creditCents));
  const onCredit = onCreditCents > 0 && (
    <>
      {t("sales.paymentMethods.CUSTOMER_CREDIT")} <Money cents={onCreditCents} />
    </>
  );
  // Stays in the markup for other periods too; just its class changes.
  const note = <span className={hasAllDates ? undefined : styles.invisible}>{t("sales.history.allDatesSummary")}</span>;
  return (
    <Card>
      <Figures across={5} even>
        <Figure label={t("sales.history.found")} detail={note}>
          {formatNumber(total)}
        </Figure>
        {pageSums.map(([label, amountOf]) => (
          <Figure key={label} label={t(`sales.history.${label}`)} detail={label === "pagePaid" && onCredit}>
            <Money cents={sumCents(counted.map(amountOf))} />
          </Figure>
        ))}
      </Figures>
    </Card>
  );
}
