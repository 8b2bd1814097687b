/*
 * Shows what the return is worth and how the money goes back. The sums and the need for approval
 * come from the preview, the refund rows from the draft, and edits go through change with the
 * functions of the draft. A row reports just the field that was edited, which is merged into the
 * draft by the id of the row.
 */
import { Plus } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  AmountField,
  Button,
  ChoiceField,
  classNames,
  Field,
  Figure,
  Money,
  Notice,
  Outcome,
  ReferenceField,
  Section,
} from "../../../shell/kit/index.ts";
import { offeredPaymentMethods, paymentMethodLabel } from "../../../shell/statuses.ts";
import type { ReturnPreview } from "../records.ts";
import { managerApprovalMessages } from "../return-messages.ts";
import styles from "./flow.module.css";
import {
  type RefundRow,
  refundFault,
  withExactAmount,
  withNewRefund,
  withoutRefund,
  withRefund,
} from "./return-draft.ts";
import type { ReturnFlow } from "./use-return-flow.ts";

/**
 * Translation key, field of the preview, and the sign it is shown with, in the order of display. A
 * discount of 500 cents is positive in the preview and appears as -5.00.
 */
const sums = [
  ["subtotal", "subtotalCents", 1],
  ["returnedDiscounts", "discountAmountCents", -1],
  ["returnedPromotions", "promotionReturnedCents", -1],
  ["returnedTaxes", "taxAmountCents", 1],
  ["total", "totalAmountCents", 1],
] as const;

/** Taxes that the prices include are part of the total without being added to it. */
const includesTaxes = (preview: ReturnPreview): boolean =>
  preview.taxAmountCents > 0 &&
  preview.totalAmountCents === preview.subtotalCents - preview.discountAmountCents - preview.promotionReturnedCents;

export function RefundStep({ flow: { draft, preview, isCalculating, change } }: { flow: ReturnFlow }) {
  const { t } = useI18n();
  // With a subtotal of 5000, a discount of 500 and taxes of 700, a total of 4500 means that the
  // taxes are included, and 5200 that they were added. Without a preview the plain label is used.
  const areTaxesIncluded = preview && includesTaxes(preview);
  // Without a preview the sums show 0 and the exact amount does nothing. Rows are keyed by id, so
  // deleting one leaves the fields of the others in place, while their numbers follow the position
  // and close up.
  return (
    <Section step={t("returns.steps.step4")} heading={t("returns.steps.refund")}>
      <Outcome fit className={styles.sum}>
        {sums.map(([label, amount, sign]) => (
          <Figure
            key={label}
            label={t(`returns.refund.${label === "returnedTaxes" && areTaxesIncluded ? "includedTaxes" : label}`)}
          >
            {/* The last 0 stands for -0, which would keep its sign. */}
            <Money cents={sign * (preview?.[amount] ?? 0) || 0} />
          </Figure>
        ))}
      </Outcome>
      <div className="row">
        <span className="small soft grow">
          {t(isCalculating ? "returns.refund.calculating" : "returns.refund.exactNotice")}
        </span>
        <Button
          variant="secondary"
          size="sm"
          onClick={() => preview && change((now) => withExactAmount(now, preview.totalAmountCents))}
        >
          {t("returns.actions.exactAmount")}
        </Button>
        <Button variant="secondary" size="sm" icon={Plus} onClick={() => change(withNewRefund)}>
          {t("returns.actions.addMethod")}
        </Button>
      </div>
      <ul className={classNames("field-rows", styles.refunds)}>
        {draft.refunds.map((row, index) => (
          <RefundFields
            key={row.id}
            row={row}
            number={index + 1}
            onChange={(changed) => change((now) => withRefund(now, row.id, changed))}
            onRemove={draft.refunds.length > 1 ? () => change((now) => withoutRefund(now, row.id)) : undefined}
          />
        ))}
      </ul>
      {/* Under the fields, since it comes and goes while an amount is typed. */}
      {preview?.managerApprovalRequired && (
        <Notice tone="warning" slim title={t("returns.manager.approvalRequired")}>
          {managerApprovalMessages(preview.managerApprovalReasons, t).map((message) => (
            <p key={message}>{message}</p>
          ))}
        </Notice>
      )}
    </Section>
  );
}

interface RefundFieldsProps {
  row: RefundRow;
  number: number;
  /**
   * Pass only what was edited. withRefund looks for the mere presence of method, so handing over a
   * whole row would stop the refunds from following the proposal.
   */
  onChange: (change: Partial<RefundRow>) => void;
  /** Absent for the only row. */
  onRemove: (() => void) | undefined;
}

function RefundFields({ row, number, onChange, onRemove }: RefundFieldsProps) {
  const { t } = useI18n();
  // The name serves both as the translation key and as the key in the row, so the three text
  // fields can't be wired to the wrong value.
  const field = (name: "amount" | "reference" | "note") => ({
    label: t(`returns.refund.${name}`),
    value: row[name],
    // The text is kept as typed, so a half-finished "12." survives the next render. It is read as
    // cents only when a sum or a request needs it.
    onValue: (text: string) => onChange({ [name]: text }),
  });
  return (
    <li>
      <ChoiceField
        label={t("returns.refund.mode", { number })}
        values={offeredPaymentMethods}
        labelOf={(method) => paymentMethodLabel(method, t)}
        value={row.method}
        onValue={(method) => onChange({ method })}
      />
      <AmountField {...field("amount")} zero="0.00" fault={refundFault(row, t)} />
      <ReferenceField {...field("reference")} placeholder={t("returns.items.optional")} />
      <Field {...field("note")} placeholder={t("returns.items.optional")} maxLength={300} />
      <Button variant="danger" size="sm" disabled={!onRemove} onClick={onRemove}>
        {t("common.actions.delete")}
      </Button>
    </li>
  );
}
