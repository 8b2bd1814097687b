import { ShoppingBasket } from "lucide-react";
import { type Ref, useEffect, useRef } from "react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeSettings } from "../../../shell/contexts/runtime-settings.tsx";
import {
  AmountInput,
  Badge,
  Button,
  type Column,
  DataTable,
  EmptyState,
  ItemName,
  QuantityInput,
  Section,
} from "../../../shell/kit/index.ts";
import { readAmount, readWholeNumber } from "../../../shell/typed-numbers.ts";
import { Cost } from "../cost.tsx";
import { lineQuantity, lineTotalCents, type OrderLine } from "./order-form.ts";
import type { ProductChoice } from "./product-choices.ts";
import { stockTone } from "./product-picker.tsx";

/** Another object for each scan, also of the same article. */
export interface ScannedChoice {
  choice: ProductChoice;
  /** Where its line takes the focus. */
  column: string | undefined;
}

interface OrderLinesProps {
  lines: readonly OrderLine[];
  /** The line of the last scan is brought into sight. */
  scanned: ScannedChoice | undefined;
  onLines: (lines: readonly OrderLine[]) => void;
  onRemoved: () => void;
}

export function OrderLines({ lines, scanned, onLines, onRemoved }: OrderLinesProps) {
  const { t } = useI18n();
  const taxesEnabled = useRuntimeSettings().settings?.taxesEnabled;
  const description = t("purchases.lines.description");
  const scannedName = useRef<HTMLElement>(null);
  useEffect(() => {
    const line = scanned && scannedName.current?.closest("tr");
    line?.scrollIntoView({ block: "nearest" });
    if (scanned?.column) line?.querySelector<HTMLElement>(`[data-column=${scanned.column}] input`)?.focus();
  }, [scanned]);
  const refOf = ({ key }: ProductChoice) => (key === scanned?.choice.key ? scannedName : undefined);
  const update = (changed: OrderLine) =>
    onLines(lines.map((line) => (line.choice === changed.choice ? changed : line)));
  function remove(removed: OrderLine) {
    onLines(lines.filter((line) => line !== removed));
    onRemoved();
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
          columns={[...choiceColumns(t, refOf), ...entryColumns(t, update, remove)]}
          rows={lines}
          getRowKey={({ choice }) => choice.key}
        />
      )}
    </Section>
  );
}

const choiceColumns = (
  t: Translate,
  refOf: (choice: ProductChoice) => Ref<HTMLElement> | undefined,
): Column<OrderLine>[] => [
  {
    key: "product",
    header: t("purchases.lines.product"),
    kind: "name",
    render: ({ choice }) => (
      <b ref={refOf(choice)} title={choice.name}>
        {choice.productName}
      </b>
    ),
    below: { render: ({ choice }) => choice.variantId && <ItemName>{choice.name}</ItemName> },
  },
  {
    key: "code",
    header: t("purchases.lines.skuCode"),
    dispensable: true,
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

const entryColumns = (
  t: Translate,
  onUpdate: (line: OrderLine) => void,
  onRemove: (line: OrderLine) => void,
): Column<OrderLine>[] => [
  {
    key: "quantity",
    header: t("purchases.lines.quantityShort"),
    kind: "number",
    render: (line) => (
      <QuantityInput
        size="sm"
        aria-label={t("purchases.lines.orderedQuantityAria", { product: line.choice.name })}
        invalid={lineQuantity(line) === 0}
        value={line.quantity}
        onValue={(quantity) => onUpdate({ ...line, quantity })}
      />
    ),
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
    render: (line) => (
      <AmountInput
        size="sm"
        aria-label={t("purchases.lines.purchasePriceAria", { product: line.choice.name })}
        placeholder="0.00"
        invalid={readAmount(line.unitCost).value === null}
        value={line.unitCost}
        onValue={(unitCost) => onUpdate({ ...line, unitCost })}
      />
    ),
    error: ({ unitCost }) => readAmount(unitCost, { invalid: t("purchases.lines.priceInvalid") }).fault,
  },
  {
    key: "total",
    header: t("purchases.lines.total"),
    kind: "number",
    render: (line) => (
      <b>
        <Cost cents={lineTotalCents(line)} />
      </b>
    ),
  },
  {
    key: "remove",
    header: "",
    render: (line) => (
      <Button
        type="button"
        variant="danger"
        size="sm"
        aria-label={t("purchases.lines.removeAria", { product: line.choice.name })}
        onClick={() => onRemove(line)}
      >
        {t("common.actions.remove")}
      </Button>
    ),
  },
];
