// Validation and auditing shared by all changes to a role.
import { z } from "zod";
import { AppError } from "../../runtime/errors.ts";
import { optionalText, requiredText } from "../../runtime/schemas.ts";
import { type AuditEntry, writeAuditLog } from "../audit/audit.ts";
import type { SessionContext } from "../session/session.ts";
import { findRoleByName } from "./roles.ts";

export const roleSchema = z.object({
  name: requiredText("Nom", 120),
  description: optionalText(300),
  active: z.boolean().optional(),
});
export type RoleFields = z.input<typeof roleSchema>;
export type ValidRole = z.output<typeof roleSchema>;

/** Roles belong to no store, so a name must be unique across all stores. */
export function ensureUniqueRoleName(name: string, ownId?: string): void {
  const holder = findRoleByName(name);
  if (holder && holder.id !== ownId) throw new AppError("ROLE_NAME_CONFLICT", "Ce nom de rôle existe déjà.");
}

export function auditRole(
  { storeId, userId }: SessionContext,
  roleId: string,
  action: string,
  details: Pick<AuditEntry, "before" | "after" | "metadata">,
): void {
  writeAuditLog({ storeId, userId, action, entityType: "Role", entityId: roleId, ...details });
}
