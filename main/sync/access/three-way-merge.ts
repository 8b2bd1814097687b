// Decides per field between the local value and the cloud's, from the last value that both sides held.
// Only hashes are compared and kept, so the state of a merge reveals no password or PIN.
import { sha256 } from "../contract/digests.ts";

export type FieldValue = string | boolean | null | readonly string[];
export type Values = Readonly<Record<string, FieldValue>>;

interface FieldState {
  /** Null until both sides have held the same value. */
  commonHash: string | null;
  remoteHash: string;
  /** Both sides changed the field. It stays so until they agree again. */
  conflict: boolean;
  reason?: unknown;
}
export type FieldStates = Record<string, FieldState>;

export interface MergePlan {
  /** The fields that take the received value. */
  apply: string[];
  /** The fields that differ and keep their local value. The other two lists are parts of this one. */
  preserved: string[];
  conflicts: string[];
  requiresReview: string[];
}

export const emptyPlan = (): MergePlan => ({ apply: [], preserved: [], conflicts: [], requiresReview: [] });

/** A list counts as a set. */
export const fingerprint = (value: FieldValue | undefined): string =>
  sha256(JSON.stringify(Array.isArray(value) ? [...new Set(value)].sort() : (value ?? null)));

export const differingFields = (local: Values, remote: Values): string[] =>
  Object.keys(remote).filter((field) => fingerprint(local[field]) !== fingerprint(remote[field]));

const reviewReasons: readonly unknown[] = ["initial_divergence", "protected_or_unverified_field", "postponed"];

export const isUnderReview = ({ conflict, reason }: FieldState): boolean => conflict || reviewReasons.includes(reason);

/** A denied field has kept its local value. */
export const isProtected = (state: FieldState | undefined): boolean =>
  state?.reason === "protected_or_unverified_field";

const isPostponed = ({ conflict, reason }: FieldState): boolean => !conflict && reason === "postponed";

/** A local change that the cloud has not confirmed yet does not end the convergence. */
export const isConverged = (state: FieldState): boolean =>
  state.commonHash === state.remoteHash && !isUnderReview(state);

export const convergedAt = (hash: string): FieldState => ({ commonHash: hash, remoteHash: hash, conflict: false });

const haveBothMoved = ({ commonHash, ...before }: FieldState, localHash: string, remoteHash: string): boolean =>
  commonHash !== null && (before.conflict || (commonHash !== localHash && before.remoteHash !== remoteHash));

/**
 * A denied field is never applied, whatever its history. A postponed one is applied as soon as it can be, unless it is
 * changed here first. `resetHere` names the credentials whose local reset is later than the received one.
 */
export function mergeFields(
  known: FieldStates,
  local: Values,
  remote: Values,
  denied: readonly string[],
  postponed: readonly string[] = [],
  resetHere: readonly string[] = [],
) {
  const plan = emptyPlan();
  const fields = { ...known };
  for (const [field, value] of Object.entries(remote)) {
    const [localHash, remoteHash] = [fingerprint(local[field]), fingerprint(value)];
    const before = isCredential(field)
      ? withoutLostReset(known[field], localHash, remoteHash, resetHere.includes(field))
      : known[field];
    const isDenied = denied.includes(field);
    const isUnchangedHere =
      before?.commonHash === localHash && !before.conflict && (before.remoteHash === localHash || isPostponed(before));
    if (localHash === remoteHash) {
      fields[field] = convergedAt(remoteHash);
    } else if (isUnchangedHere && !isDenied && !postponed.includes(field)) {
      fields[field] = convergedAt(remoteHash);
      plan.apply.push(field);
    } else if (isUnchangedHere && !isDenied) {
      fields[field] = { commonHash: localHash, remoteHash, conflict: false, reason: "postponed" };
      plan.preserved.push(field);
      plan.requiresReview.push(field);
    } else {
      const state = preservedState(before, localHash, remoteHash, isDenied);
      fields[field] = state;
      plan.preserved.push(field);
      if (state.conflict) plan.conflicts.push(field);
      if (isUnderReview(state)) plan.requiresReview.push(field);
    }
  }
  return { plan, fields };
}

const credentials: readonly string[] = ["passwordHash", "pinHash"];

export const isCredential = (field: string): boolean => credentials.includes(field);

/** Even equal PINs have different hashes, so two resets would be in conflict for ever. The later one wins. */
function withoutLostReset(
  before: FieldState | undefined,
  localHash: string,
  remoteHash: string,
  isLaterHere: boolean,
): FieldState | undefined {
  if (!before || !haveBothMoved(before, localHash, remoteHash)) return before;
  return convergedAt(isLaterHere ? remoteHash : localHash);
}

function preservedState(before: FieldState | undefined, localHash: string, remoteHash: string, isDenied: boolean) {
  const commonHash = before?.commonHash ?? null;
  const state = { commonHash, remoteHash, conflict: before ? haveBothMoved(before, localHash, remoteHash) : false };
  if (isDenied) return { ...state, reason: "protected_or_unverified_field" };
  if (state.conflict) return { ...state, reason: "concurrent_changes" };
  return { ...state, reason: commonHash ? "local_change_pending" : "initial_divergence" };
}

/** The state after the cloud has confirmed values that this workstation published. */
export function confirmFields(known: FieldStates, local: Values, confirmed: Values): FieldStates {
  const stateOf = (field: string, hash: string): FieldState => {
    const before = known[field];
    if (fingerprint(local[field]) === hash) return convergedAt(hash);
    // A field under review is published with the cloud's value, so its confirmation settles nothing.
    if (before && isUnderReview(before)) return { ...before, remoteHash: hash };
    return { ...convergedAt(hash), reason: "local_change_pending" };
  };
  return Object.fromEntries(
    Object.entries(confirmed).map(([field, value]) => [field, stateOf(field, fingerprint(value))]),
  );
}
