// Users and roles as they are sent. The hashes of passwords and PINs travel, so that a user can sign in on every
// workstation. What makes an account the root or a role protected stays on each workstation, as do lockouts and
// time-outs.
import type { Row } from "../../../schema/tables.ts";
import { is } from "../../database/layer/index.ts";
import { collectionModule } from "../outgoing/collections.ts";
import { picked, tableKind } from "../outgoing/kinds/table-kind.ts";
import type { RecordKind } from "../outgoing/record-kind.ts";
import { endEqualConflicts } from "./equal-fields.ts";
import { takeFreedUsernames } from "./freed-usernames.ts";
import { accessEventType } from "./payload.ts";
import { isUnclaimedRoot, localRoles } from "./values.ts";
import { takeVerifiedRoles } from "./verified-roles.ts";

/** Roles belong to no store. */
const roleKind: RecordKind = {
  name: "Role",
  table: "Role",
  markings: [
    { table: "Role", id: "ROW.id" },
    { table: "RolePermission", id: "ROW.roleId" },
  ],
  read: (ids) =>
    localRoles({ id: is({ in: ids }) }).map(({ id, name, description, active, permissionKeys, ...role }) => {
      const times = { createdAt: role.createdAt.toISOString(), updatedAt: role.updatedAt.toISOString() };
      return { id, row: { entity: "ROLE", id, name, description, active, ...times, permissionKeys } };
    }),
};

const userMembers = [
  "id",
  "roleId",
  "username",
  "fullName",
  "email",
  "phone",
  "passwordHash",
  "pinHash",
  "active",
  "createdAt",
  "updatedAt",
  "deletedAt",
];

const userKind = tableKind("User", {
  shape: (user) => (isUnclaimedRoot(user as Row<"User">) ? null : { entity: "USER", ...picked(user, userMembers) }),
});

const collection = collectionModule(accessEventType, [roleKind, userKind]);

export const accessCollection: typeof collection = {
  ...collection,
  settle(round) {
    endEqualConflicts(round);
    takeFreedUsernames(round);
    takeVerifiedRoles(round);
  },
};
