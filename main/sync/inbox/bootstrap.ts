// A new workstation applies the whole snapshot of its store before anybody signs in.
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import type { InboxRow } from "../queue/rows.ts";
import { type ApplyResult, applyPendingInboxEvents, inboxPassSize } from "./application.ts";

/**
 * Runs bootstrap passes until no PENDING or FAILED row of an enabled type is left, and returns the
 * totals. If rows remain once the passes end, it throws, so the caller never takes a partial
 * snapshot for a finished one.
 */
export async function applyBootstrapInboxEvents(settings: CloudSettings): Promise<ApplyResult> {
  const db = getDatabaseClient();
  const types = enabledIncomingEventTypes(settings.modulesJson);
  const remaining = sql`SyncInbox WHERE status IN ('PENDING', 'FAILED') AND +changeType ${among(types)}`;
  // An upper bound that keeps the loop finite. With 120 rows and 4 types it is 3 + 4 + 5 = 12
  // passes.
  const maxPasses = Math.ceil(db.countFrom(remaining) / inboxPassSize) + types.length + 5;
  const totals = { appliedCount: 0, failedCount: 0, attemptedCount: 0 };
  for (let pass = 1; pass <= maxPasses; pass++) {
    if (db.query(sql`SELECT 1 FROM ${remaining} LIMIT 1`).length === 0) return totals;
    const { appliedCount, attemptedCount } = await applyPendingInboxEvents(settings, { bootstrap: true });
    totals.appliedCount += appliedCount;
    totals.attemptedCount += attemptedCount;
    // Another pass straight after one that applied nothing would meet the same obstacles, so the
    // loop ends here and the error below reports what is left.
    if (appliedCount === 0) break;
  }
  // Quotes at most three failed rows, while the count in the summary also includes pending ones.
  const failed = db.query<Pick<InboxRow, "changeType" | "lastError">>(
    sql`SELECT changeType, lastError FROM ${remaining} AND status = 'FAILED' ORDER BY +createdAt, id LIMIT 3`,
  );
  const details = failed.map(({ changeType, lastError }) => `${changeType}: ${lastError ?? "erreur inconnue"}`);
  const summary = `Première synchronisation incomplète: ${db.countFrom(remaining)} élément(s) restant(s).`;
  throw new AppError("INITIAL_SYNC_FAILED", `${summary} ${details.join(" | ")}`.trimEnd());
}
