/*
 * Draws the paged list of returns beside which a detail can be open. The card takes its rows,
 * errors, count and pager from `list`, and marks the row whose id is `selectedId`. It holds no
 * state: each row reports opening and cancelling through `actions`, and its receipt buttons use
 * the printing that the page hands down.
 */
import { RotateCcw } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { isForbidden } from "../../shell/errors.ts";
import { dateTime } from "../../shell/format.ts";
import type { usePagedList } from "../../shell/hooks/use-paged-list.ts";
import {
  Button,
  Card,
  EmptyState,
  ErrorLine,
  Money,
  NotAllowed,
  Pager,
  RecordRow,
  Records,
  Reference,
  RowActions,
  ScrollArea,
  Section,
  StatusBadge,
} from "../../shell/kit/index.ts";
import type { ReplyOf } from "../../shell/service.ts";
import { paymentMethodsLabel } from "../../shell/statuses.ts";
import type { ReturnListItem } from "./records.ts";
import { CancelReturnButton, ReceiptButtons, type ReturnActions } from "./return-actions.tsx";
import type { ReturnFilters } from "./return-filters.tsx";
import { returnCashierErrorMessage } from "./return-messages.ts";
import styles from "./returns.module.css";

interface ReturnHistoryProps {
  /**
   * The type is taken from the hook, so a change to what `usePagedList` returns shows up here when
   * types are checked.
   */
  list: ReturnType<typeof usePagedList<ReturnFilters, ReplyOf<"returns:list">>>;
  selectedId: string | null;
  actions: ReturnActions;
}

export function ReturnHistory({ list, selectedId, actions }: ReturnHistoryProps) {
  const { t } = useI18n();
  // The count waits for the first data, so that no number is shown before the service has
  // answered.
  const eyebrow = (
    <span className={styles.count}>
      <span className="cut">{t("returns.history.eyebrow")}</span>
      {list.data && <span>{t("returns.history.count", { count: list.total })}</span>}
    </span>
  );
  // A refusal for lack of permission gets its own notice, and other errors get a slim line.
  // Neither replaces the records: rows that `list.items` still holds are drawn below. The empty
  // state asks for `list.data` as well, because an empty `items` alone could also mean that
  // nothing has arrived yet. `list.shown` is turned into a string so that equal contents give an
  // equal value, even from a new object.
  return (
    <Card tone="subtle" className={styles.history} eyebrow={eyebrow} heading={t("returns.history.title")}>
      <ScrollArea shown={JSON.stringify(list.shown)}>
        {isForbidden(list.error) && <NotAllowed title={returnCashierErrorMessage(list.error, t)} />}
        {Boolean(list.error) && !isForbidden(list.error) && (
          <Section>
            <ErrorLine slim>{returnCashierErrorMessage(list.error, t)}</ErrorLine>
          </Section>
        )}
        {list.isFirstLoad && <p className="empty">{t("returns.history.loading")}</p>}
        {list.data && list.items.length === 0 && (
          <EmptyState icon={RotateCcw} title={t("returns.history.emptyTitle")}>
            {t("returns.history.emptyDescription")}
          </EmptyState>
        )}
        <Records aria-label={t("returns.history.eyebrow")}>
          {list.items.map((item) => (
            <ReturnRow key={item.id} item={item} isSelected={item.id === selectedId} actions={actions} />
          ))}
        </Records>
      </ScrollArea>
      <Pager {...list.pager} />
    </Card>
  );
}

/**
 * Shared by the buttons of a row so that they look alike. `icon` is named although it is
 * undefined: when spread, it overwrites an icon set earlier in the same props. `as const` keeps
 * the values as literal types instead of plain strings.
 */
const quiet = { variant: "ghost", size: "sm", icon: undefined } as const;

function ReturnRow({
  item,
  isSelected,
  actions,
}: {
  item: ReturnListItem;
  isSelected: boolean;
  actions: ReturnActions;
}) {
  const { t } = useI18n();
  // Used for the text and for its `title`, so that the full list can still be read where the line
  // is cut.
  const methods = paymentMethodsLabel(item.refundMethods, t);
  // Empty parts are dropped before joining, so a return without a customer name gives two parts
  // with one separator and no dangling " · " at the end.
  const contents = [
    t(`returns.type.${item.type}`),
    `${t("returns.columns.items")} ${item.itemsCount}`,
    item.customerName,
  ]
    .filter(Boolean)
    .join(" · ");
  // `isSelected` only marks the row. Opening the detail takes the button below, since the row
  // itself has no click handler.
  return (
    <RecordRow current={isSelected}>
      <div className="row">
        <b>
          <Money cents={item.refundAmountCents} />
        </b>
        <span className="cut grow soft" title={methods}>
          {methods}
        </span>
        <StatusBadge of="returnDocument" status={item.status} />
      </div>
      <Reference>{item.returnNumber}</Reference>
      <small>
        <Reference title={t("returns.columns.originalSale")}>{item.saleNumber}</Reference>
      </small>
      <small className="cut" title={contents}>
        {contents}
      </small>
      <small className="cut">{`${dateTime(item.createdAt)} · ${item.cashierName}`}</small>
      <RowActions>
        <Button {...quiet} onClick={() => actions.onOpen(item.id)}>
          {t("returns.actions.viewDetails")}
        </Button>
        <ReceiptButtons returnId={item.id} printing={actions.printing} previewLook={quiet} printLook={quiet}>
          {t("returns.actions.reprint")}
        </ReceiptButtons>
        <CancelReturnButton of={item} onCancel={actions.onCancel} />
      </RowActions>
    </RecordRow>
  );
}
