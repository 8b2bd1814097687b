/*
 * Lets the cashier pick lines of the sale by scan, by typed code or by the stepper in a row.
 * Quantities, restock choices and reasons live in the draft of the flow: edits go through change,
 * as a function from the current draft to the next. The rows come from the preview, or from the
 * sale while there is none, but the stepper and the choices under a row read the draft, so they
 * need not wait for prices. A scan that is accepted leaves the line's id in a ref, which the
 * choices of that line take out once they have rendered, to scroll into view.
 */
import { ScanBarcode } from "lucide-react";
import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { hasGoneOn } from "../../../shell/hands.ts";
import {
  Button,
  Check,
  type Column,
  classNames,
  DataTable,
  ErrorLine,
  Input,
  ItemName,
  Money,
  SearchField,
  Section,
  Stepper,
  submitOnly,
} from "../../../shell/kit/index.ts";
import { goToNextField } from "../../../shell/next-field.ts";
import { useStrayScan } from "../../../shell/scanner/use-stray-scan.ts";
import { goToSearch } from "../../../shell/search-focus.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../../shell/window-events.ts";
import type { SaleForReturn } from "../records.ts";
import styles from "./flow.module.css";
import {
  type ItemDraft,
  newItem,
  type ReturnDraft,
  type SaleLine,
  scannedLine,
  withItem,
  withMore,
} from "./return-draft.ts";
import type { ReturnFlow } from "./use-return-flow.ts";

/**
 * The shape shared by priced lines and by lines made from the bare sale, so that one set of
 * columns can show both.
 */
interface ItemRow extends SaleLine {
  /**
   * In a priced row this is the quantity of the preview, which may lag behind the one in the
   * draft.
   */
  quantityToReturn: number;
  /**
   * Stays 0 in a row made from the sale, since only the preview brings prices.
   */
  lineTotalCents: number;
}

/** The table shows what the service has priced, and the quantities and choices as entered: their prices follow. */
export function ItemsStep({ flow, sale }: { flow: ReturnFlow; sale: SaleForReturn }) {
  const { t } = useI18n();
  const amountText = useAmountText();
  const scanField = useRef<HTMLInputElement>(null);
  // Emptied when a line is added, but kept after a refusal so that the code can be corrected.
  const [code, setCode] = useState("");
  const [scanError, setScanError] = useState<string | null>(null);
  /** The line that was scanned and has not come into view yet: a long sale has most of its lines out of sight. */
  const lineToShow = useRef<string | null>(null);
  const { draft, preview, change } = flow;
  // Stands in until there is a preview. A line without an entry and a line whose quantity is null
  // both count as 0 here.
  const unpricedRows = useMemo(
    () =>
      sale.items.map((line): ItemRow => {
        const quantityToReturn = draft.items[line.saleItemId]?.quantity ?? 0;
        return { ...line, quantityToReturn, lineTotalCents: 0 };
      }),
    [sale, draft.items],
  );

  // The form and the stray scan both end here. The result is either a line or the translation key
  // of a refusal, and the check for a string tells them apart.
  function add(scanned: string) {
    // Room for one more is judged by the draft of this render, while the change below works on the
    // draft it is handed. If another step came between, withItem still clamps: 2 + 1 of 2
    // returnable stays 2.
    const line = scannedLine(draft, sale, scanned);
    if (typeof line === "string") {
      setScanError(t(line));
      lineToShow.current = null;
      // The next scan replaces the refused code instead of adding to it.
      scanField.current?.select();
      // The error stands below the field, and a long sale may have been scrolled far from both.
      scanField.current?.scrollIntoView({ block: "nearest" });
      return;
    }
    // It stands above the lines, so it goes only with a scan: "+" must not move while it is pressed.
    setScanError(null);
    change((now) => withMore(now, line, 1));
    // Scrolling has to wait: the choices of a line first appear when the quantity in its row is
    // above 0, and with priced rows that takes a new preview.
    lineToShow.current = line.saleItemId;
    setCode("");
  }
  // The next article may be scanned while the quantity of the last one still has the focus.
  useStrayScan((scanned) => {
    // The keys would cover its line.
    emitWindowEvent(closeTouchKeyboardEvent);
    // What is typed next must not count for the last article.
    scanField.current?.focus({ preventScroll: true });
    // An accepted scan moves the view to its line and a refused one to the field, so the focus
    // above does not scroll by itself.
    add(scanned);
  });

  // Goes by the amount that is left, not by the quantities of the lines.
  const isAllBack = sale.returnableAmountCents <= 0;
  // A blank code is dropped here. Any other is passed on as typed, spaces included, and the lookup
  // deals with them.
  const scanForm = (
    <form className={classNames("row", styles.scan)} onSubmit={submitOnly(() => code.trim() && add(code))}>
      <SearchField
        ref={scanField}
        size="sm"
        icon={ScanBarcode}
        keyboard="code"
        waitsForScan
        autoFocus={!hasGoneOn()}
        label={t("returns.search.itemPlaceholder")}
        disabled={isAllBack}
        value={code}
        onValue={setCode}
      />
      <Button variant="secondary" size="sm" disabled={isAllBack}>
        {t("returns.actions.add")}
      </Button>
    </form>
  );
  // As soon as there is a preview its items replace the rows made from the sale. The choices hang
  // on the quantity of the row, so after a step from 0 to 1 the stepper can show 1 before they
  // appear.
  return (
    <Section
      step={t("returns.steps.step3")}
      heading={t("returns.steps.selectItems")}
      actions={scanForm}
      onKeyDown={(event) => goToNextField(event, goToSearch, ".stepper input")}
    >
      <ErrorLine slim>{scanError}</ErrorLine>
      <DataTable<ItemRow>
        dense
        columns={itemColumns(t, draft, change, amountText(sale.returnableAmountCents))}
        rows={preview?.items ?? unpricedRows}
        getRowKey={({ saleItemId }) => saleItemId}
        followUp={(row) =>
          row.quantityToReturn > 0 && (
            <LineChoices
              row={row}
              item={draft.items[row.saleItemId] ?? newItem}
              lineToShow={lineToShow}
              change={change}
            />
          )
        }
      />
    </Section>
  );
}

