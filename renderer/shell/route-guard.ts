import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import type { Can } from "./contexts/auth.tsx";

/** What it takes to open a page. */
export interface RouteGuard {
  /** At least one of these. */
  anyOf: readonly PermissionKey[];
  /** And every one of these. */
  allOf?: readonly PermissionKey[];
}

export const isAdmitted = ({ anyOf, allOf = [] }: RouteGuard, can: Can): boolean => allOf.every(can) && anyOf.some(can);
