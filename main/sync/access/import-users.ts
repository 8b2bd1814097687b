// Writes received users. An account is never taken over because it shares a username with a received one.
import type { Row } from "../../../schema/tables.ts";
import { noPasswordFailures, noPinFailures } from "../../access/session/lockout.ts";
import { endSessions } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { resolveSyncDependencyId } from "../identity/dependencies.ts";
import { mappedLocalId, mappingInvalid } from "../identity/entity-map.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { credentialsResetHere } from "./credential-resets.ts";
import {
  auditReceived,
  type ImportContext,
  onlyFields,
  recordApplied,
  recordPreservation,
  rememberIdentity,
} from "./import-context.ts";
import { findMergeState, forgetMergeState, isCollision, mergeIdentity, planCloudRbacMerge } from "./merge-state.ts";
import { accessEventType, type UserRow } from "./payload.ts";
import { differingFields, isCredential, type MergePlan } from "./three-way-merge.ts";
import {
  findLocalRole,
  findLocalUser,
  hasOpenRoleReview,
  incomingUserValues,
  isUnclaimedRoot,
  localUserValues,
  userValues,
} from "./values.ts";

interface IdentifiedUser {
  row: UserRow;
  /** The local account that already answers to the row's id. */
  known: Row<"User"> | null;
}

/** Finds the local account of every row, and writes nothing. */
export function identifyUsers({ storeId }: ImportContext, rows: readonly UserRow[]): IdentifiedUser[] {
  const met = new Set<string>();
  return rows.map((row) => {
    const scope = { storeId, sourceDeviceId: null };
    const known = findLocalUser(resolveSyncDependencyId("User", row.id, scope, false));
    const names = [`cloud:${row.id}`, `local:${known?.id ?? row.id}`, `username:${row.username}`];
    if (names.some((name) => met.has(name))) {
      throw mappingInvalid(`L’identité User/${row.id} est ambiguë dans le référentiel reçu.`);
    }
    for (const name of names) met.add(name);
    return { row, known };
  });
}

/**
 * The roles of the same event must be written first. When a cashier leaves, the successor often gets the same username,
 * so an account that gives up a username comes before the one that takes it.
 */
export function importUsers(context: ImportContext, users: readonly IdentifiedUser[]): void {
  for (let waiting = users; waiting.length > 0; ) {
    const givesUp = (id: string) => waiting.some(({ known }) => known?.id === id);
    const free = waiting.filter(({ row, known }) => {
      const holder = holderOf(context, row);
      return !holder || holder.id === known?.id || !givesUp(holder.id);
    });
    const next = free.length > 0 ? free : waiting;
    for (const user of next) importUser(context, user);
    waiting = waiting.filter((user) => !next.includes(user));
  }
}

/** The local account that has the received username. */
function holderOf({ storeId }: ImportContext, row: UserRow): Row<"User"> | null {
  const holder = getDatabaseClient().one("User", { username: row.username });
  if (!holder || holder.storeId === storeId) return holder;
  throw new AppError(
    "SYNC_DEPENDENCY_STORE_SCOPE",
    `La correspondance User/${row.id} par nom de connexion appartient à un autre magasin.`,
  );
}

function importUser(context: ImportContext, { row, known }: IdentifiedUser): void {
  const holder = holderOf(context, row);
  const local = known ?? holder;
  endCollision(context, row, local);
  if (known && isUnclaimedRoot(known)) {
    keepUnclaimedRoot(context, row, known);
    return;
  }
  const role = receivedRole(context, row);
  if (!local) {
    createUser(context, row, role);
    return;
  }
  const differences = differingFields(userValues(local), { ...userValues(row), roleId: role.localId });
  const isSameAccount = differences.length === 0 && Boolean(row.passwordHash || row.pinHash) && role.isUsable;
  const isNameTaken = holder !== null && holder.id !== local.id;
  if (!known && !isSameAccount) keepNamesake(context, row, local, differences);
  else mergeUser(context, row, local, { isRoleVerified: role.isVerified, isNameTaken });
}

/**
 * On another till somebody may have been given this till's first account, and sales then show that name. Here it would let
 * its holder do everything, so it stays closed.
 */
function keepUnclaimedRoot(context: ImportContext, row: UserRow, { id }: Row<"User">): void {
  forgetMergeState({ ...context, entityType: "User", cloudId: row.id });
  if (row.passwordHash || row.pinHash) getDatabaseClient().update("User", { id }, { fullName: row.fullName });
  rememberIdentity(row, id);
}

