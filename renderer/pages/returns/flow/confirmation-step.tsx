/*
 * Draws the last step of a return: a recap of the choices made, the reason and note, and the
 * manager's approval when it is needed. It keeps no form state of its own. What is typed goes back
 * to the flow through explain or managerField, and the recap is read from the flow's summary and
 * preview.
 */
import { Shield } from "lucide-react";
import { useEffect, useRef } from "react";
import { ApprovalFields } from "../../../shell/approval-fields.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Fact, Facts, Money, Section, TextAreaField } from "../../../shell/kit/index.ts";
import { paymentMethodsLabel } from "../../../shell/statuses.ts";
import type { SaleForReturn } from "../records.ts";
import type { ReturnFlow } from "./use-return-flow.ts";

export function ConfirmationStep({ flow, sale }: { flow: ReturnFlow; sale: SaleForReturn }) {
  const { t } = useI18n();
  // The preview can be absent, while the summary is read without a check. The facts drawn from the
  // preview therefore need a fallback below.
  const { draft, preview, summary, refusal, explain } = flow;
  // Points to the approval block, which is rendered only when a manager is needed. It is null the
  // rest of the time, hence the optional call in the effect.
  const approval = useRef<HTMLDivElement>(null);
  // Without a preview the answer is no, so the approval fields appear only once a preview asks for
  // them.
  const needsManager = preview?.managerApprovalRequired ?? false;
  // Stays empty without a preview and is then shown as "-", which keeps it apart from a real
  // result of 0 items restocked.
  const stockImpact =
    preview &&
    t("returns.confirmation.restockSummary", {
      restocked: preview.restockedItemsCount,
      notRestocked: preview.nonRestockedItemsCount,
    });

  // A refusal makes the footer taller, over the PIN that has to be typed again.
  useEffect(() => {
    // Runs after the render in which the refusal changed, when the footer already has its new
    // height. A refusal that is cleared does not scroll.
    if (refusal) approval.current?.scrollIntoView({ block: "start" });
  }, [refusal]);

  return (
    <Section step={t("returns.steps.step5")} heading={t("returns.steps.confirmation")}>
      <Facts look="quiet" across={4}>
        <Fact double label={t("returns.confirmation.originalSale")}>
          {sale.saleNumber}
        </Fact>
        <Fact label={t("returns.confirmation.returnType")}>{t(`returns.type.${summary.type}`)}</Fact>
        <Fact label={t("returns.confirmation.returnedItems")}>{summary.itemsCount}</Fact>
        <Fact label={t("returns.confirmation.refundedTotal")}>
          <Money cents={summary.refundedCents} />
        </Fact>
        <Fact label={t("returns.confirmation.methods")}>{paymentMethodsLabel(summary.methods, t)}</Fact>
        <Fact label={t("returns.confirmation.stockImpact")}>{stockImpact ?? "-"}</Fact>
        <Fact label={t("returns.confirmation.managerRequired")}>
          {t(needsManager ? "returns.confirmation.yes" : "returns.confirmation.no")}
        </Fact>
      </Facts>
      <div className="form-grid two">
        <TextAreaField
          label={t("returns.confirmation.returnReason")}
          required
          maxLength={300}
          value={draft.reason}
          onValue={(reason) => explain({ reason })}
        />
        <TextAreaField
          label={t("returns.confirmation.internalNote")}
          maxLength={500}
          value={draft.note}
          onValue={(note) => explain({ note })}
        />
      </div>
      {needsManager && (
        <div ref={approval} className="stack">
          <p className="row small watch">
            <Shield className="icon" />
            <b>{t("returns.manager.validationRequired")}</b>
          </p>
          <ApprovalFields field={flow.managerField} placeholder={t("returns.manager.required")} />
        </div>
      )}
    </Section>
  );
}
