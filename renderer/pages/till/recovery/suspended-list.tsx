/*
 * Shows tickets that were put aside, in two views over the same till state: a dialog that lists
 * those that can still be taken up, and a notice naming those that have expired. Neither view
 * keeps a copy. Each render picks its candidates from the state, and the buttons call the
 * suspension actions or set another dialog, whose changes come back through the state. Both views
 * describe the articles of a ticket with the same helper, so a ticket reads alike before and after
 * it expires.
 */
import { Clock, RefreshCw } from "lucide-react";
import { sumCents } from "../../../../shared/pricing/amounts.ts";
import { receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber } from "../../../shell/format.ts";
import { Button, EmptyState, ErrorLine, Modal, Notice } from "../../../shell/kit/index.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import { activeRecovery } from "../store/state.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import { leftoversText } from "../ticket/leftovers.ts";
import { countUnits, isBegun } from "../ticket/ticket.ts";
import { expiredRecoveries, shortReference, visibleSuspendedRecoveries } from "./candidate.ts";
import styles from "./recovery.module.css";
import {
  discardSuspendedTicket,
  forgetExpiredTickets,
  openSuspensionDialog,
  refreshSuspendedList,
  restoreSuspendedTicket,
} from "./suspension-actions.ts";
import { useFocusWhenEnabled } from "./use-focus-when-enabled.ts";

export function SuspendedList() {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  // The count in the title, the empty state and the rows all come from this one list, so they
  // can't disagree.
  const candidates = visibleSuspendedRecoveries(state);
  const isBusy = state.busy !== null;
  // An active recovery or a begun ticket takes away resuming from every row, because the till
  // holds one ticket at a time. Discarding stays possible.
  const hasActive = activeRecovery(state) !== null;
  const hasTicket = isBegun(state.ticket);
  // Null when there are no leftovers to name. The text also decides the way out that the notice
  // offers: leftovers can be cleared, anything else can be suspended. `openSuspensionDialog` gives
  // up on a ticket without lines, so suspending would not help there.
  const leftovers = leftoversText(state, t);
  const close = () => closeDialog(till);
  // `as const` keeps "button" and "secondary" as literal types instead of plain strings. A busy
  // till disables every button that spreads these props.
  const button = { type: "button", variant: "secondary", disabled: isBusy } as const;
  // The state holds one dialog, so setting another kind replaces this list.
  const showActive = (
    <Button {...button} size="sm" onClick={() => till.set({ dialog: { kind: "recovery" } })}>
      {t("sales.posUi.suspended.reviewActive")}
    </Button>
  );
  const clearCurrent = (
    <Button {...button} size="sm" onClick={() => till.set({ dialog: { kind: "clear" } })}>
      {t("sales.posUi.quick.clear")}
    </Button>
  );
  // "list" travels through the suspension dialog to `suspendTicket`, which opens this list again
  // once the ticket is put aside.
  const suspendCurrent = (
    <Button {...button} size="sm" onClick={() => openSuspensionDialog(till, "list")}>
      {t("sales.posUi.suspended.suspendCurrent")}
    </Button>
  );

  return (
    <Modal
      open
      size="lg"
      title={t("sales.posUi.suspended.title", { count: candidates.length })}
      closeDisabled={isBusy}
      onClose={close}
      footer={
        <>
          <Button
            {...button}
            icon={RefreshCw}
            loading={state.isSuspendedListLoading}
            onClick={() => refreshSuspendedList(till)}
          >
            {t("sales.posUi.suspended.refresh")}
          </Button>
          <Button {...button} onClick={close}>
            {t("common.actions.close")}
          </Button>
        </>
      }
    >
      <ErrorLine>{state.dialogError}</ErrorLine>
      {hasActive && (
        <Notice slim role="status" action={showActive}>
          {t("sales.posUi.suspended.activeRecoveryGuidance")}
        </Notice>
      )}
      {hasTicket && (
        <Notice slim role="status" action={leftovers ? clearCurrent : suspendCurrent}>
          {leftovers ?? t("sales.posUi.suspended.activeCartGuidance")}
        </Notice>
      )}
      {candidates.length === 0 ? (
        <EmptyState icon={Clock} title={t("sales.posUi.suspended.empty")} />
      ) : (
        <ul>
          {candidates.map((candidate, index) => (
            <SuspendedTicket
              key={candidate.record.draftId}
              candidate={candidate}
              isFirst={index === 0}
              disabled={isBusy || state.isSuspendedListLoading}
              canResume={!hasActive && !hasTicket}
            />
          ))}
        </ul>
      )}
    </Modal>
  );
}

interface SuspendedTicketProps {
  candidate: RecoveryCandidate;
  isFirst: boolean;
  /**
   * Set while the till is busy or the list is being read. It stops both buttons, whereas
   * `canResume` stops only the one for resuming.
   */
  disabled: boolean;
  canResume: boolean;
}

/**
 * The note heads the row if there is one, with the reference small beside it; otherwise the
 * reference is the heading. A blocked candidate gets the label for reviewing, since
 * `restoreSuspendedTicket` first shows its conflicts.
 */
