// A manager's consent to a return or to its cancellation.
import { verifyManagerPin } from "../../access/session/manager-approval.ts";
import type { SessionContext } from "../../access/session/session.ts";

/** The manager as the audit log names them. */
export interface Approver {
  userId: string;
  name: string;
  role: string | null;
}

/** Call it before the transaction: the record of the attempt stays, whatever becomes of the return. */
export async function approveReturn(
  session: SessionContext,
  { managerUsername, managerPin }: { managerUsername?: string | null; managerPin?: string | null },
  action: "return.create" | "return.cancel",
): Promise<Approver> {
  const request = { username: managerUsername, pin: managerPin, action };
  const approval = await verifyManagerPin(session, { ...request, requiredPermission: "returns.approve" });
  return { userId: approval.approverUserId, name: approval.approverName, role: approval.approverRole };
}
