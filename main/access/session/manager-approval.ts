// A manager approves a cashier's action by typing the manager's PIN on the cashier's screen.
import { z } from "zod";
import { type PermissionKey, permissionCatalog } from "../../../shared/access/permission-catalog.ts";
import { usernameSchema } from "../../../shared/access/user-rules.ts";
import { transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { findUserByUsername, loadUser, resolveUserPermissionKeys, type UserWithRole } from "../identity.ts";
import { secretMatches } from "../secrets.ts";
import { countFailedPin, isInForce, noPinFailures, noteSignInState } from "./lockout.ts";
import type { SessionContext } from "./session.ts";

const managerPinSchema = z.string().trim().min(1).max(32);

export interface ManagerApprovalRequest {
  username?: string | null | undefined;
  pin?: string | null | undefined;
  /** The permission that the manager needs in addition to the permission to approve. */
  requiredPermission?: PermissionKey;
  /** The action to approve, as the audit log names it. */
  action?: string;
}

export interface ManagerApproval {
  approved: true;
  approverUserId: string;
  approverName: string;
  approverRole: string | null;
  approverPermissions: PermissionKey[];
}

type Refusal =
  | "INVALID_MANAGER_IDENTITY"
  | "INVALID_PIN_FORMAT"
  | "MANAGER_IDENTITY_OR_PIN_INVALID"
  | "PIN_LOCKED"
  | "PIN_NOT_MATCHED"
  | "MANAGER_PERMISSION_MISSING";

type ApprovalContext = Pick<SessionContext, "storeId" | "userId">;

/**
 * Call it before the transaction of the operation, so that failed attempts and audit entries survive a rollback.
 * Without the manager's PIN, the cashier never learns why it was refused.
 */
export async function verifyManagerPin(
  session: ApprovalContext,
  request: ManagerApprovalRequest,
): Promise<ManagerApproval> {
  const refuse = (reason: Refusal, manager?: UserWithRole): never => {
    registerManagerApprovalFailure(session, request, reason, manager);
    throw new AppError("MANAGER_APPROVAL_REQUIRED", "Validation manager requise.");
  };
  const username = usernameSchema.safeParse(request.username);
  const pin = managerPinSchema.safeParse(request.pin);
  if (!username.success) return refuse("INVALID_MANAGER_IDENTITY");
  if (!pin.success) return refuse("INVALID_PIN_FORMAT");

  const candidate = findUserByUsername(username.data);
  if (candidate?.storeId !== session.storeId) return refuse("MANAGER_IDENTITY_OR_PIN_INVALID");
  const reason = findRefusalReason(candidate);
  if (reason) return refuse(reason, candidate);
  const matches = await secretMatches(pin.data, candidate.pinHash);

  // Read again: other guesses may have locked the PIN while this one was compared.
  const manager = loadUser(candidate.id);
  const newReason = findRefusalReason(manager);
  if (newReason) return refuse(newReason, manager);
  if (!matches) return refuse("PIN_NOT_MATCHED", manager);
  const missing = findMissingPermission(manager, request.requiredPermission);
  if (!missing) return registerManagerApprovalSuccess(session, request, manager);
  registerManagerApprovalFailure(session, request, "MANAGER_PERMISSION_MISSING", manager);
  throw new AppError("MANAGER_PERMISSION_MISSING", `Cet utilisateur n’a pas la permission « ${missing.label} ».`);
}

/** Returns the reason why this user cannot approve even with the correct PIN. */
function findRefusalReason({ active, deletedAt, pinHash, pinLockedUntil }: UserWithRole): Refusal | null {
  if (!active || deletedAt || !pinHash) return "MANAGER_IDENTITY_OR_PIN_INVALID";
  return isInForce(pinLockedUntil) ? "PIN_LOCKED" : null;
}

function findMissingPermission(user: UserWithRole, requiredPermission?: PermissionKey) {
  const held = resolveUserPermissionKeys(user);
  const needed = ["security.manager_approve", requiredPermission];
  return permissionCatalog.find(({ key }) => needed.includes(key) && !held.includes(key));
}

function registerManagerApprovalFailure(
  session: ApprovalContext,
  request: ManagerApprovalRequest,
  reason: Refusal,
  manager: UserWithRole | undefined,
): void {
  transaction(() => {
    const lock = manager?.pinLockedUntil ?? null;
    const isFailedTry = manager && !isInForce(lock) && reason !== "MANAGER_PERMISSION_MISSING";
    const counted = isFailedTry ? countFailedPin(manager.id) : { pinLockedUntil: lock };
    auditApproval(session, "MANAGER_APPROVAL_FAILED", manager?.id, {
      reason,
      ...requested(request),
      managerUsername: manager?.username ?? null,
      ...counted,
    });
  });
}

function registerManagerApprovalSuccess(
  session: ApprovalContext,
  request: ManagerApprovalRequest,
  manager: UserWithRole,
): ManagerApproval {
  const approverUserId = manager.id;
  const approverRole = manager.role?.name ?? (manager.isRootSuperAdmin ? "SUPER_ADMIN" : null);
  transaction(() => {
    noteSignInState(manager.id, noPinFailures);
    auditApproval(session, "MANAGER_APPROVAL_SUCCESS", manager.id, {
      ...requested(request),
      approverUserId,
      approverRole,
    });
  });
  return {
    approved: true,
    approverUserId,
    approverName: manager.fullName,
    approverRole,
    approverPermissions: resolveUserPermissionKeys(manager),
  };
}

const requested = ({ requiredPermission, action }: ManagerApprovalRequest) => ({
  requiredPermission: requiredPermission ?? null,
  requestedAction: action ?? null,
});

/** The audit entry names the requesting cashier as the acting user. */
function auditApproval(
  { storeId, userId }: ApprovalContext,
  action: string,
  entityId: string | undefined,
  metadata: object,
) {
  writeAuditLog({ storeId, userId, action, entityType: "User", entityId, metadata });
}
