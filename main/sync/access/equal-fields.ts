// A field that two tills have changed differently is under review until both hold the same value. An administrator can
// type the cloud's value here, and no event announces that.
import type { Round } from "../outgoing/module.ts";
import { conflictingStates, fieldsUnderReview, isCollision, type MergeState, settleFields } from "./merge-state.ts";
import { fingerprint, type Values } from "./three-way-merge.ts";
import { findLocalRole, findLocalUser, rightsFields, roleValues, userValues } from "./values.ts";

export function endEqualConflicts({ cloudStoreId }: Round): void {
  for (const state of conflictingStates(cloudStoreId).filter((state) => !isCollision(state))) {
    const values = localValues(state);
    const equal = fieldsUnderReview(state).filter(
      (field) => field in values && fingerprint(values[field]) === state.fields[field]?.remoteHash,
    );
    if (equal.length > 0) settleFields(state, equal);
  }
}

/** Without the rights of a role, whose review ends in its own way. */
function localValues({ entityType, localId }: MergeState): Values {
  if (entityType === "User") {
    const user = findLocalUser(localId);
    return user ? userValues(user) : {};
  }
  const role = findLocalRole(localId);
  const values = Object.entries(role ? roleValues(role) : {});
  return Object.fromEntries(values.filter(([field]) => !rightsFields.some((right) => right === field)));
}
