import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";

/** Every view of the cloud console starts here. */
export const requireCloudAccess = (token: string): SessionContext => requireAuth(token, "cloud_api.read");

/** An action needs its own permission and the one to see the console. */
export function requireCloudAction(token: string, permission: PermissionKey): SessionContext {
  const session = requireCloudAccess(token);
  assertCloudPermission(session, permission);
  return session;
}

export function assertCloudPermission(session: SessionContext, permission: PermissionKey): void {
  if (!can(session, permission)) throw forbidden();
}
