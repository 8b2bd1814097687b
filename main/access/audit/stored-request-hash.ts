// A write that must happen once keeps the hash of its request in its audit row, for comparison with later sends.
import { readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";

export const IDEMPOTENCY_REQUEST_HASH_METADATA_KEY = "idempotencyRequestHash";

interface AuditedWrite {
  storeId: string;
  action: string;
  entityType: string;
  entityId: string;
}

/** From the newest audit row of the write; null when there is no readable hash. */
export function loadIdempotencyRequestHash({ storeId, action, entityType, entityId }: AuditedWrite): string | null {
  // Unary + stops SQLite from using a time index, which would walk through every row of the action.
  const [row] = getDatabaseClient().query<{ metadata: string | null }>(sql`
    SELECT metadata FROM AuditLog
    WHERE storeId = ${storeId} AND entityType = ${entityType} AND entityId = ${entityId} AND action = ${action}
    ORDER BY +createdAt DESC, id DESC LIMIT 1`);
  const hash = recordOrEmpty(readJson(row?.metadata))[IDEMPOTENCY_REQUEST_HASH_METADATA_KEY];
  return typeof hash === "string" && hash !== "" ? hash : null;
}
