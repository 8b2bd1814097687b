import { Shield } from "lucide-react";
import { Amount } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Fact, Facts, Section, TextAreaField } from "../../../shell/kit/index.ts";
import { paymentMethodsLabel } from "../../../shell/statuses.ts";
import { ManagerFields } from "../manager-fields.tsx";
import type { SaleForReturn } from "../records.ts";
import type { ReturnFlow } from "./use-return-flow.ts";

export function ConfirmationStep({ flow, sale }: { flow: ReturnFlow; sale: SaleForReturn }) {
  const { t } = useI18n();
  const { draft, preview, summary, change } = flow;
  const needsManager = preview?.managerApprovalRequired ?? false;
  const stockImpact =
    preview &&
    t("returns.confirmation.restockSummary", {
      restocked: preview.restockedItemsCount,
      notRestocked: preview.nonRestockedItemsCount,
    });
  return (
    <Section step={t("returns.steps.step5")} heading={t("returns.steps.confirmation")}>
      <Facts look="quiet" across={4}>
        <Fact double label={t("returns.confirmation.originalSale")}>
          {sale.saleNumber}
        </Fact>
        <Fact label={t("returns.confirmation.returnType")}>{t(`returns.type.${summary.type}`)}</Fact>
        <Fact label={t("returns.confirmation.returnedItems")}>{summary.itemsCount}</Fact>
        <Fact label={t("returns.confirmation.refundedTotal")}>
          <Amount cents={summary.refundedCents} />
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
          onValue={(reason) => change((now) => ({ ...now, reason }))}
        />
        <TextAreaField
          label={t("returns.confirmation.internalNote")}
          maxLength={500}
          value={draft.note}
          onValue={(note) => change((now) => ({ ...now, note }))}
        />
        {needsManager && (
          <>
            <p className="wide row small watch">
              <Shield className="icon" />
              <b>{t("returns.manager.validationRequired")}</b>
            </p>
            <ManagerFields entries={flow.manager} onEntries={flow.setManager} />
          </>
        )}
      </div>
    </Section>
  );
}
