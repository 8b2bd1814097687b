// What the cashier may do with a ticket that the service has kept.
import { type CartRecoveryConflictCode, maxSuspensionMinutes } from "../../../../shared/sales/cart-recovery.ts";
import { readWholeNumber } from "../../../shell/typed-numbers.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import type { TillState } from "../store/state.ts";

// Other blocking conflicts, such as missing stock, can be put right on the ticket.
const nonCopyableConflicts: CartRecoveryConflictCode[] = ["PRODUCT_DELETED", "VARIANT_DELETED", "VARIANT_INACTIVE"];
const nonEditableConflicts: CartRecoveryConflictCode[] = [...nonCopyableConflicts, "CASH_SESSION_CLOSED"];

const isBlockedBy = ({ conflicts }: RecoveryCandidate, codes: readonly CartRecoveryConflictCode[]) =>
  conflicts.some(({ severity, code }) => severity === "BLOCKING" && codes.includes(code));

export const canOpenRecoveryForEdit = (candidate: RecoveryCandidate): boolean =>
  !isBlockedBy(candidate, nonEditableConflicts);

export function recoveryDialogCapabilities(candidate: RecoveryCandidate) {
  const { state } = candidate.record;
  return {
    resume: (state === "DRAFT" || state === "SUSPENDED") && canOpenRecoveryForEdit(candidate),
    retry: state === "SUBMITTING" && candidate.status !== "BLOCKED",
    copyForEdit: state === "SUBMITTING" && !isBlockedBy(candidate, nonCopyableConflicts),
  };
}

export const isSuspensionExpired = ({ record }: RecoveryCandidate, now: number): boolean =>
  record.expiresAt !== null && Date.parse(record.expiresAt) <= now;

/** Newest first. */
export const visibleSuspendedRecoveries = ({ suspended, suspensionNow }: TillState): RecoveryCandidate[] =>
  suspended
    .filter((candidate) => !isSuspensionExpired(candidate, suspensionNow))
    .sort((a, b) => Date.parse(b.record.updatedAt) - Date.parse(a.record.updatedAt));

/** Nobody can take them up any more. They stay until the cashier has read what was on them. */
export const expiredRecoveries = ({ suspended, suspensionNow }: TillState): RecoveryCandidate[] =>
  suspended.filter((candidate) => isSuspensionExpired(candidate, suspensionNow));

/** Only for a ticket, whose id is random. The ids of stored records begin with their time. */
export const shortReference = (id: string): string => id.slice(0, 8).toUpperCase();

export const suspensionChoices = ["endOfDay", "24h", "48h", "custom"] as const;
export type SuspensionChoice = (typeof suspensionChoices)[number];
export type SuspensionExpiry = { untilEndOfDay: true } | { durationMinutes: number };

export const maxSuspensionHours = maxSuspensionMinutes / 60;

const fixedHours = { "24h": 24, "48h": 48 };

/** Null while the custom hours are not a whole number in range. */
export function suspensionExpiry(choice: SuspensionChoice, customHours: string): SuspensionExpiry | null {
  if (choice === "endOfDay") return { untilEndOfDay: true };
  const hours =
    choice === "custom" ? readWholeNumber(customHours, { min: 1, max: maxSuspensionHours }).value : fixedHours[choice];
  return hours === null ? null : { durationMinutes: hours * 60 };
}