interface LineChoicesProps {
  row: ItemRow;
  item: ItemDraft;
  /**
   * One ref for the whole table: add writes it, and the line whose id it holds empties it.
   */
  lineToShow: RefObject<string | null>;
  change: ReturnFlow["change"];
}

function LineChoices({ row, item: { restock, reason }, lineToShow, change }: LineChoicesProps) {
  const { t } = useI18n();
  const choices = useRef<HTMLDivElement>(null);
  const product = row.productName;
  const reasonLabel = t("returns.items.reasonFor", { product });
  // Runs after every render, without a dependency list, because writing to a ref causes no render
  // and can't be watched. A line that is already open and is scanned again is found this way too.
  useEffect(() => {
    if (lineToShow.current !== row.saleItemId) return;
    // Without this, each letter typed into the reason would scroll the line into view again.
    lineToShow.current = null;
    choices.current?.scrollIntoView({ block: "nearest" });
  });
  // A service gets a text instead of the box, since withItem stores restock as false for it
  // whatever is asked.
  return (
    <div ref={choices} className={classNames("row", styles.line)}>
      {row.kind === "SERVICE" ? (
        <span className="soft">{t("services.noRestock")}</span>
      ) : (
        <Check
          bare
          label={t("returns.columns.restock")}
          aria-label={t("returns.items.restockProduct", { product })}
          checked={restock}
          onCheck={(checked) => change((now) => withItem(now, row, { restock: checked }))}
        />
      )}
      <span className="row grow">
        <b>{t("returns.columns.reason")}</b>
        <Input
          size="sm"
          keyboard="text"
          aria-label={reasonLabel}
          data-touch-label={reasonLabel}
          placeholder={t("returns.items.optional")}
          maxLength={300}
          value={reason}
          onValue={(text) => change((now) => withItem(now, row, { reason: text }))}
        />
      </span>
    </div>
  );
}

/**
 * Built anew on each render, because the stepper closes over the current draft.
 */
const itemColumns = (
  t: Translate,
  draft: ReturnDraft,
  change: ReturnFlow["change"],
  longestTotal: string,
): Column<ItemRow>[] => [
  {
    key: "product",
    header: t("returns.columns.product"),
    kind: "name",
    render: ({ productName }) => (
      <b>
        <ItemName>{productName}</ItemName>
      </b>
    ),
    below: {
      header: t("returns.columns.skuBarcode"),
      // Once the returnable column has been dropped, its number takes the place of the code, so
      // the limit of the stepper can still be read.
      render: ({ sku, barcode, quantityReturnable }, droppedKeys) =>
        droppedKeys.includes("returnable")
          ? `${t("returns.columns.returnable")} ${quantityReturnable}`
          : (sku ?? barcode ?? t("returns.detail.noCode")),
    },
  },
  {
    key: "sold",
    header: t("returns.columns.soldQuantity"),
    kind: "number",
    dispensable: true,
    render: (row) => row.quantitySold,
  },
  {
    key: "returned",
    header: t("returns.columns.alreadyReturned"),
    kind: "number",
    dispensable: true,
    render: (row) => row.quantityAlreadyReturned,
  },
  {
    key: "returnable",
    header: t("returns.columns.returnable"),
    kind: "number",
    dispensable: "late",
    render: (row) => row.quantityReturnable,
  },
  {
    key: "quantity",
    header: t("returns.columns.toReturn"),
    // The default of 0 is for a line without an entry. A null quantity passes through, so an
    // unreadable field is not turned into 0. With isFirst the line starts from newItem and loses
    // its old reason and restock choice; the typed quantity comes last in the spread and so wins
    // over the 0 of newItem.
    render(row) {
      const product = { product: row.productName };
      const { quantity = 0 } = draft.items[row.saleItemId] ?? {};
      return (
        <Stepper
          value={quantity}
          max={row.quantityReturnable}
          labels={{
            field: t("returns.items.quantityFor", product),
            less: t("returns.items.removeOne", product),
            more: t("returns.items.addOne", product),
          }}
          onValue={(typed, isFirst) =>
            change((now) => withItem(now, row, { ...(isFirst && newItem), quantity: typed }))
          }
          onStep={(step) => change((now) => withMore(now, row, step))}
        />
      );
    },
  },
  {
    key: "total",
    header: t("returns.columns.returnTotal"),
    kind: "number",
    longest: longestTotal,
    render: ({ quantityToReturn, lineTotalCents }) =>
      quantityToReturn > 0 ? (
        <b>
          <Money cents={lineTotalCents} />
        </b>
      ) : (
        <Money cents={lineTotalCents} className="soft" />
      ),
    below: {
      header: t("returns.columns.originalPrice"),
      render: (row) => <Money cents={row.unitPriceCents} />,
    },
  },
];
