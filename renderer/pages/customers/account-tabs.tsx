// The two accounts of a customer, credit and loyalty, with their movements.
import { readSettlementReason } from "../../../shared/sales/settlement-reason.ts";
import { readText, storedKey, type Translate } from "../../../shared/translations/index.ts";
import { SignedAmount } from "../../shell/amount.tsx";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber, plusSign } from "../../shell/format.ts";
import { Badge, Button, classNames, EmptyState, Fact, Facts, Section } from "../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../shell/statuses.ts";
import { storedWords } from "../../shell/stored-words.ts";
import { MoneyOrMasked, NumberOrMasked } from "./customer-marks.tsx";
import styles from "./customers.module.css";
import { HistoryDenied, HistoryList, HistoryRow, remarks } from "./history-rows.tsx";
import { accountFigure, type CustomerDetail, type CustomerHistory } from "./records.ts";

/**
 * The blank belongs to the unit because the text is joined straight to the number: 50 becomes "50
 * pts".
 */
const pointsUnit = " pts";

interface CreditTabProps {
  detail: CustomerDetail;
  /** While the balance is read again, the one that is shown may already be paid. */
  isLoading: boolean;
  /**
   * Gets the balance in cents as it was shown when the button was pressed.
   */
  onSettle: (balanceCents: number) => void;
}

/**
 * Shows the figures of the credit account, with the button to settle it, above its movements.
 * Without any history the denied notice takes their place; a history that lacks only this section
 * is left to CreditMovements.
 */
export function CreditTab({ detail, isLoading, onSettle }: CreditTabProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const balanceCents = accountFigure(detail, "creditBalanceCents");
  // A balance that is not given counts as zero for the button and the "due" mark. MoneyOrMasked
  // still receives the original value, so that it can tell a masked balance from a real zero.
  const owedCents = balanceCents ?? 0;
  // Settling needs the permission, a balance above zero and a finished load. With 2500 cents owed
  // the handler passes on 2500; with 0 or a negative balance the button is disabled.
  const settle = (
    <Button
      variant="secondary"
      size="sm"
      disabled={!can("customers.credit.update") || owedCents <= 0 || isLoading}
      onClick={() => onSettle(owedCents)}
    >
      {t("customers.actions.settleCredit")}
    </Button>
  );
  return (
    <>
      <Section heading={t("customers.form.creditTitle")} actions={settle}>
        <Facts look="even">
          <Fact label={t("customers.detail.labels.creditLimit")}>
            <MoneyOrMasked cents={accountFigure(detail, "creditLimitCents")} />
          </Fact>
          <Fact label={t("customers.detail.labels.currentCredit")}>
            <MoneyOrMasked cents={balanceCents} className={owedCents > 0 ? "due" : undefined} />
          </Fact>
          <Fact label={t("customers.detail.labels.availableCredit")}>
            <MoneyOrMasked cents={accountFigure(detail, "availableCreditCents")} />
          </Fact>
        </Facts>
      </Section>
      {detail.history ? <CreditMovements section={detail.history.creditMovements} /> : <HistoryDenied of="movements" />}
    </>
  );
}

function CreditMovements({ section }: { section: CustomerHistory["creditMovements"] }) {
  const { t } = useI18n();
  if (!section) return <MaskedMovements of="credit" />;
  return (
    <HistoryList kind="credit" section={section}>
      {(movement) => {
        // The sign of the amount decides, not the stored type: -2000 is labelled as reduced credit
        // in the success tone, 2000 as opened credit in the warning tone. Zero counts as opened.
        const isReduction = movement.amountCents < 0;
        const label = t(isReduction ? "customers.movement.creditReduced" : "customers.movement.creditOpened");
        return (
          <HistoryRow
            key={movement.id}
            {...movementTexts(movement, t)}
            badge={<Badge tone={isReduction ? "success" : "warning"}>{label}</Badge>}
            amount={<SignedAmount cents={movement.amountCents} />}
          >
            {addsReason(movement) && (
              <small className={classNames("cut", styles.reason)}>{storedWords(movement.reason ?? "")}</small>
            )}
          </HistoryRow>
        );
      }}
    </HistoryList>
  );
}

