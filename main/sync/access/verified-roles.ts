// While the rights of a role are under review, the cloud gives the role to nobody here. This makes up for it afterwards.
import type { Row } from "../../../schema/tables.ts";
import { endSessions } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import type { Round } from "../outgoing/module.ts";
import { endRoleReviews } from "../role-review.ts";
import { onlyFields, recordApplied } from "./import-context.ts";
import { type MergeState, settleFields, withheldStates } from "./merge-state.ts";
import { proofFor } from "./proof.ts";
import { fingerprint } from "./three-way-merge.ts";
import { findLocalRole, findLocalUser, hasOpenRoleReview, incomingUserValues } from "./values.ts";

/** Both sides can become equal without an event: a new version of the application changes its system roles itself. */
export function takeVerifiedRoles({ cloudStoreId }: Round): void {
  transaction(() => {
    endRoleReviews(cloudStoreId);
    for (const state of withheldStates(cloudStoreId)) {
      const local = findLocalUser(state.localId);
      if (local && !local.isRootSuperAdmin) takeRole(state, local);
    }
  });
}

function takeRole(state: MergeState, local: Row<"User">): void {
  const row = proofFor(state)?.row;
  if (row?.entity !== "USER") return;
  const { roleId, active } = incomingUserValues(row);
  if (!findLocalRole(roleId) || hasOpenRoleReview(state.cloudStoreId, row.roleId)) return;
  const fields = (["roleId", "active"] as const).filter((field) => isWithheld(state, field, local[field]));
  if (fields.length === 0) return;
  getDatabaseClient().update("User", { id: local.id }, onlyFields({ roleId, active }, fields));
  endSessions({ userId: local.id }, now());
  settleFields(state, fields);
  recordApplied({ ...state, storeId: local.storeId, sourceDeviceId: null }, row, local.id, fields);
}

/** A new account was stored without role and inactive. Whatever an administrator has decided here since then stays. */
function isWithheld({ fields }: MergeState, field: "roleId" | "active", value: string | boolean | null): boolean {
  const state = fields[field];
  if (state?.reason !== "protected_or_unverified_field" || state.conflict) return false;
  return state.commonHash === null ? !value : state.commonHash === fingerprint(value);
}
