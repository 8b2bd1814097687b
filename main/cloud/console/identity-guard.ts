// Queues, cursors and checkpoints belong to one store on one server. Under another identity they would be wrong.
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { isSameAddress, maskApiUrl } from "../../sync/connection/api-url.ts";
import type { CloudSettings } from "../../sync/connection/settings.ts";

type IdentityField = "apiUrl" | "organizationId" | "storeId" | "deviceId";
/** Undefined asks for no change; null clears the value. */
export type IdentityChange = { [Field in IdentityField]?: string | null | undefined };

const blocked = (message: string) => new AppError("CLOUD_SYNC_IDENTITY_CHANGE_BLOCKED", message);

/** A value that is stored for the first time replaces nothing, and is always allowed. */
export function assertCloudIdentityChangeSafe(before: CloudSettings, next: IdentityChange): void {
  const replaces = (field: IdentityField) =>
    before[field] !== null && next[field] !== undefined && next[field] !== before[field];
  const replacesServer = replaces("apiUrl") && !isSameAddress(before.apiUrl, next.apiUrl ?? null);
  // After a restore on another computer the form does not show the address, and somebody may mistype it.
  if (replacesServer && before.apiUrl && hasReachedCloud(before)) {
    throw blocked(
      `Ce magasin est relié à ${shownAddress(before.apiUrl)}. Son historique de synchronisation ne peut pas passer à une autre adresse.`,
    );
  }
  const belongsToStore = before.organizationId !== null || before.storeId !== null;
  const isBlocked =
    replaces("organizationId") || replaces("storeId") || (replaces("deviceId") && belongsToStore)
      ? hasAnyHistory(before)
      : replaces("deviceId") && hasReachedCloud(before);
  if (!isBlocked) return;
  throw blocked(
    "Ce poste possède déjà un historique de synchronisation. Son serveur, son organisation, son magasin et son identité ne peuvent pas être remplacés depuis cette configuration.",
  );
}

/** What else an address holds can be a secret. */
function shownAddress(apiUrl: string): string | null {
  const masked = maskApiUrl(apiUrl);
  return isSameAddress(apiUrl, masked) ? masked : `${masked}/…`;
}

const storedRevisions = ({ pullCursor, appliedRevision, checkpointBaselineRevision }: CloudSettings): string[] =>
  [pullCursor, appliedRevision, checkpointBaselineRevision].filter((revision) => revision !== null);

function hasAnyHistory(settings: CloudSettings): boolean {
  const db = getDatabaseClient();
  return (
    storedRevisions(settings).length > 0 ||
    Boolean(db.one("SyncOutbox", {}) ?? db.one("SyncInbox", {}) ?? db.one("SyncAggregateCheckpoint", {}))
  );
}

/** Events that no server has seen can still go to another one. */
function hasReachedCloud(settings: CloudSettings): boolean {
  const db = getDatabaseClient();
  return (
    storedRevisions(settings).some((revision) => !/^0+$/.test(revision)) ||
    Boolean(
      db.one("SyncInbox", {}) ??
        db.one("SyncAggregateCheckpoint", { cloudVersion: is({ not: "0" }) }) ??
        db.one("SyncOutbox", { or: [{ status: is({ in: ["SYNCED", "CONFLICT"] }) }, { syncedAt: is({ not: null }) }] }),
    )
  );
}