/**
 * Has no action of its own, unlike the credit tab, so it needs neither the loading state nor a
 * callback. The points figure is shown even when the history is denied.
 */
export function LoyaltyTab({ detail }: { detail: CustomerDetail }) {
  const { t } = useI18n();
  return (
    <>
      <Section heading={t("customers.detail.tabs.loyalty")}>
        <Facts look="even">
          <Fact label={t("customers.detail.labels.loyaltyPoints")}>
            <NumberOrMasked value={accountFigure(detail, "loyaltyPoints")} unit={pointsUnit} />
          </Fact>
        </Facts>
      </Section>
      {detail.history ? (
        <LoyaltyMovements section={detail.history.loyaltyMovements} />
      ) : (
        <HistoryDenied of="movements" />
      )}
    </>
  );
}

/**
 * The tones run opposite to those of the credit: a negative delta means points spent and gets the
 * warning tone. The money below takes its sign from the points, so a delta of -50 with a stored
 * amount of 500 cents is shown as -500 cents, and a delta of 0 gives 0 whatever the amount.
 */
function LoyaltyMovements({ section }: { section: CustomerHistory["loyaltyMovements"] }) {
  const { t } = useI18n();
  if (!section) return <MaskedMovements of="loyalty" />;
  return (
    <HistoryList kind="loyalty" section={section}>
      {({ pointsDelta, ...movement }) => (
        <HistoryRow
          key={movement.id}
          {...movementTexts(movement, t)}
          badge={
            <Badge tone={pointsDelta < 0 ? "warning" : "success"}>
              {t(pointsDelta < 0 ? "customers.movement.SPEND" : "customers.movement.EARN")}
            </Badge>
          }
          amount={plusSign(pointsDelta) + formatNumber(pointsDelta) + pointsUnit}
        >
          {/* A payment with points is recorded with its amount, which is above zero. */}
          <small>
            <SignedAmount cents={Math.sign(pointsDelta) * Math.abs(movement.amountCents)} />
          </small>
        </HistoryRow>
      )}
    </HistoryList>
  );
}

/**
 * Used when the history is there but this section of it is not. The value of "of" becomes part of
 * the translation key, so a further account would need its own title and description texts.
 */
function MaskedMovements({ of }: { of: "credit" | "loyalty" }) {
  const { t } = useI18n();
  return (
    <EmptyState title={t(`customers.detail.empty.${of}MaskedTitle`)}>
      {t(`customers.detail.empty.${of}MaskedDescription`)}
    </EmptyState>
  );
}

/**
 * What credit and loyalty movements have in common, so that the same functions can word both.
 */
interface Movement {
  type: string;
  date: string;
  userName: string | null;
  saleReference: string | null;
  reason: string | null;
}

/**
 * Makes the texts that both kinds of rows share. A stored type without a translation is shown as
 * it is instead of as a missing key. With a sale the remark names the sale; without one it is the
 * reason, or a dash when that is null.
 */
function movementTexts({ type, date, userName, saleReference: reference, reason }: Movement, t: Translate) {
  return {
    title: readText(`customers.movement.${type}`) ? t(storedKey("customers.movement", type)) : type,
    when: remarks(dateTime(date), userName),
    remark: reference ? t("customers.detail.labels.sale", { reference }) : shownReason(reason ?? "-", t),
  };
}

/**
 * A reason that can be read as a settlement is shown as the label of its payment method followed
 * directly by its details, so any separator must come with the details. Other reasons go through
 * storedWords.
 */
function shownReason(reason: string, t: Translate): string {
  const settlement = readSettlementReason(reason);
  return settlement ? paymentMethodLabel(settlement.method, t) + settlement.details : storedWords(reason);
}

/** Without a sale the reason is the row's remark already, and with one it mostly just names that sale. */
const addsReason = ({ saleReference, reason }: Movement) =>
  saleReference !== null && reason !== null && !reason.endsWith(saleReference);
