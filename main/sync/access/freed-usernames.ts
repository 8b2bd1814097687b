// While a username belongs to two accounts, this workstation keeps its own and does not take over the cloud's. Renaming
// the local account ends that, and no event announces it.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { unlessRefused } from "../identity/dependencies.ts";
import type { Round } from "../outgoing/module.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { identifyUsers, importUsers } from "./import-users.ts";
import { contestedStates, forgetMergeState, isCollision, type MergeState, settleFields } from "./merge-state.ts";
import { accessEventType, type UserRow } from "./payload.ts";
import { proofFor } from "./proof.ts";
import { fingerprint } from "./three-way-merge.ts";
import { findLocalUser } from "./values.ts";

/** Takes over what the cloud was last known to hold. Without a proof of that, the next version brings it. */
export function takeFreedUsernames({ cloudStoreId, storeId }: Round): void {
  for (const state of contestedStates(cloudStoreId)) {
    const row = proofFor(state)?.row;
    const local = findLocalUser(state.localId);
    if (!local || row?.entity !== "USER") continue;
    const isSettled = isCollision(state) ? separate(state, local, row, storeId) : rename(state, local, row);
    if (isSettled) oweCollection(accessEventType);
  }
}

/** The cloud's account was never stored here. */
function separate(state: MergeState, local: Row<"User">, row: UserRow, storeId: string): boolean {
  if (local.username === row.username) return false;
  const { cloudStoreId, storeRevision } = state;
  const context = { storeId, cloudStoreId, storeRevision, sourceDeviceId: null, payloadJson: JSON.stringify(row) };
  const importAccount = () => {
    forgetMergeState(state);
    importUsers(context, identifyUsers(context, [row]));
    return true;
  };
  return unlessRefused(() => transaction(importAccount)) ?? false;
}

/** The cloud's account is known here, but was renamed there to the username of another local one. */
function rename(state: MergeState, local: Row<"User">, { username }: UserRow): boolean {
  const isRenamedHere = fingerprint(local.username) !== state.fields.username?.commonHash;
  if (!isRenamedHere) {
    if (getDatabaseClient().count("User", { username }) > 0) return false;
    getDatabaseClient().update("User", { id: local.id }, { username });
  }
  settleFields(state, ["username"]);
  return true;
}
