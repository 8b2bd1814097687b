// Putting a ticket aside, taking it up again, and making room for a return.
import { missingForReturn } from "../../../../shared/returns/return-permissions.ts";
import { errorMessage } from "../../../shell/errors.ts";
import { watchOpenings } from "../scanner/scanner-focus.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import { type AfterSuspension, activeRecovery, isOccupied } from "../store/state.ts";
import { closeDialog, showFailure, type Till, until, watch } from "../store/till.ts";
import { isBegun } from "../ticket/ticket.ts";
import { resetTicketState } from "../ticket/ticket-actions.ts";
import { nameUnconfirmed } from "../ticket/unconfirmed.ts";
import {
  canOpenRecoveryForEdit,
  expiredRecoveries,
  isSuspensionExpired,
  type SuspensionExpiry,
  shortReference,
} from "./candidate.ts";
import { buildRecoveryDraft } from "./draft.ts";
import { flushRecoveryDraft, revisionOf, saveDurably } from "./draft-writer.ts";
import { refreshSuspendedRecoveries, reloadActiveDraft, reloadAfterRemoval, reloadRecoveries } from "./listing.ts";
import { applyRecoveryCandidate, clearTicket, confirmDiscard, runRecoveryAction } from "./recovery-actions.ts";

/**
 * Shared by the three ways to a return: straight from the till, after suspending and after
 * clearing.
 */
const newReturnPath = "/returns/new?source=pos";
const minuteMs = 60_000;

/**
 * `next` is only stored with the dialog here; `suspendTicket` acts on it once the ticket is put
 * aside.
 */
export async function openSuspensionDialog(till: Till, next: AfterSuspension = null): Promise<void> {
  // Taken before the wait, so that whatever opens during it is noticed and this dialog does not
  // cover it.
  const isUndisturbed = watchOpenings(till);
  // The last article may still be on its way.
  await until(till, ({ lookUps }) => lookUps === 0);
  // Read after the wait, since a look-up that has just ended may have added a line.
  const state = till.get();
  if (!isUndisturbed() || state.ticket.lines.length === 0 || isOccupied(state)) return;
  nameUnconfirmed(till);
  till.set({ dialog: { kind: "suspension", next } });
}

/**
 * Saves the ticket, suspends exactly that saved revision, and only then empties the till. If
 * saving or suspending fails, the reset is never reached and the ticket stays where it is.
 */
export async function suspendTicket(till: Till, expiry: SuspensionExpiry, next: AfterSuspension): Promise<void> {
  const { t, token } = till;
  const isSuspended = await runRecoveryAction(till, async () => {
    // Has to come first: the service is told which revision to suspend, and that is known from the
    // saved record.
    const record = await saveDurably(till, buildRecoveryDraft(till.get()));
    await till.service.recovery.suspend({ token, input: { ...revisionOf(record), ...expiry } });
    resetTicketState(till);
    // The ticket is already suspended at this point. A failed reload is therefore only reported;
    // if it were thrown, the whole action would count as failed.
    await reloadAfterRemoval(till).catch(() => till.notify(t("sales.posUi.suspended.refreshFailed"), "neutral"));
    till.notify(t("sales.posUi.cart.suspended"), "good");
  });
  // The dialog may have changed during the requests. Then neither the focus nor the page is moved.
  if (!isSuspended || till.get().dialog?.kind !== "suspension") return;
  closeDialog(till);
  till.refocusScanner();
  if (next === "return") till.navigate(newReturnPath);
  if (next === "list") await openSuspendedList(till);
}

export async function openSuspendedList(till: Till): Promise<void> {
  if (isOccupied(till.get())) return;
  // The dialog opens before the list is read, so the cashier sees the loading state and any error
  // inside it.
  till.set({ error: null, dialog: { kind: "suspendedList" } });
  await refreshSuspendedList(till);
}

/**
 * A failed read ends up as the error of the dialog and does not reach the caller.
 */
export async function refreshSuspendedList(till: Till): Promise<void> {
  // `dialogError` is shared with other dialogs, so it is written only while the list is still the
  // open one.
  const showInList = (dialogError: string | null) => {
    if (till.get().dialog?.kind === "suspendedList") till.set({ dialogError });
  };
  till.set({ isSuspendedListLoading: true });
  try {
    await refreshSuspendedRecoveries(till);
    showInList(null);
  } catch (failure) {
    showInList(errorMessage(failure));
  } finally {
    till.set({ isSuspendedListLoading: false });
  }
}

/** Expired tickets leave the count within a minute between two sales, and the open list is read again as often. */
export function watchSuspendedTickets(till: Till): () => void {
  // The notice of those that have expired would move a ticket under the cashier's finger.
  const tick = () => isBegun(till.get().ticket) || till.set({ suspensionNow: Date.now() });
  const clock = setInterval(tick, minuteMs);
  const stopPolling = watch(
    till,
    ({ dialog, isLocked }) => [dialog?.kind === "suspendedList" && !isLocked],
    ({ dialog, isLocked }, signal) => {
      // The callback also has to cope with a closed list or a locked till, and then starts no
      // timer.
      if (dialog?.kind !== "suspendedList" || isLocked) return;
      // Calls the reading itself and not `refreshSuspendedList`, so the rows are not disabled
      // every minute. A failure stays silent, and the next round tries again.
      const poll = setInterval(() => void refreshSuspendedRecoveries(till).catch(() => {}), minuteMs);
      signal.addEventListener("abort", () => clearInterval(poll));
    },
  );
  return () => {
    clearInterval(clock);
    stopPolling();
  };
}

