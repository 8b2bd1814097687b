// Asks the service which tickets it holds for this user. The answer decides whether the till is ready.
import { errorMessage, isRefusedByLock, TranslatedError } from "../../../shell/errors.ts";
import { reportInterruptedScan } from "../scanner/scan-actions.ts";
import type { RecoveryCandidate, RecoveryListing } from "../store/records.ts";
import { activeRecovery, isReady, type TillState } from "../store/state.ts";
import { type Till, watch } from "../store/till.ts";
import { autosave, isSavable } from "./draft-writer.ts";

/** Waits for the saves under way, so that the answer holds the ticket's last revision. */
const askForListing = (till: Till): Promise<RecoveryListing> =>
  till.enqueueRecoveryWrite(() => till.service.recovery.getAvailable({ token: till.token }));

/** When the page opens and at each unlock. */
export const watchAvailability = (till: Till) =>
  watch(
    till,
    ({ isLocked }) => [isLocked],
    ({ isLocked, can }, signal) => {
      // Whoever may not sell has no tickets to go on with.
      if (!isLocked && can("sales.create")) void checkAvailability(till, signal);
    },
  );

async function checkAvailability(till: Till, signal: AbortSignal): Promise<void> {
  const { lines } = till.get().ticket;
  // The lock may have caught a change before it was saved. The listing would offer the older ticket in its place.
  if (isSavable(till.get()) && !(await autosave(till))) return;
  if (signal.aborted) return;
  if (isOnScreen(till.get())) return keepTicket(till);
  // A candidate stays in its dialog meanwhile. Without one, that dialog would say that recovery is unavailable.
  if (!activeRecovery(till.get())) till.set({ recovery: { status: "asking" }, saveError: null });
  try {
    const listing = await askForListing(till);
    if (signal.aborted) return;
    applyListing(till, listing, false);
    // The saved ticket takes the place of the one on the screen, without what was scanned while it was looked for.
    if (listing.active && till.get().ticket.lines !== lines) reportInterruptedScan(till);
  } catch (failure) {
    if (!signal.aborted && !isRefusedByLock(failure)) offerRetry(till, failure);
  }
}

/** After a lock the saved ticket is the one on the screen. After a restart it would be missing there. */
const isOnScreen = (state: TillState): boolean => isReady(state) && state.record?.state === "DRAFT";

async function keepTicket(till: Till): Promise<void> {
  // What the lock has refused can be tried again.
  if (till.get().dialog?.kind === "recovery") till.set({ dialog: null, error: null });
  await refreshSuspendedRecoveries(till).catch(() => {});
}

/** Resolves to the active candidate. The recovery dialog is open afterwards when asked for or needed, else closed. */
export async function reloadRecoveries(till: Till, { openDialog = false } = {}) {
  try {
    const listing = await askForListing(till);
    applyListing(till, listing, openDialog);
    return listing.active;
  } catch (failure) {
    if (till.get().recovery.status === "asking") offerRetry(till, failure);
    throw failure;
  }
}

/** Shows the record as the service has left it. */
export const showRecordAgain = (till: Till) => reloadRecoveries(till, { openDialog: true });

/** Lists again, and insists that the record which has just become the user's draft is the active one. */
export async function reloadActiveDraft(till: Till, draftId: string): Promise<RecoveryCandidate> {
  const active = await reloadRecoveries(till);
  if (active?.record.draftId === draftId && active.record.state === "DRAFT") return active;
  throw new TranslatedError(till.t("errors.RECOVERY_NOT_FOUND"));
}

/** After the active record has been removed: the till is ready even when the listing fails. */
export async function reloadAfterRemoval(till: Till): Promise<void> {
  till.set({ record: null, saveError: null });
  try {
    applyListing(till, await askForListing(till), false);
  } catch (failure) {
    till.set({ recovery: { status: "ready" }, dialog: withoutRecoveryDialog(till.get()) });
    throw failure;
  }
}

/** Takes only the suspended tickets from the listing: its active candidate is the ticket on the screen. */
export async function refreshSuspendedRecoveries(till: Till): Promise<void> {
  const { suspended } = await askForListing(till);
  till.set({ suspended, suspensionNow: Date.now() });
}

function applyListing(till: Till, listing: RecoveryListing, openDialog: boolean): void {
  const { active, suspended, quarantined, correlationId } = listing;
  const state = till.get();
  till.set({
    recovery: active ? { status: "pending", candidate: active } : { status: "ready" },
    record: active?.record ?? null,
    saveError: state.recovery.status === "failed" ? null : state.saveError,
    suspended,
    suspensionNow: Date.now(),
    quarantine: { quarantined, correlationId },
    dialog: openDialog || active || quarantined ? { kind: "recovery" } : withoutRecoveryDialog(state),
  });
}

const withoutRecoveryDialog = ({ dialog }: TillState) => (dialog?.kind === "recovery" ? null : dialog);

function offerRetry(till: Till, failure: unknown): void {
  till.set({ recovery: { status: "failed" }, saveError: errorMessage(failure), dialog: { kind: "recovery" } });
}
