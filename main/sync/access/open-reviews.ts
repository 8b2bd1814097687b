// The users and roles that two tills have changed differently, until an administrator has made them equal.
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { fieldsUnderReview, mergeStatesOf } from "./merge-state.ts";
import { isUnclaimedRoot } from "./values.ts";

/** Their names on this workstation. */
export function accessUnderReview(cloudStoreId: string): string[] {
  const db = getDatabaseClient();
  const contested = mergeStatesOf(cloudStoreId).filter((state) => fieldsUnderReview(state).length > 0);
  const reviewedRoles = db.many("CloudRbacRoleReview", { cloudStoreId }).map(({ localRoleId }) => localRoleId);
  const ids = [...contested.map(({ localId }) => localId), ...reviewedRoles];
  return [
    ...db.many("Role", { id: is({ in: ids }) }).map(({ name }) => name),
    ...db
      .many("User", { id: is({ in: ids }) })
      .filter((user) => !isUnclaimedRoot(user))
      .map(({ username }) => username),
  ];
}
