/*
 * Takes in the goods of one order: a table with a quantity field per line, two buttons that fill
 * in all or nothing, and a confirm button. The entries are owned by the page and hold text by line
 * id; what a field shows is derived from the entry and from what the line still expects. A scanned
 * code does not change a quantity but moves the focus to the field of its line. On confirming, the
 * entries are read and checked, and the request is passed to the page, which sends it and reloads
 * the lists.
 */
import { ArrowLeft, PackageCheck } from "lucide-react";
import { useRef } from "react";
import type { Translate } from "../../../shared/translations/index.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../shell/errors.ts";
import { useFormFocus } from "../../shell/hooks/use-form-focus.ts";
import { unsavedChangesQuestion } from "../../shell/hooks/use-leave-guard.ts";
import {
  ActionBar,
  ask,
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  focusField,
  ItemName,
  QuantityInput,
  Section,
  StatusBadge,
} from "../../shell/kit/index.ts";
import { goToNextField } from "../../shell/next-field.ts";
import { leaveField, useStrayScan } from "../../shell/scanner/use-stray-scan.ts";
import { service } from "../../shell/service.ts";
import { type Purchase, type PurchaseLine, remainingQuantity } from "./purchase-rules.ts";
import { ZoneHead } from "./purchases-head.tsx";
import {
  areSameEntries,
  entryFault,
  entryOf,
  everythingArrived,
  lineOfCode,
  nothingArrived,
  type ReceiptEntries,
  readReceipt,
} from "./receipt.ts";

interface ReceiptZoneProps {
  /**
   * Undefined when no order is selected or the selected one is no longer in the loaded list. An
   * empty state is shown then.
   */
  purchase: Purchase | undefined;
  entries: ReceiptEntries;
  /**
   * Replaces the whole set, so a change of one line has to carry the other entries along.
   */
  onEntries: (entries: ReceiptEntries) => void;
  isSubmitting: boolean;
  /** Writes a failure into the page's error line; null clears it. */
  report: (error: unknown) => void;
  /**
   * Gets the request uncalled. The page starts it within its own action, which also catches a
   * faulty quantity found while the receipt is being read.
   */
  onSubmit: (send: () => Promise<Purchase>) => void;
  /** Asks first when something was entered. */
  onBack: () => void;
  /**
   * Leaves and drops the entries without a question, unlike onBack.
   */
  onCancel: () => void;
}

/** What is entered stays when the order is loaded again. */
export function ReceiptZone({ purchase, ...rest }: ReceiptZoneProps) {
  // The heading and the way back stay available even without an order.
  const { t } = useI18n();
  return (
    <>
      <ZoneHead
        step={t("purchases.workspace.step3")}
        title={t("purchases.receive.title")}
        description={t("purchases.receive.description")}
      >
        <Button variant="ghost" icon={ArrowLeft} onClick={rest.onBack}>
          {t("purchases.receive.back")}
        </Button>
      </ZoneHead>
      {purchase ? (
        <Receipt purchase={purchase} {...rest} />
      ) : (
        <Card heading={t("purchases.receive.panelTitle")}>
          <EmptyState icon={PackageCheck} title={t("purchases.receive.noneTitle")}>
            {t("purchases.receive.noneDescription")}
          </EmptyState>
        </Card>
      )}
    </>
  );
}

/**
 * A component of its own, so that the form focus and the listening for scans exist only while
 * there is an order to receive.
 */
