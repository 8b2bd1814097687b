/*
 * Draws the ticket as a table, one row per line, with the service's totals and promotions where
 * the quote has them and amounts reckoned here where it doesn't. TicketTable reads the lines, the
 * quote and the keys of the selected, added and edited line from the till, and boils them down to
 * plain values for the memoized TicketRow. A row writes back only the selection and, through
 * openLineEditor, the dialog; it changes no quantity or discount itself.
 */
import { Pencil, ScanBarcode } from "lucide-react";
import { memo, useEffect, useMemo, useRef } from "react";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  Badge,
  Button,
  Card,
  classNames,
  cssVariables,
  EmptyState,
  ItemName,
  Money,
} from "../../../shell/kit/index.ts";
import { statusTone } from "../../../shell/statuses.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { isService, type Sellable, stockStatusOf } from "./sellable.ts";
import { SellableImage } from "./sellable-image.tsx";
import { grossCents, lineDiscountCents, type TicketLine } from "./ticket.ts";
import { openLineEditor } from "./ticket-actions.ts";
import styles from "./ticket-table.module.css";
import { quoteLineKey } from "./totals.ts";

/**
 * The keys end up in data-column, the values complete the translation key. Their order is that of
 * the header cells, so it must match the order of the cells in TicketRow.
 */
const columns = {
  product: "product",
  discount: "discount",
  price: "price",
  quantity: "quantityShort",
  total: "total",
  action: "action",
} as const;

