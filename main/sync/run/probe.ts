// Tells the scheduler whether a run has anything to do. Local signs come first, since they cost no request.
import { stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, type Sql, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { type CloudSettings, updateLocalSettings } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { parseRevision } from "../contract/revisions.ts";
import { hasChangesToSend } from "../outgoing/materialize.ts";
import { dueConditions, dueEvents, expiredClaims, sendableEventTypes } from "../queue/due-rows.ts";
import { cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { capabilityListSchema, isConfirmed } from "../transport/reply.ts";
import { takeCapabilities } from "./capability-resume.ts";

type Reason = "LOCAL_CHANGES" | "LOCAL_QUEUE" | "LEGACY_SERVER" | "REMOTE_CHECK_FAILED" | "REMOTE_CHANGES" | "IDLE";

/**
 * A local reason saves the request. A failed check is a reason too, so shouldSync is false only
 * for IDLE. When the cloud may not be asked, IDLE comes with remoteChecked false.
 */
export async function probeScheduledCloudSync(settings: CloudSettings, mayAskCloud: boolean) {
  const local = localReason(settings);
  const remoteChecked = local === null && mayAskCloud;
  const reason = remoteChecked ? await askHead(settings).catch((): Reason => "REMOTE_CHECK_FAILED") : (local ?? "IDLE");
  const materializeSnapshots = reason === "LOCAL_CHANGES" || reason === "LEGACY_SERVER";
  return { reason, shouldSync: reason !== "IDLE", materializeSnapshots, remoteChecked };
}

/**
 * Changes are looked for before the queue, because LOCAL_QUEUE does not ask for snapshots and
 * would hide that they are needed.
 */
export function localReason(settings: CloudSettings): Reason | null {
  // This includes the full pass that is due every few hours.
  if (hasChangesToSend()) return "LOCAL_CHANGES";
  return hasDueRows(settings) ? "LOCAL_QUEUE" : null;
}

function hasDueRows({ modulesJson }: CloudSettings): boolean {
  const exists = (rows: Sql) => getDatabaseClient().query(sql`SELECT 1 FROM ${rows} LIMIT 1`).length > 0;
  // Unary + stops SQLite from using the index of types, which holds the whole history.
  const isEnabled = sql`+changeType ${among(enabledIncomingEventTypes(modulesJson))}`;
  // Any one source is enough: events due to be sent, claims whose lease is over, or received
  // events that are due and of an enabled type.
  return (
    exists(sql`${dueEvents()} AND eventType ${among(sendableEventTypes())}`) ||
    exists(sql`SyncOutbox WHERE ${expiredClaims()}`) ||
    dueConditions().some((isDue) => exists(sql`SyncInbox WHERE ${isDue} AND ${isEnabled}`))
  );
}

/**
 * Compares revisions as numbers: head 100 against applied 99 gives REMOTE_CHANGES, equal ones give
 * IDLE, and a missing applied revision counts as 0.
 */
async function askHead(settings: CloudSettings): Promise<Reason> {
  const askedAt = now();
  const reply = await cloudRequest(await storedLink(settings), "/sync/head");
  // This must precede the check for a confirmed reply, or a server without this route would count
  // as a failed check and no snapshots would be made.
  if (reply.status === 404 || reply.status === 405) return "LEGACY_SERVER";
  const remoteHeadRevision = stringValue(reply.body?.headRevision);
  const head = parseRevision(remoteHeadRevision);
  // Leaving here keeps offlineSince and the stored head as they were.
  if (!isConfirmed(reply) || head === null) return "REMOTE_CHECK_FAILED";
  // The steps below use the settings as just stored, not those passed in.
  const settingsNow = updateLocalSettings({
    remoteHeadRevision,
    lastConnectedAt: askedAt,
    offlineSince: null,
  });
  // An unreadable list is skipped, while an empty one is still taken.
  const capabilities = capabilityListSchema.safeParse(reply.body.capabilities).data;
  if (capabilities && takeCapabilities(settingsNow, capabilities) > 0) return "LOCAL_QUEUE";
  // What was kept here may be sent from now on.
  return (
    localReason(settingsNow) ?? (head > (parseRevision(settingsNow.appliedRevision) ?? 0n) ? "REMOTE_CHANGES" : "IDLE")
  );
}
