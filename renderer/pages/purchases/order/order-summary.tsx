/*
 * Sums up an order while it is being written and says whether it can be created. All of it is
 * worked out from the form on each render, without any state. It has to stand inside the order's
 * form element: the create button has no handler of its own and works by submitting that form.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Card, Fact, Facts, Ledger, LedgerLine, Notice } from "../../../shell/kit/index.ts";
import type { SupplierDetail } from "../../catalog/records.ts";
import { Cost } from "../cost.tsx";
import { sumOf } from "../purchase-rules.ts";
import { hasExtras, lineQuantity, lineTotalCents, type OrderForm, orderProblem } from "./order-form.ts";

interface OrderSummaryProps {
  form: OrderForm;
  supplier: SupplierDetail | undefined;
  /**
   * The caller also asks for the right to see costs and for loaded suppliers, while the notice
   * goes by the form alone.
   */
  canCreate: boolean;
  isSubmitting: boolean;
  onClear: () => void;
}

/**
 * Entries that can't be read count as zero, so the sums stay numbers during typing: 2 pieces at
 * "5.00" and 3 without a price make a quantity of 5 and a total of 1000 cents.
 */
export function OrderSummary({ form, supplier, canCreate, isSubmitting, onClear }: OrderSummaryProps) {
  const { t } = useI18n();
  // A translation key that the notice shows as it is, or null when nothing is left to do.
  const problem = orderProblem(form);
  return (
    <Card as="aside" className="stack">
      <h2>{t("purchases.summary.title")}</h2>
      <Facts>
        <Fact label={t("purchases.summary.supplier")}>{supplier?.name ?? t("purchases.supplier.notSelected")}</Fact>
      </Facts>
      <Ledger>
        <LedgerLine label={t("purchases.summary.lines")}>{form.lines.length}</LedgerLine>
        <LedgerLine label={t("purchases.summary.quantity")}>{sumOf(form.lines, lineQuantity)}</LedgerLine>
        <LedgerLine label={t("purchases.summary.invoiceInfo")}>
          {hasExtras(form) ? t("purchases.summary.noteOnly") : "-"}
        </LedgerLine>
        <LedgerLine label={t("purchases.summary.officialTotal")} sum>
          <Cost cents={sumOf(form.lines, lineTotalCents)} />
        </LedgerLine>
      </Ledger>
      <Notice
        slim
        tone={problem ? "info" : "success"}
        title={t(problem ? "purchases.summary.incomplete" : "purchases.summary.ready")}
      >
        {t(problem ?? "purchases.summary.validDescription")}
      </Notice>
      <Button size="lg" loading={isSubmitting} disabled={!canCreate}>
        {t("purchases.create.createAction")}
      </Button>
      <Button type="button" variant="secondary" onClick={onClear}>
        {t("purchases.create.clear")}
      </Button>
    </Card>
  );
}