export function TicketTable() {
  const { t } = useI18n();
  const amountText = useAmountText();
  const lines = useTillValue((state) => state.ticket.lines);
  const quote = useTillValue((state) => state.quote);
  const selectedKey = useTillValue((state) => state.selectedKey);
  const addedKey = useTillValue((state) => state.addedKey);
  const editingKey = useTillValue(({ dialog }) => (dialog?.kind === "line" ? dialog.key : null));
  const openPanel = useTillValue((state) => state.quickAction);
  const table = useRef<HTMLTableElement>(null);
  // Empty while there is no quote or the service gave no price; each line then falls back on its
  // own amount.
  const pricedLines = useMemo(() => new Map(quote?.pricing?.items.map((item) => [item.lineKey, item])), [quote]);

  // The 0 keeps an empty list from giving -Infinity.
  const longest = (amounts: number[]) => amountText(Math.max(0, ...amounts)).length;
  // A share of the ticket's discount makes a total smaller, but may give it decimals.
  const totalsWithCents = quote?.pricing?.items
    .map((item) => item.finalSubtotalBeforeTaxCents)
    .filter((cents) => cents % 100);
  // The total column must fit the amounts before discount as well as quoted totals with cents. A
  // line of 1000 with a share of 50 ends at 950, and 950 % 100 is 50, so it is measured too; a
  // total of 900 is left out.
  const columnWidths = cssVariables({
    "number-characters": String(lines.length).length,
    "price-characters": longest(lines.map((line) => line.sellable.priceCents)),
    "total-characters": Math.max(longest(lines.map(grossCents)), longest(totalsWithCents ?? [])),
  });

  // A panel takes its room from the table.
  useEffect(() => {
    // Scrolls when a panel opens or replaces another, not when it closes. It finds the row by the
    // aria-selected that TicketRow sets. An empty ticket has no table, so the ref may be null.
    if (openPanel) table.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  }, [openPanel]);

  function row(line: TicketLine, index: number) {
    const { key } = line.sellable;
    // The key depends on the line's position too, so the index must be the one in ticket.lines.
    const priced = pricedLines.get(quoteLineKey(line, index));
    // Joined to one string below, because memo would take a new array for a change on every
    // render.
    const promotions = priced?.appliedPromotions.map(
      ({ promotionName, discountAmountCents }) => `${promotionName} · -${amountText(discountAmountCents)}`,
    );
    // Without a quoted total, 3 units at 250 with a discount of 100 show 650. The flags are
    // booleans rather than the till's keys, so moving the selection changes the props of two rows
    // only.
    return (
      <TicketRow
        key={key}
        line={line}
        number={index + 1}
        totalCents={priced?.finalSubtotalBeforeTaxCents ?? grossCents(line) - lineDiscountCents(line)}
        promotions={promotions?.join(" · ") ?? ""}
        isSelected={key === selectedKey}
        isAdded={key === addedKey}
        isEditing={key === editingKey}
      />
    );
  }

  return (
    <Card className={styles.ticket} aria-label={t("sales.cart")}>
      {lines.length === 0 ? (
        <EmptyState icon={ScanBarcode} title={t("sales.posUi.cart.empty")} className={styles.empty} />
      ) : (
        <table ref={table} className={styles.table} style={columnWidths}>
          <thead>
            <tr>
              <th data-column="number">#</th>
              {Object.entries(columns).map(([column, head]) => (
                <th key={column} data-column={column}>
                  {t(`sales.posUi.cart.${head}`)}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>{lines.map(row)}</tbody>
        </table>
      )}
    </Card>
  );
}

interface TicketRowProps {
  /**
   * withLineChanged keeps the object of each line it doesn't touch, and so does atPrice. Copying
   * them all would make every row draw again.
   */
  line: TicketLine;
  number: number;
  totalCents: number;
  promotions: string;
  isSelected: boolean;
  isAdded: boolean;
  isEditing: boolean;
}

// Takes only values that stay equal while its line does, so a scan draws two rows and not the whole ticket.
const TicketRow = memo(function TicketRow(props: TicketRowProps) {
  const { line, number, totalCents, promotions, isSelected, isAdded, isEditing } = props;
  const { sellable, quantity } = line;
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const row = useRef<HTMLTableRowElement>(null);
  // Capped at the line's amount, so it may be less than the discount stored on the line.
  const discountCents = lineDiscountCents(line);
  // The cell stays blank without a discount, so its label has to say so.
  const discountLabel =
    discountCents > 0
      ? t("sales.posUi.cart.discountAria", { discount: `-${amountText(discountCents)}` })
      : t("sales.posUi.cart.noDiscount");

  useEffect(() => {
    // Quantity is a dependency so that another unit of the line already selected brings its row
    // back into view.
    if (isSelected && quantity > 0) row.current?.scrollIntoView({ block: "nearest" });
  }, [isSelected, quantity]);

  // A click on the row selects it whatever else is open, whereas openLineEditor does nothing while
  // the till is occupied.
  return (
    <tr
      ref={row}
      aria-selected={isSelected}
      className={classNames(styles.row, isAdded && styles.added)}
      onClick={() => till.set({ selectedKey: sellable.key })}
    >
      <td className="soft" data-column="number">
        {number}
      </td>
      <td data-column="product">
        <div className={styles.product}>
          <SellableImage sellable={sellable} />
          <div>
            <b>
              <ItemName>{sellable.name}</ItemName>
            </b>
            <LineDetails sellable={sellable} promotions={promotions} />
          </div>
        </div>
      </td>
      <td aria-label={discountLabel}>
        {discountCents > 0 && <Money cents={-discountCents} className={classNames(styles.off, styles.beforeTotal)} />}
      </td>
      <td data-column="price">
        <Money cents={sellable.priceCents} className={styles.beforeTotal} />
      </td>
      <td data-column="quantity" aria-label={t("sales.posUi.cart.quantityAria", { quantity })}>
        <span className={styles.quantity}>{quantity}</span>
      </td>
      <td data-column="total">
        <Money cents={totalCents} className={styles.sum} />
      </td>
      <td data-column="action">
        <Button
          type="button"
          variant="secondary"
          icon={Pencil}
          title={t("sales.posUi.cart.adjustTitle")}
          aria-label={t("sales.posUi.cart.adjustAria", { product: sellable.name })}
          aria-pressed={isEditing}
          onClick={() => openLineEditor(till, sellable.key)}
        />
      </td>
    </tr>
  );
});

/** Only a stock that is low or gone gets a badge. */
function LineDetails({ sellable, promotions }: { sellable: Sellable; promotions: string }) {
  const { t } = useI18n();
  // A service has no stock to warn about, so its stock quantity is never looked at.
  const status = isService(sellable) ? "IN_STOCK" : stockStatusOf(sellable);
  const [code, stock] = isService(sellable)
    ? [t("services.fixedPrice"), t("services.singular")]
    : [
        sellable.sku ?? sellable.barcode ?? t("sales.posUi.cart.noCode"),
        t("sales.posUi.cart.stock", { count: sellable.stockQuantity }),
      ];
  // The stock text stands in one place only: after the code when the status is IN_STOCK, otherwise
  // in the badge. An empty promotions string becomes undefined, which leaves out the title.
  return (
    <small>
      <span className="cut" title={promotions || undefined}>
        {promotions ? <span className={styles.codeBeforePromotion}>{code} · </span> : code}
        {promotions && <span className={styles.off}>{promotions}</span>}
        {status === "IN_STOCK" && ` · ${stock}`}
      </span>
      {status !== "IN_STOCK" && <Badge tone={statusTone("stock", status)}>{stock}</Badge>}
    </small>
  );
}
