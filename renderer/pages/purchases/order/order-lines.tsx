/*
 * Shows the lines of an order being written as a table with fields for quantity and price, and
 * hands each change up as a whole new list. It keeps no copy of the lines, only the key of the
 * article added last. That key steers the round of entry: a new article gets the focus in its
 * quantity, and Enter in its price leads on to the next article.
 */
import { ShoppingBasket } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef } from "react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeSettings } from "../../../shell/contexts/runtime-settings.tsx";
import { hasGoneOn } from "../../../shell/hands.ts";
import {
  AmountInput,
  Badge,
  Button,
  type Column,
  DataTable,
  EmptyState,
  focusField,
  ItemName,
  QuantityInput,
  Section,
} from "../../../shell/kit/index.ts";
import { readAmount, readWholeNumber } from "../../../shell/typed-numbers.ts";
import { Cost } from "../cost.tsx";
import { lineQuantity, lineTotalCents, type OrderLine } from "./order-form.ts";
import type { ProductChoice } from "./product-choices.ts";
import { stockTone } from "./product-picker.tsx";

interface OrderLinesProps {
  lines: readonly OrderLine[];
  /** Its quantity takes the focus. Another object for each scan or choice, also of the same article. */
  added: ProductChoice | undefined;
  onLines: (lines: readonly OrderLine[]) => void;
  /** Leads to the next article. */
  onNext: () => void;
}

export function OrderLines({ lines, added, onLines, onNext }: OrderLinesProps) {
  const { t } = useI18n();
  // Undefined while there are no settings; the remark about prices without tax is left out then.
  const taxesEnabled = useRuntimeSettings().settings?.taxesEnabled;
  const description = t("purchases.lines.description");
  /** The added article's line, until its price is entered or another line is. */
  const entered = useRef<string>(undefined);
  // Runs for each new object, not for each new key, so scanning an article that is already listed
  // brings the focus back to its line.
  useEffect(() => {
    // Set before the early return, so Enter in the price still leads to the next article when the
    // focus is left where it is.
    entered.current = added?.key;
    if (!added || hasGoneOn()) return;
    // The quantity field carries the choice's key as its name. As a choice is on one line only,
    // this finds one field, or none.
    for (const quantity of document.getElementsByName(added.key)) focusField(quantity);
  }, [added]);
  // A changed line is a copy and no longer equals the old one, but both share the same choice
  // object, so the search goes by that.
  const update = (changed: OrderLine) =>
    onLines(lines.map((line) => (line.choice === changed.choice ? changed : line)));
  // The button passes the row's own line, uncopied, so comparing the lines themselves is enough
  // here.
  function remove(removed: OrderLine) {
    onLines(lines.filter((line) => line !== removed));
    onNext();
  }
  // Moving from quantity to price on the added line keeps the round going. Focusing a field of
  // another line ends it, and Enter then gets no special treatment in this table.
  function visit({ choice }: OrderLine) {
    if (choice.key !== entered.current) entered.current = undefined;
  }
  /** The line may stand between others, to which Enter would lead on. */
  function takePriceKey(event: KeyboardEvent, { choice }: OrderLine) {
    if (event.key !== "Enter" || choice.key !== entered.current) return;
    // Stops the browser's own answer to Enter in a form field, which is to submit the form.
    event.preventDefault();
    // The round is over: if the user comes back to this price, Enter is left to the form.
    entered.current = undefined;
    onNext();
  }
  return (
    <Section
      heading={t("purchases.lines.title")}
      description={taxesEnabled ? `${description} ${t("purchases.lines.withoutTax")}` : description}
      actions={
        <Badge tone={lines.length > 0 ? "success" : "neutral"}>
          {t("purchases.lines.count", { count: lines.length })}
        </Badge>
      }
    >
      {lines.length === 0 ? (
        <EmptyState icon={ShoppingBasket} title={t("purchases.products.noneAddedTitle")}>
          {t("purchases.products.noneAddedDescription")}
        </EmptyState>
      ) : (
        <DataTable
          dense
          label={t("purchases.lines.title")}
          columns={[...choiceColumns(t), ...entryColumns(t, { update, visit, takePriceKey, remove })]}
          rows={lines}
          getRowKey={({ choice }) => choice.key}
        />
      )}
    </Section>
  );
}

