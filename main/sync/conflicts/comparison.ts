// Compares the two sides of a conflict row by row, for the person who has to choose between them.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isRecord, type JsonObject } from "../../../shared/settings/fields.ts";
import { catalogBusinessProjection, withoutLocalMembers } from "../contract/projections.ts";
import { safeJsonObject, stringValue } from "../transport/reply.ts";

const maxConflictDifferences = 5;

interface Difference {
  kind: "LOCAL_ONLY" | "CHANGED" | "REMOTE_ONLY";
  entityType: string;
  entityId: string;
  name: string | null;
}

interface ComparedRow extends Omit<Difference, "kind"> {
  content: string;
}

export function buildConflictComparison(localPayloadJson: string, remotePayloadJson: string | null, eventType: string) {
  const [local, remote] = [safeJsonObject(localPayloadJson), safeJsonObject(remotePayloadJson)];
  const [localRows, remoteRows] = [rowsOf(local), rowsOf(remote)];
  const areComparable = eventType !== "CATALOG_SNAPSHOT_V1" || areChunksOfOneCatalog(local, remote);
  const differences = localRows && remoteRows && areComparable ? differencesOf(localRows, remoteRows) : null;
  const count = (kind: Difference["kind"]) => differences?.filter((entry) => entry.kind === kind).length ?? 0;
  return {
    available: differences !== null,
    localItemCount: localRows?.length ?? null,
    remoteItemCount: remoteRows?.length ?? null,
    differenceCount: differences?.length ?? 0,
    localOnlyCount: count("LOCAL_ONLY"),
    remoteOnlyCount: count("REMOTE_ONLY"),
    changedCount: count("CHANGED"),
    differences: differences?.slice(0, maxConflictDifferences) ?? [],
  };
}

const rowsOf = (payload: JsonObject | null) => (Array.isArray(payload?.rows) ? payload.rows.filter(isRecord) : null);

const areChunksOfOneCatalog = (local: JsonObject | null, remote: JsonObject | null): boolean =>
  Boolean(catalogBusinessProjection(local) && catalogBusinessProjection(remote)) &&
  canonicalJson({ ...local, rows: [] }) === canonicalJson({ ...remote, rows: [] });

function differencesOf(localRows: JsonObject[], remoteRows: JsonObject[]): Difference[] {
  const [local, remote] = [indexed(localRows), indexed(remoteRows)];
  const differences: Difference[] = [];
  for (const [key, { content, ...row }] of local) {
    const other = remote.get(key);
    if (!other) differences.push({ kind: "LOCAL_ONLY", ...row });
    else if (other.content !== content) differences.push({ kind: "CHANGED", ...row, name: row.name ?? other.name });
  }
  for (const [key, { content: _, ...row }] of remote) {
    if (!local.has(key)) differences.push({ kind: "REMOTE_ONLY", ...row });
  }
  return differences;
}

/** A row without an id is left out. */
function indexed(rows: readonly JsonObject[]): Map<string, ComparedRow> {
  const byKey = new Map<string, ComparedRow>();
  for (const row of rows) {
    const entityType = stringValue(row.entity) ?? "ITEM";
    const entityId = stringValue(row.id);
    if (!entityId) continue;
    const name = [row.name, row.code, row.sku, row.reference].map(stringValue).find(Boolean) ?? null;
    const content = canonicalJson(withoutLocalMembers(row));
    byKey.set(`${entityType}:${entityId}`, { entityType, entityId, name, content });
  }
  return byKey;
}
