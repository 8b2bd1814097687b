/*
 * Asks how long a ticket should be kept and then puts it aside. The choice and the typed hours
 * live in the dialog, and the expiry is worked out from them on every render; while there is none,
 * confirming is disabled. A valid expiry goes to `suspendTicket` together with `next`, and
 * progress and errors come back through the till state. The preview turns the same expiry into a
 * date and follows the clock while the dialog is open.
 */
import { CalendarClock, Clock, Moon, Pause, ReceiptText, SlidersHorizontal } from "lucide-react";
import { useEffect, useState } from "react";
import { nextLocalMidnight } from "../../../../shared/sales/cart-recovery.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Button, CancelButton, classNames, Modal, Money, Notice, QuantityField } from "../../../shell/kit/index.ts";
import type { AfterSuspension } from "../store/state.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import { countUnits } from "../ticket/ticket.ts";
import { isPriced, totalsOf } from "../ticket/totals.ts";
import {
  maxSuspensionHours,
  type SuspensionChoice,
  type SuspensionExpiry,
  suspensionChoices,
  suspensionExpiry,
} from "./candidate.ts";
import styles from "./recovery.module.css";
import { suspendTicket } from "./suspension-actions.ts";

/**
 * Needs an entry for every choice, because `DurationOption` looks its icon up by the choice.
 */
const choiceIcons = { endOfDay: Moon, "24h": Clock, "48h": Clock, custom: SlidersHorizontal };
const minuteMs = 60_000;

export function SuspensionDialog({ next }: { next: AfterSuspension }) {
  const { t } = useI18n();
  const till = useTill();
  const { ticket, busy, dialogError } = useTillState();
  // For a ticket with payments the choices are hidden. This initial value then stays, and its
  // expiry is what gets handed on.
  const [choice, setChoice] = useState<SuspensionChoice>("24h");
  // Kept as typed text, so that an empty field can be told apart from a wrong entry.
  const [hours, setHours] = useState("");
  const expiry = suspensionExpiry(choice, hours);
  const isBusy = busy !== null;
  // Money keeps a ticket waiting, however long that takes.
  const isPaid = ticket.payments.length > 0;
  const close = () => closeDialog(till);
  const max = maxSuspensionHours;
  // An empty field is not an error yet: the hint stays and only the confirm button is disabled.
  // The error replaces the hint once something is typed that gives no expiry.
  const hoursError = !expiry && hours !== "" && t("sales.posUi.suspension.invalidHours", { max });

  // The confirm button has no handler of its own; submitting goes through `onSubmit`. That checks
  // the expiry again, so a submit without a valid one does nothing.
  return (
    <Modal
      open
      icon={Pause}
      title={t("sales.posUi.suspension.title")}
      firstFocus=":checked"
      error={dialogError}
      closeDisabled={isBusy}
      onSubmit={() => expiry && suspendTicket(till, expiry, next)}
      onClose={close}
      footer={
        <>
          <CancelButton disabled={isBusy} onClick={close} />
          <Button loading={isBusy} disabled={!expiry}>
            {t("sales.posUi.suspension.confirm")}
          </Button>
        </>
      }
    >
      <p className="small soft">{t(isPaid ? "sales.posUi.suspension.paid" : "sales.posUi.suspension.description")}</p>
      <TicketSummary />
      <fieldset className={styles.durations} disabled={isBusy} hidden={isPaid}>
        <legend>{t("sales.posUi.suspension.duration")}</legend>
        {suspensionChoices.map((one) => (
          <DurationOption key={one} choice={one} isChosen={one === choice} onChoose={() => setChoice(one)} />
        ))}
      </fieldset>
      {choice === "custom" && (
        <QuantityField
          label={t("sales.posUi.suspension.customHours")}
          hint={!hoursError && t("sales.posUi.suspension.customRange", { max })}
          error={hoursError}
          value={hours}
          onValue={setHours}
        />
      )}
      {!isPaid && <ExpiryPreview expiry={expiry} />}
    </Modal>
  );
}

function TicketSummary() {
  const { t } = useI18n();
  const state = useTillState();
  // Only a count of exactly 1 takes the text for one item; 2 takes the one for many. The total is
  // left out until the ticket is priced.
  const units = countUnits(state.ticket.lines);
  return (
    <div className="row">
      <ReceiptText className="icon soft" />
      <b>{t("sales.posUi.suspension.cartSummary")}</b>
      <span className="soft">
        {t(`sales.posUi.suspension.${units === 1 ? "oneItem" : "manyItems"}`, { count: units })}
      </span>
      {isPriced(state) && <Money cents={totalsOf(state).totalCents} className={classNames("push", styles.total)} />}
    </div>
  );
}

/**
 * The shared input name makes the options one radio group, so the arrow keys move between them.
 * Which one is checked is decided by the dialog alone.
 */
function DurationOption(props: { choice: SuspensionChoice; isChosen: boolean; onChoose: () => void }) {
  const { choice, isChosen, onChoose } = props;
  const { t } = useI18n();
  // The capital letter is needed: JSX would read a lowercase name as an HTML tag.
  const ChoiceIcon = choiceIcons[choice];
  return (
    <label className="check">
      <input type="radio" name="suspension-duration" checked={isChosen} onChange={onChoose} />
      <span>
        {t(`sales.posUi.suspension.${choice}`)}
        <small>{t(`sales.posUi.suspension.${choice}Hint`)}</small>
      </span>
      <ChoiceIcon className="icon soft push" />
    </label>
  );
}

/**
 * For display only. The service receives the expiry itself, not this date, so the date may move on
 * while the dialog stays open.
 */
function ExpiryPreview({ expiry }: { expiry: SuspensionExpiry | null }) {
  const { t } = useI18n();
  const now = useMinuteClock();
  // Without an expiry this stays null and the prompt is shown instead. A duration of 90 minutes
  // gives 90 × 60,000 = 5,400,000 ms after `now`.
  const endsAt =
    expiry &&
    ("untilEndOfDay" in expiry ? nextLocalMidnight(now) : new Date(now.getTime() + expiry.durationMinutes * minuteMs));
  // Rounded up, so a started minute counts: with 44 minutes and 40 seconds to midnight it is 45,
  // and the warning shows. Durations get Infinity, which never passes the test for 60 or less.
  const minutesLeft =
    endsAt && "untilEndOfDay" in expiry ? Math.ceil((endsAt.getTime() - now.getTime()) / minuteMs) : Infinity;
  return (
    <Notice slim icon={CalendarClock} title={t("sales.posUi.suspension.expiryLabel")}>
      {endsAt
        ? t("sales.posUi.suspension.expiresAt", { date: dateTime(endsAt) })
        : t("sales.posUi.suspension.customPrompt")}
      {minutesLeft <= 60 && <p className="watch">{t("sales.posUi.suspension.endOfDaySoon", { count: minutesLeft })}</p>}
    </Notice>
  );
}

/** Moves on just after each full minute, when the shown time changes. */
function useMinuteClock(): Date {
  const [now, setNow] = useState(() => new Date());
  // Each tick sets a new `now`, which runs the effect again and plans the next tick. The clean-up
  // drops the pending timer when the dialog closes.
  useEffect(() => {
    // At 12:34:56.200 the remainder is 56,200 ms, so the wait is 60,000 − 56,200 + 50 = 3,850 ms
    // and ends at 12:35:00.050. The extra 50 ms keep it from firing just before the turn of the
    // minute.
    const timer = setTimeout(() => setNow(new Date()), minuteMs - (now.getTime() % minuteMs) + 50);
    return () => clearTimeout(timer);
  }, [now]);
  return now;
}
