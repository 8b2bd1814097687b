// The stores, users and roles that a code or a device can be made for.
import type { Row } from "../../../schema/tables.ts";
import { forbidden, listUsersByStore } from "../../access/identity.ts";
import { can } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { deviceListPermissions, requireAnyAuth } from "../permissions.ts";

/** The users that `loadActivationTarget` accepts, by name. */
export function listReferenceUsers(token: string) {
  const session = requireAnyAuth(token, deviceListPermissions);
  // One of the device list permissions is not enough: the result names people, so `users.read` is
  // needed as well.
  if (!can(session, "users.read")) throw forbidden();
  const store = getDatabaseClient().get("Store", { id: session.storeId });
  // The filter mirrors the refusals of `loadActivationTarget`: active user, not the root Super
  // Admin, with an active role. Change both together, or the list will offer users that are then
  // refused.
  return listUsersByStore(store.id)
    .filter((user) => user.active && !user.isRootSuperAdmin && user.role?.active)
    .map(({ id, username, fullName, roleId, role, active }) => ({
      id,
      username,
      fullName,
      roleId,
      roleName: role?.name ?? null,
      storeId: store.id,
      storeName: store.name,
      active,
    }));
}

export type ActivationTarget = ReturnType<typeof loadActivationTarget>;

/**
 * Store, user and role are checked in that order, and the first problem decides the error. A
 * result therefore holds three active rows that belong together.
 */
export function loadActivationTarget(storeId: string, userId: string) {
  const store = loadActiveStore(storeId);
  // The lookup includes the store, so a user of another store is reported as not found.
  const user = loadActiveUser(storeId, userId);
  if (user.isRootSuperAdmin) {
    throw new AppError("ROOT_ACTIVATION_UNSUPPORTED", "Le Super Admin initial utilise un flux séparé.");
  }
  if (!user.roleId) throw new AppError("USER_ROLE_REQUIRED", "Cet utilisateur doit avoir un rôle actif.");
  return { store, user, role: loadActiveRole(user.roleId) };
}

/**
 * `missingCode` replaces the code for an absent or deleted store only. An inactive store keeps
 * `STORE_INACTIVE`.
 */
export function loadActiveStore(id: string, missingCode = "NOT_FOUND"): Row<"Store"> {
  const store = getDatabaseClient().one("Store", { id, deletedAt: null });
  if (!store) throw new AppError(missingCode, "Magasin introuvable.");
  if (!store.active) throw new AppError("STORE_INACTIVE", "Ce magasin est inactif.");
  return store;
}

export function loadActiveUser(storeId: string, id: string): Row<"User"> {
  const found = getDatabaseClient().one("User", { id, storeId, deletedAt: null });
  const user = assertFound(found, "Utilisateur introuvable.");
  if (!user.active) throw new AppError("USER_INACTIVE", "Cet utilisateur est inactif.");
  return user;
}

/**
 * Unlike stores and users, the role is looked up by id alone, and only `active` decides whether it
 * can be used.
 */
export function loadActiveRole(id: string): Row<"Role"> {
  const role = assertFound(getDatabaseClient().one("Role", { id }), "Rôle introuvable.");
  if (!role.active) throw new AppError("ROLE_INACTIVE", "Ce rôle est inactif.");
  return role;
}