/** Once either of two namesakes is renamed they are two users, and the local one is still to be published. */
function endCollision(context: ImportContext, row: UserRow, local: Row<"User"> | null): void {
  const state = findMergeState({ ...context, entityType: "User", cloudId: row.id });
  if (!state || !isCollision(state) || state.localId === local?.id) return;
  forgetMergeState(state);
  oweCollection(accessEventType);
}

/** A user without a role counts as having a usable and verified one. */
function receivedRole({ cloudStoreId }: ImportContext, { roleId }: UserRow) {
  if (!roleId) return { localId: null, isUsable: true, isVerified: true };
  const mappedId = mappedLocalId("Role", roleId);
  const localId = findLocalRole(mappedId ?? roleId)?.id ?? null;
  const isUsable = localId !== null && !hasOpenRoleReview(cloudStoreId, roleId);
  return { localId, isUsable, isVerified: isUsable && mappedId !== null };
}

/** The two accounts get no mapping, only a merge state whose identity stays under review. */
function keepNamesake(context: ImportContext, row: UserRow, local: Row<"User">, differences: string[]): void {
  const reported = differences.length > 0 ? differences : ["identity"];
  recordPreservation(context, row, reported, "username_collision_requires_review");
  const received = incomingUserValues(row);
  const identity = mergeIdentity(context, "User", row.id, local.id);
  planCloudRbacMerge(identity, localUserValues(local, local.id), received, Object.keys(received));
}

const sessionEndingFields = ["passwordHash", "pinHash", "roleId", "active", "deletedAt"];

function mergeUser(
  context: ImportContext,
  row: UserRow,
  local: Row<"User">,
  { isRoleVerified, isNameTaken }: { isRoleVerified: boolean; isNameTaken: boolean },
): void {
  const received = incomingUserValues(row);
  // A deactivation needs no verified role.
  const withheld = isRoleVerified ? [] : ["roleId", ...(row.active ? ["active"] : [])];
  const denied = local.isRootSuperAdmin ? Object.keys(received) : withheld;
  const identity = mergeIdentity(context, "User", row.id, local.id);
  const postponed = isNameTaken ? ["username"] : [];
  const values = localUserValues(local, row.id);
  const plan = planCloudRbacMerge(identity, values, received, denied, postponed, credentialsResetHere(row, local));
  if (plan.apply.length > 0) {
    const changes = onlyFields(columnsOf(row, received.roleId), plan.apply);
    getDatabaseClient().update("User", { id: local.id }, { ...changes, ...endedLocks(plan.apply) });
    if (sessionEndingFields.some((field) => plan.apply.includes(field))) endSessions({ userId: local.id }, now());
    recordApplied(context, row, local.id, plan.apply);
    // The old username may be what kept a local account from being published.
    if (plan.apply.includes("username")) oweCollection(accessEventType);
  }
  if (plan.preserved.length > 0) {
    recordPreservation(context, row, plan.preserved, reasonOf(plan, local));
  }
  rememberIdentity(row, local.id);
}

function reasonOf({ conflicts, preserved }: MergePlan, { isRootSuperAdmin }: Row<"User">) {
  if (isRootSuperAdmin && preserved.every(isCredential)) return "first_user_credentials_kept";
  return conflicts.length > 0 ? "concurrent_fields_preserved" : "existing_user_preserved";
}

/** Mistyped passwords and PINs are counted on each till; a reset ends the count on all of them. */
const endedLocks = (applied: readonly string[]) => ({
  ...(applied.includes("passwordHash") && noPasswordFailures),
  ...(applied.includes("pinHash") && noPinFailures),
});

/** Without a verified role the account cannot sign in, but the sales that name it still find it. */
function createUser(context: ImportContext, row: UserRow, role: ReturnType<typeof receivedRole>): void {
  const user = getDatabaseClient().insert("User", {
    ...columnsOf(row, role.isVerified ? role.localId : null),
    id: row.id,
    storeId: context.storeId,
    active: row.active && role.isVerified,
    syncStatus: "SYNCED",
    createdAt: new Date(row.createdAt),
    updatedAt: new Date(row.updatedAt),
  });
  rememberIdentity(row, user.id);
  auditReceived(context, row, user.id);
  const withheld = role.isVerified ? [] : ["roleId", "active"];
  const identity = mergeIdentity(context, "User", row.id, user.id);
  planCloudRbacMerge(identity, localUserValues(user, row.id), incomingUserValues(row), withheld);
  if (!role.isVerified) recordPreservation(context, row, withheld, "role_requires_review_login_disabled");
}

const columnsOf = (row: UserRow, roleId: string | null) => ({
  ...userValues(row),
  roleId,
  deletedAt: row.deletedAt ? new Date(row.deletedAt) : null,
});
