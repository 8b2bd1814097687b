/*
 * Builds a CSV text from audit rows of the caller's store and records the export in the same log.
 * The permission check comes first and supplies the store, so the filters can't choose another
 * one. The time is read once, so the file name and the log entry agree.
 */
import { csvCell } from "../../../shared/csv.ts";
import { now } from "../../runtime/clock.ts";
import { requireAuth } from "../session/session.ts";
import { writeAuditLog } from "./audit.ts";
import { type AuditLogFilters, findAuditLogPage, mapAuditLog } from "./audit-log.ts";

const maxExportRows = 5000;
const columns = ["createdAt", "action", "entityType", "entityId", "userName", "result", "reason", "metadata"] as const;

export function exportAuditLogsCsv(token: string, filters: AuditLogFilters) {
  const { storeId, userId } = requireAuth(token, "logs.export");
  const exportedAt = now().toISOString();
  const pageSize = filters.pageSize ?? filters.limit ?? maxExportRows;
  const { logs } = findAuditLogPage(storeId, { ...filters, page: 1, pageSize }, maxExportRows);
  const rows = logs.map(mapAuditLog).map((row) => columns.map((column) => row[column]));
  const rowCount = rows.length;
  // Written after the rows are read, so an export doesn't contain its own entry.
  writeAuditLog({
    storeId,
    userId,
    action: "audit.logs.exported",
    entityType: "AuditLog",
    metadata: { filters, rowCount, format: "csv", exportedAt, userId },
  });
  return {
    fileName: `audit-logs-${exportedAt.replaceAll(/[:.]/g, "-")}.csv`,
    content: [columns, ...rows].map((cells) => cells.map(csvCell).join(",")).join("\n"),
    mimeType: "text/csv" as const,
    rowCount,
  };
}
