// Materializing turns local changes into outbox events. It looks at the marked records, or at all of them in a full
// pass, and queues those that differ from their note.
import { parseStoredModules } from "../../../shared/cloud/modules.ts";
import { transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { type CloudSettings, ensureLocalSettings } from "../connection/settings.ts";
import { compareCodeUnits } from "../contract/projections.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import { keptEventTypes, noteLeftOut } from "../kept-changes.ts";
import { ensureSyncChangeState, hasPendingLocalChanges, markLocalChangesMaterialized } from "../queue/change-clock.ts";
import type { OutboxRow } from "../queue/rows.ts";
import {
  areMarksComplete,
  distrustMarks,
  type Marks,
  takeRecordMarks,
  takeStockMarks,
  trustMarks,
  watchLocalChanges,
} from "./marks.ts";
import { adoptOlderNotes } from "./merged-collections.ts";
import { type Round, watchedBy } from "./module.ts";
import { enabledModules, sendingModules } from "./modules.ts";
import { noteTypes, readNote, writeNote } from "./notes.ts";
import { isCollectionDue, owedIds, setCollectionState } from "./owed.ts";
import { queueBuiltEvent } from "./queuing.ts";
import { allIdPages, noteAsShared, pageSize, type Watched } from "./record-kind.ts";
import { inSlices, type Steps } from "./slices.ts";
import { watchedStock, writeStockBaselines } from "./stock-baseline.ts";

const maxRounds = 3;
const fullPassIntervalMs = 6 * 60 * 60_000;

interface MaterializationOptions {
  actorUserId?: string | null | undefined;
  preferredLocalStoreId?: string | null | undefined;
  /** Makes an event of every record that a new workstation gets, changed or not, and returns them all. */
  force?: boolean;
}

type QueuedEvent = Pick<OutboxRow, "eventType" | "idempotencyKey">;

/**
 * Queues the local changes of the enabled modules and marks the change clock. Returns the events in the order in which
 * they were queued or found in the outbox. The caller holds the single flight, so that no event is applied meanwhile.
 */
export async function enqueueEnabledModuleSnapshots(options: MaterializationOptions = {}): Promise<QueuedEvent[]> {
  const stored = ensureLocalSettings();
  const settings = options.force ? withoutLogAndBackups(stored) : stored;
  if (!settings.enabled) return [];
  const queued: QueuedEvent[] = [];
  // A second round could replace events that a snapshot is about to name.
  const rounds = options.force ? 1 : maxRounds;
  for (let round = 0; round < rounds && (round === 0 || hasPendingLocalChanges()); round++) {
    await inRound(settings, options, async ({ idPages, ...store }) => {
      const queue: Round["queue"] = (event) => {
        const row = queueBuiltEvent({ actorUserId: options.actorUserId, ...event }, options);
        if (row) queued.push({ eventType: row.eventType, idempotencyKey: row.idempotencyKey });
        return !row || row.status === "SYNCED";
      };
      await sendAll(settings, { ...store, isForced: options.force ?? false, idPages, queue });
    });
  }
  return queued;
}

/** A new workstation begins without these, and they can be larger than the whole store. The next full pass sends them. */
function withoutLogAndBackups(settings: CloudSettings): CloudSettings {
  const modules = { ...parseStoredModules(settings.modulesJson), sendAuditLogs: false, cloudBackup: false };
  return { ...settings, modulesJson: JSON.stringify(modules) };
}

/** The modules share their slices, so that the records of a sale reach the disk with one flush. */
async function sendAll(settings: CloudSettings, round: Round): Promise<void> {
  const modules = sendingModules(settings);
  function* sendRecords(): Steps {
    for (const module of enabledModules(settings)) module.settle?.(round);
    yield;
    for (const module of modules) {
      if (module.sendRecords) yield* module.sendRecords(round);
      yield;
    }
  }
  await inSlices(sendRecords());
  for (const module of modules) await module.sendFiles?.(round);
}

/** Whether materializing has work to do: a change, something owed or a full pass. */
export function hasChangesToSend(): boolean {
  const settings = ensureLocalSettings();
  if (!settings.enabled) return false;
  watchLocalChanges();
  if (hasPendingLocalChanges() || isFullPassDue(settings)) return true;
  if (!settings.storeId) return false;
  return sendingModules(settings).some((module) =>
    module.isCollection
      ? isCollectionDue(module.eventType)
      : watchedBy(module).some((watched) => owedIds(watched).length > 0) && (module.canSendOwed?.() ?? true),
  );
}

/**
 * Takes all that this workstation holds as known to the cloud, so that a new workstation does not send its first-run
 * data.
 */
export async function noteAllRecords(): Promise<void> {
  const settings = ensureLocalSettings();
  function* noteAll(storeId: string): Steps {
    for (const { eventType, kinds, isCollection } of enabledModules(settings)) {
      for (const kind of kinds) {
        for (const ids of allIdPages(kind)) {
          noteAsShared(kind, ids, storeId);
          yield;
        }
      }
      if (isCollection) setCollectionState(eventType, "SENT");
    }
  }
  await inRound(settings, { force: true }, ({ storeId }) => inSlices(noteAll(storeId)));
}

type RoundWork = (round: Pick<Round, "cloudStoreId" | "storeId" | "idPages">) => Promise<void>;

/** The clock is read before the work and marked after it, so what is sold meanwhile stays pending. */
async function inRound(settings: CloudSettings, options: MaterializationOptions, work: RoundWork): Promise<void> {
  watchLocalChanges();
  await adoptOlderNotes();
  const { storeId: cloudStoreId } = settings;
  const storeId = cloudStoreId && resolveLocalCloudStore(cloudStoreId, options.preferredLocalStoreId).id;
  const isFullPass = options.force || isFullPassDue(settings);
  // Rights that come during the work ask for another pass.
  const [scope, left] = [scopeOf(settings), keptEventTypes()];
  const pagesOf = (marks: Marks) => (watched: Watched) =>
    isFullPass ? allIdPages(watched) : markedIdPages(watched, marks);
  trustMarks();
  try {
    // The baselines come before the clock is read: they are changes too.
    const stockPages = pagesOf(takeStockMarks())(watchedStock);
    if (storeId && parseStoredModules(settings.modulesJson).sendStockMovements) {
      await inSlices(writeStockBaselines(stockPages, storeId));
    }
    const { version } = ensureSyncChangeState();
    const idPages = pagesOf(takeRecordMarks());
    if (cloudStoreId && storeId) await work({ cloudStoreId, storeId, idPages });
    transaction(() => {
      if (isFullPass) {
        writeNote(noteTypes.fullPass, "scope", scope);
        noteLeftOut(left);
      }
      markLocalChangesMaterialized(version, { isFullPass });
    });
  } catch (error) {
    distrustMarks();
    throw error;
  }
}

function* markedIdPages(watched: Watched, marks: Marks): Generator<string[]> {
  const ids = [...new Set([...(marks.get(watched.name) ?? []), ...owedIds(watched)])].sort(compareCodeUnits);
  for (let start = 0; start < ids.length; start += pageSize) yield ids.slice(start, start + pageSize);
}

/** The marks of a module that does not send are dropped, so a full pass follows every change of the flags and rights. */
const scopeOf = ({ storeId, modulesJson }: CloudSettings) =>
  JSON.stringify([storeId, modulesJson, ...keptEventTypes()]);

function isFullPassDue(settings: CloudSettings): boolean {
  const { lastReconciledAt } = ensureSyncChangeState();
  const ageMs = Math.abs(now().getTime() - (lastReconciledAt?.getTime() ?? 0));
  return (
    !areMarksComplete() || ageMs >= fullPassIntervalMs || readNote(noteTypes.fullPass, "scope") !== scopeOf(settings)
  );
}
