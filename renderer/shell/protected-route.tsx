import type { ReactNode } from "react";
import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import { AccessDeniedPage } from "./access-denied-page.tsx";
import { useAuth } from "./contexts/auth.tsx";

export interface RouteGuard {
  /** At least one of these. */
  anyOf: readonly PermissionKey[];
  /** And every one of these. */
  allOf?: readonly PermissionKey[];
}

export function ProtectedRoute({ anyOf, allOf = [], children }: RouteGuard & { children: ReactNode }) {
  const { can } = useAuth();
  return allOf.every(can) && anyOf.some(can) ? children : <AccessDeniedPage />;
}
