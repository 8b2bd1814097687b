// The requests that read the audit log: a page for the viewer, and the CSV export.
import { csvCell } from "../../../shared/csv.ts";
import { longestSearch } from "../../../shared/searchable.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { pageCount } from "../../runtime/schemas.ts";
import { requireAuth } from "../session/session.ts";
import { writeAuditLog } from "./audit.ts";
import type * as auditLog from "./audit-log.ts";
import type { AuditLogFilters } from "./audit-log.ts";

/**
 * The module is imported above for its types alone and is loaded by this URL for the worker. Its
 * functions are therefore awaited here.
 */
const reader = readInWorker<typeof auditLog>(new URL("./audit-log.ts", import.meta.url));

const maxPageSize = 200;
const maxExportRows = 5000;
const maxFiltersLength = 2000;
const columns = ["createdAt", "action", "entityType", "entityId", "userName", "result", "reason", "metadata"] as const;

export async function listAuditLogDtos(token: string, asked: AuditLogFilters) {
  const { storeId } = requireAuth(token, "audit.read");
  const filters = withCutSearch(asked);
  const found = await readPage(storeId, filters, maxPageSize);
  const { total, page, pageSize } = found;
  // Uses the page and size that the reader settled on, not those asked for. With 3 entries and a
  // size of 2, page 1 has more (2 < 3) and page 2 doesn't (4 > 3).
  return { ...found, totalPages: pageCount(total, pageSize), hasMore: page * pageSize < total };
}

export async function exportAuditLogsCsv(token: string, asked: AuditLogFilters) {
  const { storeId, userId } = requireAuth(token, "logs.export");
  const filters = withCutSearch(asked);
  const exportedAt = now().toISOString();
  // Without a size an export takes up to 5000 rows, not the viewer's default of 100. A larger size
  // is cut to 5000 by the reader.
  const pageSize = filters.pageSize ?? filters.limit ?? maxExportRows;
  const { items } = await readPage(storeId, filters, maxExportRows, { page: 1, pageSize });
  // Cells are picked in the order of `columns`, which is also the header, so the two can't drift
  // apart.
  const rows = items.map((row) => columns.map((column) => row[column]));
  const rowCount = rows.length;
  // Comes after the read, so the file doesn't list its own export. The filters are recorded with
  // the page size that was asked for, even if fewer rows were allowed.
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

/**
 * Runs before the length check, so a long search is shortened where another long filter is
 * refused. A search that isn't text passes through for the reader to reject.
 */
const withCutSearch = (filters: AuditLogFilters): AuditLogFilters =>
  typeof filters.search === "string" ? { ...filters, search: filters.search.slice(0, longestSearch) } : filters;

/** Checks the filters as they were asked for, since an export is recorded with them. */
function readPage(storeId: string, filters: AuditLogFilters, largestPage: number, paging: AuditLogFilters = {}) {
  // Measures all the properties together, including ones that no filter uses, before anything is
  // handed to the worker.
  if (jsonLength(filters) > maxFiltersLength) throw new AppError("VALIDATION_ERROR", "Données invalides.");
  return reader.findAuditLogPage(storeId, { ...filters, ...paging }, largestPage);
}

function jsonLength(value: object): number {
  try {
    return JSON.stringify(value).length;
  } catch {
    // The value is nested too deeply to be written at all.
    return Infinity;
  }
}
