// The tickets that the signed-in user can take up: one active ticket at most, and the suspended ones.
import type { SessionContext } from "../../access/session/session.ts";
import { newCorrelationId } from "../../runtime/correlation.ts";
import { buildCandidate, type CartRecoveryCandidate } from "./candidate.ts";
import { logRecovery, refusalCode } from "./log.ts";
import { reconcileRecord } from "./reconciliation.ts";
import { type CartRecoveryRecord, isActive } from "./record.ts";
import { isOwnedBy, requireCashier } from "./record-checks.ts";
import { defaultStore } from "./record-store.ts";

const maxAttempts = 3;

export interface AvailableCartRecoveries {
  active: CartRecoveryCandidate | null;
  /** The one changed last comes first. An expired one stays until its cashier has been told, and discards it. */
  suspended: CartRecoveryCandidate[];
  /** Whether this request moved anything into quarantine. `correlationId` then names its log entries. */
  quarantined: boolean;
  correlationId: string | null;
}

export async function getAvailableCartRecoveries(token: string): Promise<AvailableCartRecoveries> {
  const session = requireCashier(token);
  for (let attempt = 1; ; attempt++) {
    try {
      return await listRecoveries(session);
    } catch (error) {
      // An autosave may land between reading a record and archiving it.
      if (attempt === maxAttempts || refusalCode(error) !== "RECOVERY_REVISION_CONFLICT") throw error;
    }
  }
}

async function listRecoveries(session: SessionContext): Promise<AvailableCartRecoveries> {
  const loaded = await defaultStore.readAll();
  const records: CartRecoveryRecord[] = [];
  for (const record of loaded.records) if (isOwnedBy(record, session)) records.push(await reconcileRecord(record));
  records.sort((one, other) => Date.parse(other.updatedAt) - Date.parse(one.updatedAt));

  const [active, ...surplus] = records.filter(isActive);
  let { correlationId } = loaded;
  for (const record of surplus) {
    const code = "CARDINALITY_CONFLICT";
    await defaultStore.archive(record.draftId, record.revision, code);
    correlationId ??= newCorrelationId();
    logRecovery("quarantined", "A duplicate cart recovery was quarantined.", { record, correlationId, code });
  }

  const offer = (record: CartRecoveryRecord, message: string) => {
    const candidate = buildCandidate(session, record);
    logRecovery("loaded", message, { record });
    return candidate;
  };
  return {
    active: active ? offer(active, "An active cart recovery was loaded.") : null,
    suspended: records
      .filter(({ state }) => state === "SUSPENDED")
      .map((record) => offer(record, "A suspended cart recovery was loaded.")),
    quarantined: correlationId !== null,
    correlationId,
  };
}
