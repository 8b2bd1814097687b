// The sections of a catalog chunk.
import type { ItemKind } from "../../../schema/tables.ts";
import { freeName } from "../../catalog/categories/categories.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { payloadRows } from "../contract/envelope.ts";
import { missingDependency } from "../identity/dependencies.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import type { ReceivedRow } from "./received-event.ts";
import { fieldsOf, localIdOf, synced, writeRecord } from "./row-writing.ts";

export const categoryKindInvalid = (message: string) => new AppError("SYNC_CATEGORY_KIND_INVALID", message);

/** Senders from before services give no kind. */
export const isKindOrAbsent = (kind: unknown): kind is ItemKind | undefined =>
  kind === undefined || kind === "PRODUCT" || kind === "SERVICE";

/** A section waits for its parent, which may stand anywhere in the chunk or have come with an earlier one. */
export function applyCategories(rows: readonly ReceivedRow[], storeId: string): void {
  let pending = rows.toReversed();
  while (pending.length > 0) {
    const waiting: ReceivedRow[] = [];
    for (const row of pending) {
      const parentId = mappedLocalId("Category", row.parentId);
      if (row.parentId && !parentId) waiting.push(row);
      else applyCategory(row, parentId, storeId);
    }
    if (waiting.length === pending.length) placeFirstOfLoop(waiting, storeId);
    pending = waiting;
  }
}

/**
 * Two tills can each move one of two sections below the other. On them the loop is already stored; a till that knows
 * neither section needs one of them before it can place the rest, and gives it its parent last. The loop can go through
 * other chunks, which then wait for this one.
 */
function placeFirstOfLoop(waiting: readonly ReceivedRow[], storeId: string): void {
  const orphan = waiting.find(({ parentId }) => !waiting.some(({ id }) => id === parentId));
  const sections = new Map<unknown, ReceivedRow>();
  for (const row of [...(orphan ? sectionsInInbox() : []), ...waiting]) sections.set(row.id, row);
  const first = sections.get(waiting.find((row) => endsInLoop(row, sections))?.parentId);
  if (orphan && !first) throw missingDependency("Category", String(orphan.parentId));
  if (!first || first.parentId === first.id) {
    throw new AppError("SYNC_DEPENDENCY_MISSING", "Hiérarchie de catégories incomplète.");
  }
  applyCategory(first, null, storeId);
}

function endsInLoop(row: ReceivedRow, sections: ReadonlyMap<unknown, ReceivedRow>): boolean {
  const chain = new Set<ReceivedRow>();
  let link: ReceivedRow | undefined = row;
  for (; link && !chain.has(link); link = sections.get(link.parentId)) chain.add(link);
  return link !== undefined;
}

/** Those of the catalog chunks that have arrived and are not applied yet. */
function sectionsInInbox(): ReceivedRow[] {
  const chunks = getDatabaseClient().query<{ payloadJson: string }>(sql`
    SELECT payloadJson FROM SyncInbox WHERE status IN ('PENDING', 'FAILED', 'QUARANTINED')
      AND +changeType = 'CATALOG_SNAPSHOT_V1' AND instr(payloadJson, '"CATEGORY"') > 0`);
  return chunks
    .flatMap(({ payloadJson }) => payloadRows(payloadJson))
    .filter((row): row is ReceivedRow => row.entity === "CATEGORY" && typeof row.id === "string");
}

function applyCategory(row: ReceivedRow, parentId: string | null, storeId: string): void {
  const db = getDatabaseClient();
  const id = localIdOf("Category", row);
  if (!isKindOrAbsent(row.kind)) throw categoryKindInvalid("Type de section invalide.");
  const known = db.one("Category", { id });
  const kind = row.kind ?? known?.kind ?? "PRODUCT";
  if (known && (known.storeId !== storeId || known.kind !== kind)) {
    throw categoryKindInvalid("Le type de section existant ne peut pas être modifié.");
  }
  const isOfServices = kind === "SERVICE";
  if (parentId && (isOfServices || !db.one("Category", { id: parentId, storeId, kind }))) {
    throw categoryKindInvalid("Parent de section invalide.");
  }

  const fields = { ...fieldsOf("Category", row, ["name", "description", "active", "deletedAt"]), kind, parentId };
  freeName(storeId, { id, ...fields });
  writeRecord("Category", row, id, { ...fields, ...synced }, { storeId });
  if (isOfServices && fields.deletedAt) db.update("Product", { storeId, categoryId: id, kind }, { categoryId: null });
}