/**
 * These columns only read the choice, which was stored when the line was added.
 */
const choiceColumns = (t: Translate): Column<OrderLine>[] => [
  {
    key: "product",
    header: t("purchases.lines.product"),
    kind: "name",
    render: ({ choice }) => <b title={choice.name}>{choice.productName}</b>,
    below: { render: ({ choice }) => choice.variantId && <ItemName>{choice.name}</ItemName> },
  },
  {
    key: "code",
    header: t("purchases.lines.skuCode"),
    dispensable: true,
    // The barcode stands in only when there is no code at all, and the dash when both are lacking.
    render: ({ choice }) => choice.sku ?? choice.barcode ?? "-",
  },
  {
    key: "variant",
    header: t("purchases.lines.variant"),
    dispensable: "early",
    render: ({ choice }) => choice.variantName ?? "-",
  },
  {
    key: "stock",
    header: t("purchases.lines.stock"),
    kind: "number",
    dispensable: "late",
    render: ({ choice }) => <Badge tone={stockTone(choice)}>{choice.stockQuantity}</Badge>,
  },
];

/**
 * The handlers come in from the component, because the columns are built outside it. A typed value
 * is sent as a copy of the line with one field replaced.
 */
const entryColumns = (
  t: Translate,
  on: {
    update: (line: OrderLine) => void;
    visit: (line: OrderLine) => void;
    takePriceKey: (event: KeyboardEvent, line: OrderLine) => void;
    remove: (line: OrderLine) => void;
  },
): Column<OrderLine>[] => [
  {
    key: "quantity",
    header: t("purchases.lines.quantityShort"),
    kind: "number",
    render: (line) => (
      <QuantityInput
        size="sm"
        name={line.choice.key}
        aria-label={t("purchases.lines.orderedQuantityAria", { product: line.choice.name })}
        invalid={lineQuantity(line) === 0}
        value={line.quantity}
        onValue={(quantity) => on.update({ ...line, quantity })}
        onFocus={() => on.visit(line)}
      />
    ),
    // An empty field and a "0" get the same message, that the quantity is too low; text that isn't
    // a whole number gets its own.
    error({ quantity }) {
      const tooLow = t("purchases.lines.quantityInvalid");
      return readWholeNumber(quantity, { min: 1, missing: tooLow, tooLow, invalid: t("purchases.lines.quantityWhole") })
        .fault;
    },
  },
  {
    key: "cost",
    header: t("purchases.lines.purchasePrice"),
    kind: "number",
    // A new line starts with an empty price and is marked until one is entered. A typed "0" is
    // accepted as a price.
    render: (line) => (
      <AmountInput
        size="sm"
        aria-label={t("purchases.lines.purchasePriceAria", { product: line.choice.name })}
        placeholder="0.00"
        invalid={readAmount(line.unitCost).value === null}
        value={line.unitCost}
        onValue={(unitCost) => on.update({ ...line, unitCost })}
        onFocus={() => on.visit(line)}
        onKeyDown={(event) => on.takePriceKey(event, line)}
      />
    ),
    error: ({ unitCost }) => readAmount(unitCost, { invalid: t("purchases.lines.priceInvalid") }).fault,
  },
  {
    key: "total",
    header: t("purchases.lines.total"),
    kind: "number",
    // A quantity or price that can't be read counts as zero. With 3 pieces at "12.50" the total is
    // 3 × 1250 = 3750 cents.
    render: (line) => (
      <b>
        <Cost cents={lineTotalCents(line)} />
      </b>
    ),
  },
  {
    key: "remove",
    header: "",
    // Without its type the button would submit the form that the table stands in.
    render: (line) => (
      <Button
        type="button"
        variant="danger"
        size="sm"
        aria-label={t("purchases.lines.removeAria", { product: line.choice.name })}
        onClick={() => on.remove(line)}
      >
        {t("common.actions.remove")}
      </Button>
    ),
  },
];
