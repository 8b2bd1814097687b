/*
 * Guides the user through a return on one card, from finding the sale to the success message. The
 * flow object decides what is shown: without a sale there is just the invoice step, with a sale
 * the other steps and the footer join it, and once a return is created the success part replaces
 * them. The components here pass the flow on and keep no state of their own. Starting over is left
 * to the caller's actions.
 */
import { Check, Printer } from "lucide-react";
import { useRef } from "react";
import { useLocation } from "react-router";
import { missingForReturn } from "../../../../shared/returns/return-permissions.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import {
  Badge,
  Button,
  Card,
  classNames,
  ErrorLine,
  Fact,
  Facts,
  Money,
  NotAllowed,
  Notice,
  Section,
  Sign,
} from "../../../shell/kit/index.ts";
import { missingPermissionsText } from "../../users/roles/permission-labels.ts";
import { ReceiptButtons, type ReturnActions } from "../return-actions.tsx";
import { ConfirmationStep } from "./confirmation-step.tsx";
import styles from "./flow.module.css";
import { ItemsStep } from "./items-step.tsx";
import { RefundStep } from "./refund-step.tsx";
import { InvoiceStep, SaleStep } from "./sale-steps.tsx";
import { usePaymentsText } from "./use-payments-text.ts";
import type { CreatedReturn, ReturnFlow } from "./use-return-flow.ts";

interface FlowCardProps {
  flow: ReturnFlow;
  isFromTill: boolean;
  actions: ReturnActions;
}

/**
 * Users who lack a permission for returns get a card that names what is missing, and no steps. The
 * hooks are called before that early return, because React needs them in the same order on each
 * render.
 */
export function FlowCard({ flow, isFromTill, actions }: FlowCardProps) {
  const { t, language } = useI18n();
  // These three values select the state of the card. A created return takes precedence over a sale
  // that is still held, so the steps and the footer disappear together.
  const { sale, created, issue } = flow;
  const missingKeys = missingForReturn(useAuth().can);
  if (missingKeys.length > 0) {
    return (
      <Card eyebrow={t("returns.detail.newEyebrow")} heading={t("returns.detail.scannerFlow")}>
        <NotAllowed title={t("sales.posUi.returnGuard.permission")}>
          {missingPermissionsText(missingKeys, language)}
        </NotAllowed>
      </Card>
    );
  }
  // An issue is shown at the top only while there is no sale; after that the footer shows it, so
  // it does not appear twice. The steps are keyed by attemptKey: when it changes, React mounts
  // them afresh and whatever they held locally is gone.
  return (
    <Card
      eyebrow={t("returns.detail.newEyebrow")}
      heading={t("returns.detail.scannerFlow")}
      actions={
        <Badge tone={isFromTill ? "success" : "neutral"}>
          {t(isFromTill ? "returns.detail.mode" : "returns.detail.scanInvoice")}
        </Badge>
      }
    >
      {!sale && issue && (
        <Section>
          <ErrorLine slim>{issue}</ErrorLine>
        </Section>
      )}
      {created ? (
        <Success created={created} actions={actions} />
      ) : (
        <div key={flow.attemptKey} className="scroll steps">
          <InvoiceStep flow={flow} />
          {sale && (
            <>
              <SaleStep sale={sale} />
              <ItemsStep flow={flow} sale={sale} />
              <RefundStep flow={flow} />
              <ConfirmationStep flow={flow} sale={sale} />
            </>
          )}
        </div>
      )}
      {sale && !created && <FlowFooter flow={flow} onReset={actions.onNew} />}
    </Card>
  );
}

/**
 * Sums up where the return stands and offers to save it or start over. An issue hides the hint
 * about what is missing, so one message is shown at a time. The total is 0 until there is a
 * preview.
 */
function FlowFooter({ flow, onReset }: { flow: ReturnFlow; onReset: () => void }) {
  const { t } = useI18n();
  // The label for when nothing is being saved. Saving takes precedence over it in the button, even
  // if a calculation is running.
  const idleLabel = flow.isCalculating ? "returns.confirmation.calculating" : "returns.actions.save";
  return (
    <footer>
      <ErrorLine slim>{flow.issue}</ErrorLine>
      {!flow.issue && flow.missing && <Notice slim>{flow.missing}</Notice>}
      <Facts look="large">
        <Fact label={t("returns.refund.total")}>
          <Money cents={flow.preview?.totalAmountCents ?? 0} />
        </Fact>
      </Facts>
      <Button
        size="lg"
        className={styles.save}
        icon={Check}
        loading={flow.isCreating}
        disabled={!flow.canCreate}
        onClick={flow.create}
      >
        {t(flow.isCreating ? "returns.confirmation.saving" : idleLabel)}
      </Button>
      <Button variant="ghost" className="push" onClick={onReset}>
        {t("returns.actions.reset")}
      </Button>
    </footer>
  );
}

/**
 * Replaces the steps after saving. What it shows of the return comes from the created record and
 * not from the draft, and its "new" button calls the same action as the footer's reset.
 */
function Success({ created, actions }: { created: CreatedReturn; actions: ReturnActions }) {
  const { t } = useI18n();
  const goTo = useGoTo();
  // Of the sale that the return was begun from: where its arrow leads.
  const { state } = useLocation();
  const paymentsText = usePaymentsText();
  const card = useRef<HTMLDivElement>(null);
  useFormFocus(card);
  // Each label is both the React key and the end of a translation key, reports apart:
  // returns.actions.<label>. The location state is handed on only to the sale's page; the way back
  // to the till goes without it.
  const ways = [
    ["viewDetail", () => actions.onOpen(created.returnId)],
    ["openSale", () => goTo(`/sales/history/${created.saleId}`, { state })],
    ["new", actions.onNew],
    ["backToPos", () => goTo("/sales")],
  ] as const;
  // The same element carries the ref given to useFormFocus, so the ref has to stay on the
  // container of the buttons.
  return (
    <div ref={card} className={classNames("scroll empty", styles.done)}>
      <Sign size="lg" tone="success" icon={Check} />
      <b>{t("returns.success.title")}</b>
      <p>
        {created.returnNumber}
        <Money cents={created.refundAmountCents} className={styles.refunded} />
        {/* Only a part of it may be cash. */}
        {paymentsText(created.refunds)}
      </p>
      <ReceiptButtons returnId={created.returnId} printing={actions.printing} printLook={{ size: "lg", icon: Printer }}>
        {t("returns.actions.print")}
      </ReceiptButtons>
      <div className={styles.ways}>
        {ways.map(([label, go]) => (
          <Button key={label} variant="secondary" onClick={go}>
            {t(`returns.actions.${label}`)}
          </Button>
        ))}
      </div>
    </div>
  );
}
