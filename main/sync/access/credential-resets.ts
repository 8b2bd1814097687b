// Of two resets of one password or PIN, the later wins.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import type { UserRow } from "./payload.ts";

const resetActions = { passwordHash: "USER_PASSWORD_RESET", pinHash: "USER_PIN_RESET" } as const;

/** The credentials whose reset on this workstation is later than that of the received account. */
export function credentialsResetHere(row: UserRow, local: Row<"User">): string[] {
  const differing = (["passwordHash", "pinHash"] as const).filter((field) => row[field] !== local[field]);
  return differing.filter((field) => {
    const resets = lastResets(local.id, resetActions[field]);
    return (resets.here ?? local.updatedAt) > (resets.elsewhere ?? new Date(row.updatedAt));
  });
}

/** Any change moves the account's own time, so the audit log tells, which also receives the entries of the others. */
function lastResets(userId: string, action: string): { here?: Date; elsewhere?: Date } {
  const { deviceId } = ensureLocalSettings();
  const resets = getDatabaseClient().query<{ origin: "here" | "elsewhere"; at: number }>(sql`
    SELECT iif(EXISTS (SELECT 1 FROM SyncInbox
        WHERE aggregateType = 'AuditLog' AND aggregateId = entry.id AND sourceDeviceId IS NOT ${deviceId}),
      'elsewhere', 'here') AS origin, max(createdAt) AS at
    FROM AuditLog entry WHERE entityType = 'User' AND entityId = ${userId} AND action = ${action} GROUP BY origin`);
  return Object.fromEntries(resets.map(({ origin, at }) => [origin, new Date(at)]));
}
