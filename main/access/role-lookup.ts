import { getDatabaseClient } from "../database/client.ts";

export type RoleWithPermissions = NonNullable<ReturnType<typeof findRoleById>>;

/** With its rights in the order in which they were given, and the number of users who hold it. */
export const findRoleById = (id: string) => findRole({ id });

/** The exact name: capital and small letters differ. */
export const findRoleByName = (name: string) => findRole({ name });

function findRole(where: { id: string } | { name: string }) {
  const db = getDatabaseClient();
  const permissions = { orderBy: { assignedAt: "asc" }, with: { permission: true } } as const;
  const role = db.one("Role", where, { with: { permissions } });
  return role && { ...role, userCount: db.count("User", { roleId: role.id }) };
}
