import { type AuditEntry, writeAuditLog } from "../../access/audit/audit.ts";
import { localSettingsId } from "../connection/settings.ts";
import { absorbingWrites } from "../queue/change-clock.ts";

type CloudAction = `cloud_api.${string}`;

/** Rows with these actions are never sent, so they must not make the scheduler look for changes. */
export function writeCloudAuditLog(entry: AuditEntry & { action: CloudAction }): void {
  absorbingWrites(() => writeAuditLog(entry));
}

/** Audits what a user did with the connection itself. */
export function auditConnection(
  { storeId, userId }: { storeId: string; userId: string },
  action: CloudAction,
  details: Pick<AuditEntry, "before" | "after" | "metadata">,
): void {
  writeCloudAuditLog({
    storeId,
    userId,
    action,
    entityType: "CloudConnectionSettings",
    entityId: localSettingsId,
    ...details,
  });
}
