// Who may do what, and who is signed in.
import { boolean, id, insertedAt, int, name, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * `key` is unique, but grants refer to `id`. The index on `module` and `sortOrder` serves reading
 * one module's permissions in order.
 */
export const Permission = table(
  {
    id: id(),
    key: text(),
    module: text(),
    label: text(),
    description: text().optional(),
    isSensitive: boolean().default(false),
    sortOrder: int().default(0),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["key"]], indexes: [["module", "sortOrder"]] },
);

/**
 * `Role` and `User` refer to each other. Both references can be empty, so the first row of either
 * can be written before the other exists.
 */
export const Role = table(
  {
    id: id(),
    name: name(),
    description: text().optional(),
    active: boolean().default(true),
    isProtected: boolean().default(false),
    isSuperAdminRole: boolean().default(false),
    createdByUserId: text().optional().references("User"),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["name"]], indexes: [["active"], ["createdByUserId"]] },
);

/**
 * The pair is the primary key, so a role holds a permission at most once. It has to be named,
 * because the table has no `id` to fall back on.
 */
export const RolePermission = table(
  {
    roleId: text().references("Role", "CASCADE"),
    permissionId: text().references("Permission", "CASCADE"),
    assignedAt: insertedAt(),
    assignedByUserId: text().optional().references("User"),
  },
  { primary: ["roleId", "permissionId"], indexes: [["assignedByUserId"]] },
);

/**
 * `username` alone is unique, so a row with `deletedAt` set still occupies its name. The PIN has
 * its own failure count and lock time, separate from those of the login.
 */
export const User = table(
  {
    id: id(),
    storeId: text().references("Store"),
    roleId: text().optional().references("Role"),
    username: text(),
    fullName: name(),
    email: text().optional(),
    phone: text().optional(),
    passwordHash: text().optional(),
    pinHash: text().optional(),
    active: boolean().default(true),
    isRootSuperAdmin: boolean().default(false),
    lastLoginAt: time().optional(),
    failedLoginAttempts: int().default(0),
    lockedUntil: time().optional(),
    failedPinAttempts: int().default(0),
    pinLockedUntil: time().optional(),
    sessionIdleTimeoutMinutes: int().optional(),
    createdByUserId: text().optional().references("User"),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  { unique: [["username"]], indexes: [["storeId"], ["roleId"], ["createdByUserId"]] },
);

/**
 * `lastActivityAt` is filled at insertion only, like `startedAt`; later activity has to be written
 * explicitly. The unique hash leads from a presented token to at most one row.
 */
export const Session = table(
  {
    id: id(),
    userId: text().references("User"),
    /** The token itself is stored nowhere. */
    tokenHash: text(),
    active: boolean().default(true),
    startedAt: insertedAt(),
    lastActivityAt: insertedAt().optional(),
    expiresAt: time().optional(),
    lockedAt: time().optional(),
    endedAt: time().optional(),
  },
  {
    unique: [["tokenHash"]],
    indexes: [
      ["userId", "active"],
      ["active", "expiresAt"],
    ],
  },
);
