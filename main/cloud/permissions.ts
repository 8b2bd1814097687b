import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import { forbidden } from "../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../access/session/session.ts";

export const activationCodeListPermissions = ["activation_codes.read", "activation_codes.manage"] as const;
/** Whoever works with codes also sees the devices that they are for. */
export const deviceListPermissions = ["devices.read", "devices.manage", ...activationCodeListPermissions] as const;

/** One of the keys is enough. */
export function requireAnyAuth(token: string, keys: readonly PermissionKey[]): SessionContext {
  const session = requireAuth(token);
  if (!keys.some((key) => can(session, key))) throw forbidden();
  return session;
}
