import { type PermissionKey, permissionCatalog } from "./permission-catalog.ts";

const byKey = new Map<string, (typeof permissionCatalog)[number]>(permissionCatalog.map((row) => [row.key, row]));

/** Permissions that roles may still hold but that the role editor no longer offers. */
export const hiddenPermissionKeys: ReadonlySet<string> = new Set([
  "stores.read",
  "stores.manage",
  "settings.update",
] satisfies PermissionKey[]);

export function isPermissionKey(key: string): key is PermissionKey {
  return byKey.has(key);
}

export function isSensitivePermission(key: string): boolean {
  return byKey.get(key)?.isSensitive ?? false;
}

/** The known keys among these, each once, in catalog order. */
export function sortPermissionKeys(keys: Iterable<string>): PermissionKey[] {
  const known = new Set([...keys].filter(isPermissionKey));
  return [...known].sort((a, b) => position(a) - position(b));
}

const position = (key: PermissionKey) => byKey.get(key)?.sortOrder ?? 0;

export function hasResolvedPermission(keys: readonly string[], key: PermissionKey, isRootSuperAdmin = false): boolean {
  return isRootSuperAdmin || keys.includes(key);
}