/** A blocked ticket is first shown with its conflicts; resuming it from there accepts them. */
export async function restoreSuspendedTicket(till: Till, candidate: RecoveryCandidate, acceptConflicts = false) {
  // The order of the checks matters: an active recovery comes first, then a begun or expired
  // ticket leads back to a freshly read list, then conflicts are shown. The clock is asked
  // directly because `suspensionNow` moves only once a minute: a ticket that expires at 12:00:30
  // could still be listed at 12:00:40.
  if (isOccupied(till.get())) return;
  if (activeRecovery(till.get())) till.set({ dialog: { kind: "recovery" } });
  else if (isBegun(till.get().ticket) || isSuspensionExpired(candidate, Date.now())) await openSuspendedList(till);
  else if (candidate.status === "BLOCKED" && !acceptConflicts) {
    till.set({ dialog: { kind: "recovery", inspected: candidate } });
  } else if (canOpenRecoveryForEdit(candidate)) await restore(till, candidate);
}

function restore(till: Till, { record }: RecoveryCandidate): Promise<boolean> {
  // Separates two kinds of failure. Before the service has restored the ticket, the cashier gets a
  // toast and the lists are read again. Afterwards the ticket is no longer suspended, so the
  // reload is told to open the dialog for it.
  let isRestored = false;
  return runRecoveryAction(
    till,
    async () => {
      // Removes the record of a ticket that has only just been emptied.
      await flushRecoveryDraft(till);
      till.set({ recovery: { status: "asking" } });
      await till.service.recovery.restore({ token: till.token, input: revisionOf(record) });
      isRestored = true;
      // The record passed in dates from before the restoring, so the draft is read again by its
      // id.
      const active = await reloadActiveDraft(till, record.draftId);
      if (canOpenRecoveryForEdit(active)) applyRecoveryCandidate(till, active);
    },
    (failure) => {
      if (!isRestored) till.notify(errorMessage(failure), "bad");
      return reloadRecoveries(till, { openDialog: isRestored });
    },
  );
}

export async function discardSuspendedTicket(till: Till, { record }: RecoveryCandidate): Promise<void> {
  const question = till.t("sales.posUi.suspended.discardConfirm", { reference: shortReference(record.draftId) });
  if (!(await confirmDiscard(till, question, record))) return;
  const isDiscarded = await runRecoveryAction(
    till,
    async () => {
      await till.service.recovery.discard({ token: till.token, input: revisionOf(record) });
      // Takes the row away at once, without waiting for the new reading below.
      till.set({ suspended: till.get().suspended.filter((other) => other.record.draftId !== record.draftId) });
      // Discarding can also start from the recovery dialog, which then has nothing left to show.
      // The open list stays.
      if (till.get().dialog?.kind === "recovery") closeDialog(till);
    },
    () => refreshSuspendedRecoveries(till),
  );
  // Done after the action, so that a failed reading does not make the discarding itself look
  // failed.
  if (isDiscarded) await refreshSuspendedList(till);
}

/** The cashier has read the notice. A ticket that can't be removed now is in the next one. */
export async function forgetExpiredTickets(till: Till): Promise<void> {
  const expired = expiredRecoveries(till.get());
  // Compares by object identity, which relies on `expiredRecoveries` returning the very objects
  // held in `suspended`. The notice goes before the service has answered.
  till.set({ suspended: till.get().suspended.filter((candidate) => !expired.includes(candidate)) });
  try {
    // One after the other, and the first failure ends the loop. If the second of three fails, the
    // first is gone and the other two are still with the service.
    for (const { record } of expired) {
      await till.service.recovery.discard({ token: till.token, input: revisionOf(record) });
    }
  } catch (failure) {
    showFailure(till, failure);
  }
}

/** A ticket must be suspended or cleared before the till is left for a return. */
export function openReturnFlow(till: Till): void {
  const state = till.get();
  if (isOccupied(state)) return;
  if (missingForReturn(state.can).length > 0) {
    till.notify(till.t("sales.posUi.returnGuard.permission"), "bad");
    return;
  }
  till.set({ quickAction: null });
  if (isBegun(till.get().ticket)) till.set({ dialog: { kind: "returnGuard" } });
  else till.navigate(newReturnPath);
}

/**
 * If the clearing does not go through, the dialog stays open and the page is not left.
 */
export async function clearTicketForReturn(till: Till): Promise<void> {
  if (!(await clearTicket(till))) return;
  closeDialog(till);
  till.navigate(newReturnPath);
}
