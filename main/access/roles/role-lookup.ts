import { z } from "zod";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";

export type RoleWithPermissions = NonNullable<ReturnType<typeof findRoleById>>;

/** Includes the role's permissions, in the order they were granted, and its number of users. */
const findRoleById = (id: string) => findRole({ id });

/** The name is case-sensitive. */
export const findRoleByName = (name: string) => findRole({ name });

function findRole(where: { id: string } | { name: string }) {
  const db = getDatabaseClient();
  const permissions = { orderBy: { assignedAt: "asc" }, with: { permission: true } } as const;
  const role = db.one("Role", where, { with: { permissions } });
  return role && { ...role, userCount: db.count("User", { roleId: role.id }) };
}

/** Validates the id, which may come straight from a payload, and throws if the role does not exist. */
export const loadRole = (id: string): RoleWithPermissions =>
  assertFound(findRoleById(z.string().parse(id)), "Rôle introuvable.");

export function loadWritableRole(id: string): RoleWithPermissions {
  const role = loadRole(id);
  if (role.isProtected) throw new AppError("ROLE_PROTECTED", "Rôle protégé.");
  return role;
}
