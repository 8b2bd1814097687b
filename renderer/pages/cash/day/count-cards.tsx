/*
 * Lays out the two forms in which the drawer is counted, one to open a cash day and one to close
 * it. Each card puts what is expected on one side and CountFields on the other, passing the form,
 * the count and the change handler straight through. The cards keep no state of their own, so the
 * caller has to hold the typed values and derive the count from them. Submitting goes through the
 * surrounding form element to onSubmit.
 */
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Card, Ledger, LedgerLine, Money, Section, Sections, submitOnly } from "../../../shell/kit/index.ts";
import { missingPermissionsText } from "../../users/roles/permission-labels.ts";
import type { CashOpeningContext, CashSessionView } from "../records.ts";
import { expectedAtOpening } from "./count.ts";
import { CountFields, type CountProps } from "./count-fields.tsx";

interface CountCardProps extends CountProps {
  /**
   * Started by the submit of the card's form. The button inside CountFields has no click handler,
   * so it depends on standing within that form.
   */
  onSubmit: () => void;
}

/**
 * A null context means that what is expected could not be read, which also hides the difference in
 * CountFields. A context without a previous closing is another case: the fund shows "-" too, but
 * the difference stays visible and is 0 for any readable amount.
 */
export function OpeningCard({ context, onSubmit, ...fields }: CountCardProps & { context: CashOpeningContext | null }) {
  const { t, language } = useI18n();
  const mayRead = useAuth().can("pos.access");
  // Null must be told apart from 0: a previous day closed with an empty drawer expects 0 cents,
  // which is shown as money and not as "-".
  const expectedCents = expectedAtOpening(context);
  // Without the pos.access permission the line names that permission, whatever the context holds.
  const source = mayRead ? openingSource(context, t) : missingPermissionsText(["pos.access"], language);
  return (
    <Card
      as="form"
      flush
      heading={t("cashSession.open.title")}
      actions={<Badge tone="success">{t("common.status.ready")}</Badge>}
      onSubmit={submitOnly(onSubmit)}
    >
      <Sections shares={[2, 3]}>
        <Section>
          <Ledger>
            <LedgerLine sum="large" label={t("cashSession.amounts.expectedOpeningFund")}>
              {expectedCents === null ? "-" : <Money cents={expectedCents} />}
            </LedgerLine>
          </Ledger>
          <p className="small soft">{source}</p>
        </Section>
        <CountFields act="open" isExpectedKnown={context !== null} {...fields} />
      </Sections>
    </Card>
  );
}

/**
 * Tells where the expected fund comes from. No context gives the unread text; a first day, or a
 * previous closing without a reference, gives the text for no source.
 */
function openingSource(context: CashOpeningContext | null, t: Translate): string {
  if (!context) return t("cashSession.openingSource.unread");
  const reference = context.source === "PREVIOUS_CLOSING" && context.previousCashSessionReference;
  if (!reference) return t("cashSession.openingSource.none");
  // The comma travels with the date, so a missing closing time leaves no stray comma behind the
  // reference.
  const date = context.previousClosedAt ? `, ${dateTime(context.previousClosedAt)}` : "";
  return t("cashSession.openingSource.previous", { reference, date });
}

// What leaves the drawer is subtracted from 0, because negating 0 would be written "-0,00".
const breakdown = (session: CashSessionView) =>
  [
    ["openingFund", session.openingCountedCashCents],
    ["cashSales", session.cashSalesCents],
    ["cashReturns", 0 - session.cashRefundsCents],
    ["deposits", session.cashDepositsCents],
    ["withdrawals", 0 - session.cashWithdrawalsCents],
    ["expenses", 0 - session.cashExpensesCents],
    ["correctionsPlus", session.cashCorrectionsIncreaseCents],
    ["correctionsMinus", 0 - session.cashCorrectionsDecreaseCents],
  ] as const;

/**
 * The large line takes the expected total from the session; the lines of the breakdown explain it
 * and are not added up here. Refunds of 500 cents appear as -500. Each name in the breakdown is
 * both the React key and the last part of a translation key, so renaming one needs the same change
 * in the translations. CountFields gets no isExpectedKnown and falls back to true.
 */
export function ClosingCard({ session, onSubmit, ...fields }: CountCardProps & { session: CashSessionView }) {
  const { t } = useI18n();
  return (
    <Card
      as="form"
      flush
      heading={t("cashSession.close.title")}
      actions={<Badge tone="warning">{t("cashSession.close.pending")}</Badge>}
      onSubmit={submitOnly(onSubmit)}
    >
      <Sections shares={[2, 3]}>
        <Section>
          <Ledger>
            <LedgerLine sum="large" label={t("cashSession.amounts.expected")}>
              <Money cents={session.expectedCashCents} />
            </LedgerLine>
            {breakdown(session).map(([name, cents]) => (
              <LedgerLine key={name} label={t(`cashSession.amounts.${name}`)}>
                <Money cents={cents} />
              </LedgerLine>
            ))}
          </Ledger>
        </Section>
        <CountFields act="close" {...fields} />
      </Sections>
    </Card>
  );
}