function SuspendedTicket({ candidate, isFirst, disabled, canResume }: SuspendedTicketProps) {
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const { draftId, updatedAt, expiresAt, draft } = candidate.record;
  const reference = t("sales.posUi.suspended.reference", { reference: shortReference(draftId) });
  // A note of blanks only becomes an empty text, which is falsy, so the row falls back to the
  // reference.
  const note = draft.note?.trim();
  // Tested by type and not by truth further down, so that a total of 0 still shows as a known
  // amount.
  const { observedTotalCents } = draft;
  // Received amounts of 500 and 250 cents give 750. The row shows the sum only if the draft has at
  // least one payment.
  const receivedAmount = amountText(sumCents(draft.payments.map(receivedCents)));
  // Only the first row may take the focus, or the rows would compete for it. While the list loads
  // this is false; when loading ends it turns true and the button gets the focus.
  const resumeButton = useFocusWhenEnabled(isFirst && canResume && !disabled);
  return (
    <li className={styles.suspended}>
      <div>
        <h3 className="row">
          <span className="cut" title={note}>
            {note || reference}
          </span>
          {note && <small className="soft">{reference}</small>}
        </h3>
        <p className="small soft">
          {t("sales.posUi.suspended.savedAt", { date: dateTime(updatedAt) })} ·{" "}
          {expiresAt
            ? t("sales.posUi.suspended.expiresAt", { date: dateTime(expiresAt) })
            : t("sales.posUi.suspended.noExpiry")}
        </p>
        <p className="small">{itemsText(candidate, t)}</p>
        <p className="small">
          {t("sales.posUi.suspended.itemCount", { count: countUnits(draft.items) })} ·{" "}
          {candidate.customerName && `${candidate.customerName} · `}
          <b>
            {typeof observedTotalCents === "number"
              ? t("sales.posUi.suspended.savedTotal", { amount: amountText(observedTotalCents) })
              : t("sales.posUi.suspended.totalUnknown")}
            {draft.payments.length > 0 && ` · ${t("sales.posUi.suspended.received", { amount: receivedAmount })}`}
          </b>
        </p>
      </div>
      <Button
        ref={resumeButton}
        type="button"
        variant="secondary"
        size="sm"
        disabled={disabled || !canResume}
        onClick={() => restoreSuspendedTicket(till, candidate)}
      >
        {t(candidate.status === "BLOCKED" ? "sales.posUi.suspended.review" : "sales.posUi.suspended.resume")}
      </Button>
      <Button
        type="button"
        variant="danger"
        size="sm"
        disabled={disabled}
        onClick={() => discardSuspendedTicket(till, candidate)}
      >
        {t("sales.posUi.suspended.discard")}
      </Button>
    </li>
  );
}

/** What was on the tickets that have expired. It stands on the page until the cashier closes it. */
export function ExpiredTickets() {
  const { t } = useI18n();
  const till = useTill();
  const amountText = useAmountText();
  const expired = expiredRecoveries(useTillState());
  // Must stay below the hooks: React needs the same hooks in the same order on every render.
  if (expired.length === 0) return null;
  // Parts may be missing: no customer name, or `false` for an unknown total. The list below
  // filters these out before joining, so no stray separator appears.
  const contentOf = (candidate: RecoveryCandidate) => {
    const { draftId, draft } = candidate.record;
    return [
      draft.note?.trim() || t("sales.posUi.suspended.reference", { reference: shortReference(draftId) }),
      candidate.customerName,
      itemsText(candidate, t),
      typeof draft.observedTotalCents === "number" && amountText(draft.observedTotalCents),
    ];
  };
  // Closing is more than hiding: `forgetExpiredTickets` also asks the service to discard these
  // tickets.
  const close = (
    <Button type="button" variant="secondary" size="sm" onClick={() => forgetExpiredTickets(till)}>
      {t("common.actions.close")}
    </Button>
  );
  return (
    <Notice slim tone="warning" role="alert" title={t("sales.posUi.suspended.expired")} action={close}>
      <ul className={styles.expired}>
        {expired.map((candidate) => (
          <li key={candidate.record.draftId}>{contentOf(candidate).filter(Boolean).join(" · ")}</li>
        ))}
      </ul>
    </Notice>
  );
}

const namedLines = 3;

/**
 * Names the first lines of the draft and counts the rest. The products come with the candidate, so
 * no look-up is needed while rendering.
 */
function itemsText({ record: { draft }, products }: RecoveryCandidate, t: Translate): string {
  const names = draft.items.slice(0, namedLines).map(({ productId, variantId, quantity }) => {
    // An article that is not among the candidate's products gets the text for an unavailable
    // product. Its variant is then undefined too, and only the quantity and that text remain.
    const product = products.find(({ id }) => id === productId);
    const variant = product?.variants.find(({ id }) => id === variantId);
    const name = product?.name ?? t("sales.posUi.recovery.productUnavailable");
    return `${formatNumber(quantity)} × ${name}${variant ? ` · ${variant.name}` : ""}`;
  });
  // Counts lines, not units. Five lines give three names and a rest of 2; two lines give two names
  // and 0, and then nothing is added.
  const count = draft.items.length - names.length;
  return [...names, ...(count > 0 ? [t("sales.posUi.suspended.moreItems", { count })] : [])].join(" · ");
}
