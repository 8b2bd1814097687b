// The request for the file that a shop sends to support when synchronisation goes wrong.
import { z } from "zod";
import { exportSources } from "../../../shared/cloud/queue-statuses.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { now } from "../../runtime/clock.ts";
import { requireCloudAction } from "../../sync/connection/permissions.ts";
import { dayRangeFields, isInOrder, periodOf } from "./day-range.ts";
import type * as diagnosticsCsv from "./diagnostics-csv.ts";

/**
 * The module is imported above as a type only, and the worker loads it from this path. The
 * synchronous builder therefore has to be awaited here.
 */
const csv = readInWorker<typeof diagnosticsCsv>(new URL("./diagnostics-csv.ts", import.meta.url));

const filtersSchema = z
  .strictObject({
    source: z.enum(exportSources).default("ALL"),
    ...dayRangeFields,
    issuesOnly: z.boolean().default(false),
  })
  .refine(isInOrder);

export async function exportCloudAuditCsv(token: string, input: z.input<typeof filtersSchema>) {
  const { storeId, userId } = requireCloudAction(token, "logs.export");
  const filters = filtersSchema.parse(input);
  const exportedAt = now();
  // The day texts stay beside the computed bounds, so both reach the metadata of the first row.
  // The audit entry comes after this call: an export refused for its size leaves none.
  const { content, rowCount } = await csv.buildDiagnosticsCsv({ ...filters, ...periodOf(filters) }, exportedAt);
  writeAuditLog({
    storeId,
    userId,
    action: "cloud_api.audit_exported",
    entityType: "CloudDiagnostic",
    metadata: { filters, rowCount, exportedAt, format: "csv" },
  });
  // Colons and dots are replaced, so 10:00:00.000Z ends the name as 10-00-00-000Z.csv.
  const fileName = `cloud-audit-${exportedAt.toISOString().replaceAll(/[:.]/g, "-")}.csv`;
  return { fileName, content, mimeType: "text/csv" as const, rowCount };
}
