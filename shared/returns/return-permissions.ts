import type { PermissionKey } from "../access/permission-catalog.ts";

/** What it takes to record a return of each type. */
export const returnPermissions = {
  PARTIAL: ["returns.create", "returns.partial", "payments.refund"],
  TOTAL: ["returns.create", "returns.full", "payments.refund"],
} as const satisfies Record<string, readonly PermissionKey[]>;

export type ReturnType = keyof typeof returnPermissions;

/** The least that a role lacks for a return of one of these types; nothing, as long as one of them is allowed. */
export function missingForReturn(
  can: (key: PermissionKey) => boolean,
  types: readonly ReturnType[] = ["PARTIAL", "TOTAL"],
): readonly PermissionKey[] {
  const missing = types.map((type) => returnPermissions[type].filter((key) => !can(key)));
  return missing.reduce((least, keys) => (keys.length < least.length ? keys : least));
}