function Receipt(props: ReceiptZoneProps & { purchase: Purchase }) {
  const { purchase, entries, onEntries, isSubmitting, report, onSubmit, onCancel } = props;
  const { t } = useI18n();
  const token = useToken();
  const card = useRef<HTMLElement>(null);
  useFormFocus(card);
  // Handles a code scanned on this page. The current field is left before anything else, and then
  // either the field of the line gets the focus or the reason for having none is reported.
  useStrayScan((code) => {
    const line = lineOfCode(purchase, code);
    leaveField();
    // A string is the key of a message, and anything else is the line that was found.
    if (typeof line !== "string") {
      report(null);
      // The quantity field carries the line id as its name, which is how it is found here. If the
      // name given to the field changes, the scan no longer reaches it.
      for (const quantity of document.getElementsByName(line.id)) focusField(quantity);
      return;
    }
    report(new TranslatedError(t(line)));
  });
  // Keeps the text as typed, even when it is not a valid number. The fault is worked out while
  // drawing and stops the receipt on confirming.
  const enter = (line: PurchaseLine, text: string) => onEntries({ ...entries, [line.id]: text });
  /** Asks before it replaces quantities that were counted, not those that the other button has filled in. */
  async function enterAll(filled: ReceiptEntries) {
    // Compares what the fields show, not what is stored. For lines that expect 4 and 2, the values
    // 4 and 2 or 0 and 0 are replaced without a question, even if they were typed by hand; 3 and 2
    // leads to one.
    const isFilled = [everythingArrived, nothingArrived(purchase)].some((all) =>
      areSameEntries(purchase, entries, all),
    );
    if (isFilled || (await ask(unsavedChangesQuestion(t)))) onEntries(filled);
  }
  // Reads the entries when it is called, not while drawing. Lines with 0 are left out of the
  // receipt, and an order with nothing outstanding or a receipt without any quantity throws
  // instead of being sent.
  const send = () => service.purchases.receive({ token, receipt: readReceipt(purchase, entries, t) });
  const title = t("purchases.receive.panelTitleReference", { reference: purchase.reference });
  return (
    <>
      <Card
        ref={card}
        flush
        heading={title}
        actions={<StatusBadge of="purchase" status={purchase.status} />}
        onKeyDown={(event) => goToNextField(event, leaveField)}
      >
        <Section
          eyebrow={t("purchases.receive.stockTitle")}
          heading={purchase.supplierName ?? t("purchases.supplier.missing")}
          actions={
            <>
              <Button variant="secondary" size="sm" onClick={() => enterAll(everythingArrived)}>
                {t("purchases.receive.allArrived")}
              </Button>
              <Button variant="secondary" size="sm" onClick={() => enterAll(nothingArrived(purchase))}>
                {t("purchases.receive.clear")}
              </Button>
            </>
          }
        >
          <DataTable
            label={title}
            columns={receiptColumns(t, entries, enter)}
            rows={purchase.items}
            getRowKey={({ id }) => id}
          />
        </Section>
      </Card>
      <ActionBar title={t("purchases.receive.physicalOnly")}>
        <Button variant="ghost" onClick={onCancel}>
          {t("purchases.receive.cancelEntry")}
        </Button>
        <Button icon={PackageCheck} loading={isSubmitting} onClick={() => onSubmit(send)}>
          {t("purchases.receive.confirm")}
        </Button>
      </ActionBar>
    </>
  );
}

/**
 * Built at each render, because the entry column needs the current entries for its values and
 * faults.
 */
const receiptColumns = (
  t: Translate,
  entries: ReceiptEntries,
  onEnter: (line: PurchaseLine, text: string) => void,
): Column<PurchaseLine>[] => [
  {
    key: "product",
    header: t("purchases.lines.product"),
    kind: "name",
    render: ({ productName }) => (
      <b>
        <ItemName>{productName}</ItemName>
      </b>
    ),
    below: { render: ({ sku, barcode }) => sku ?? barcode ?? t("purchases.receive.noCode") },
  },
  { key: "ordered", header: t("purchases.detail.ordered"), kind: "number", render: (line) => line.quantityOrdered },
  {
    key: "received",
    header: t("purchases.receive.alreadyReceived"),
    kind: "number",
    render: (line) => line.quantityReceived,
  },
  {
    key: "remaining",
    header: t("purchases.detail.remaining"),
    kind: "number",
    // Green at 0 and a warning above it. A line with more received than ordered also shows 0.
    render: (line) => (
      <Badge tone={remainingQuantity(line) > 0 ? "warning" : "success"}>{remainingQuantity(line)}</Badge>
    ),
  },
  {
    key: "entry",
    header: t("purchases.receive.toReceive"),
    kind: "number",
    // A line that expects nothing more is locked and shows 0, even if a quantity was typed before
    // the order was loaded again. The other fields start at the remaining quantity: 10 ordered and
    // 6 received gives 4.
    render: (line) => (
      <QuantityInput
        name={line.id}
        aria-label={t("purchases.receive.quantityAria", { product: line.productName })}
        zero="0"
        disabled={remainingQuantity(line) === 0}
        invalid={entryFault(line, entries, t) !== undefined}
        value={entryOf(line, entries)}
        onValue={(text) => onEnter(line, text)}
      />
    ),
    // The same check that marks the field as invalid supplies the text, so mark and message appear
    // together.
    error: (line) => entryFault(line, entries, t),
  },
];
