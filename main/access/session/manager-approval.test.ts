/*
 * Tests how a manager's PIN approves a cashier's action: who may approve, what the cashier is
 * told, what the audit log records and when wrong guesses lock the PIN. One shop and one cashier
 * session serve the whole file. The tests add managers under their own usernames, so the PIN
 * counts of one test do not disturb another. Results are checked in three places: the answer or
 * error, the stored user and the audit entries.
 */
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { addUser, auditLogOf, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { type ManagerApprovalRequest, verifyManagerPin } from "./manager-approval.ts";
import { requireAuth, type SessionContext } from "./session.ts";

let shop: TestShop;
let cashier: SessionContext;
beforeAll(async () => {
  shop = await openTestShop();
  // The cashier may only read cash operations, so the right to cancel must come from the manager.
  cashier = requireAuth(shop.signInWith(["cash_operations.read"]));
});
afterEach(() => shop.setTime(null));
afterAll(() => shop.close());

const asked = { requiredPermission: "cash_operations.cancel", action: "cash_operation.cancelled" } as const;
/**
 * The request is spread last, so a case can override the defaults. An empty one leaves out both
 * username and PIN.
 */
const ask = (request: ManagerApprovalRequest) => verifyManagerPin(cashier, { ...asked, ...request });
const refused = "Validation manager requise.";
const requested = { requiredPermission: asked.requiredPermission, requestedAction: asked.action };
/**
 * Reads the user again, because the row returned on creation does not follow later changes to the
 * count.
 */
const user = ({ id }: Row<"User">) => getDatabaseClient().get("User", { id });

/**
 * Gives the manager a role of their own with just these permissions. `fields` comes last and can
 * replace anything, such as the store or the count of failures.
 */
function addManager(username: string, keys: PermissionKey[], fields: Partial<Row<"User">> = {}) {
  const db = getDatabaseClient();
  const role = db.insert("Role", { name: `role of ${username}` });
  for (const { id: permissionId } of db.many("Permission", { key: is({ in: keys }) })) {
    db.insert("RolePermission", { roleId: role.id, permissionId });
  }
  return addUser(username, { roleId: role.id, ...fields });
}
const managerKeys: PermissionKey[] = ["security.manager_approve", "cash_operations.cancel"];

test("a manager with both permissions approves, which also forgives earlier wrong guesses", async () => {
  // Four failures are one short of a lock, so the PIN still works, and success sets the count back
  // to 0.
  const manager = addManager("awa", managerKeys, { failedPinAttempts: 4 });
  // The blanks around username and PIN are trimmed before they are used.
  expect(await ask({ username: " awa ", pin: ` ${pin} ` })).toEqual({
    approved: true,
    approverUserId: manager.id,
    approverName: "awa",
    approverRole: "role of awa",
    approverPermissions: ["cash_operations.cancel", "security.manager_approve"],
  });
  expect(user(manager).failedPinAttempts).toBe(0);
  expect(auditLogOf(manager)).toEqual([
    ["MANAGER_APPROVAL_SUCCESS", { ...requested, approverUserId: manager.id, approverRole: "role of awa" }],
  ]);

  const { pinHash } = manager;
  // Reusing the hash lets the same PIN fit the root user. Without a role there is no role name to
  // report, so the approval falls back to `SUPER_ADMIN`.
  getDatabaseClient().update("User", { isRootSuperAdmin: true }, { pinHash, roleId: null });
  expect(await ask({ username: "admin", pin })).toMatchObject({ approverRole: "SUPER_ADMIN" });
});

test("without the correct PIN every refusal reads the same; only the audit log knows why", async () => {
  const other = getDatabaseClient().insert("Store", { code: "OTHER", name: "Other" });
  const elsewhere = addManager("ailleurs", managerKeys, { storeId: other.id });
  const inactive = addManager("partie", managerKeys, { active: false });
  // The last column is the user whose count rises and whom the audit entry names. A user of
  // another store is treated like an unknown name: nobody is named and nothing is counted. The
  // inactive user is found in the cashier's own store, so that failure counts.
  const cases: [ManagerApprovalRequest, reason: string, counted: Row<"User"> | null][] = [
    [{}, "INVALID_MANAGER_IDENTITY", null],
    [{ username: "aide", pin: " " }, "INVALID_PIN_FORMAT", null],
    [{ username: "personne", pin }, "MANAGER_IDENTITY_OR_PIN_INVALID", null],
    [{ username: "ailleurs", pin }, "MANAGER_IDENTITY_OR_PIN_INVALID", null],
    [{ username: "partie", pin }, "MANAGER_IDENTITY_OR_PIN_INVALID", inactive],
  ];
  for (const [request, reason, counted] of cases) {
    await expect(ask(request)).rejects.toThrow(refused);
    // The cases run one after another, so the newest entry belongs to the request just refused.
    const [row] = getDatabaseClient().many("AuditLog", {}, { orderBy: { id: "desc" }, take: 1 });
    expect(row).toMatchObject({ action: "MANAGER_APPROVAL_FAILED", userId: cashier.userId });
    expect(row?.entityId).toBe(counted?.id ?? null);
    // One failure is far from the five that lock, hence the null at the end. Where nobody is
    // counted, the spread of null adds no field.
    expect(JSON.parse(row?.metadata ?? "")).toEqual({
      reason,
      ...requested,
      managerUsername: counted?.username ?? null,
      ...(counted && { failedPinAttempts: 1 }),
      pinLockedUntil: null,
    });
  }
  // Guesses made in one store cannot use up the tries of a user in another.
  expect(user(elsewhere).failedPinAttempts).toBe(0);
});

test("a correct PIN is no failed try, and the refusal names the permission that is missing", async () => {
  // Each manager holds one of the two permissions; the text is the label of the other, which the
  // error message quotes.
  const cases: [PermissionKey[], missing: string][] = [
    [["security.manager_approve"], "Annuler une opération caisse"],
    [["cash_operations.cancel"], "Approuver une action sensible"],
  ];
  for (const [keys, missing] of cases) {
    const helper = addManager(`aide ${missing}`, keys, { failedPinAttempts: 3 });
    await expect(ask({ username: helper.username, pin: "0000" })).rejects.toThrow(refused);
    await expect(ask({ username: helper.username, pin })).rejects.toThrow(missing);
    // The wrong PIN raises the count from 3 to 4. The correct one leaves it there; had it counted
    // as a failure, the count would be 5 and the PIN locked.
    expect(user(helper)).toMatchObject({ failedPinAttempts: 4, pinLockedUntil: null });
    expect(auditLogOf(helper).at(-1)).toMatchObject([
      "MANAGER_APPROVAL_FAILED",
      { reason: "MANAGER_PERMISSION_MISSING" },
    ]);
  }
});

test("of many wrong guesses at once five count; then the right PIN is refused too, here and at sign-in", async () => {
  // A set time makes the end of the lock predictable.
  shop.setTime(new Date("2026-03-02T10:00:00Z"));
  const manager = addManager("binta", managerKeys);
  // All eight guesses pass the first lock check before a comparison finishes. Only the second
  // check, made after the comparison, can stop the later ones.
  const guesses = await Promise.allSettled(Array.from({ length: 8 }, () => ask({ username: "binta", pin: "0000" })));
  expect(guesses.every(({ status }) => status === "rejected")).toBe(true);
  await expect(ask({ username: "binta", pin })).rejects.toThrow(refused);
  // Sign-in shares the count and the lock, but unlike the approval it says that the PIN is locked.
  await expect(shop.request("auth:loginWithPin", { username: "binta", pin })).rejects.toThrow(/^PIN_LOCKED: /);

  const pinLockedUntil = "2026-03-02T10:10:00.000Z";
  const rows = auditLogOf(manager).map(([, metadata]) => metadata);
  // Index 4 is the fifth guess, which reaches the limit and locks the PIN for ten minutes, from
  // 10:00 to 10:10.
  expect(rows[4]).toMatchObject({ reason: "PIN_NOT_MATCHED", failedPinAttempts: 5, pinLockedUntil });
  // Four refusals follow: the three remaining guesses and the try with the right PIN. They carry
  // no `failedPinAttempts`, because a locked PIN is not counted further, and so the total stays at
  // 5.
  expect(rows.slice(5, 9)).toEqual(
    Array(4).fill({ reason: "PIN_LOCKED", ...requested, managerUsername: "binta", pinLockedUntil }),
  );
  expect(user(manager).failedPinAttempts).toBe(5);
});
