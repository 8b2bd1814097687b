// Keeps the recovery records. Operations run one at a time, and each starts from what the files say.

import { now } from "../../runtime/clock.ts";
import { newCorrelationId } from "../../runtime/correlation.ts";
import { AppError } from "../../runtime/errors.ts";
import { getRecoveryDirectory } from "../../runtime/profile.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { fingerprintSensitiveValue, type LogInput, technicalLogger } from "../../runtime/technical-log.ts";
import type { CartRecoveryRecord, NewRecoveryRecord } from "./record.ts";
import { type FaultInjector, type QuarantineReason, RecoveryDirectory } from "./recovery-directory.ts";

/** When the newest file is damaged, the one before it takes its place. */
const keptGenerations = 2;

interface LoadResult {
  /** The latest sound generation of every ticket, of every user. */
  records: CartRecoveryRecord[];
  /** Names the log entries about the files that this load quarantined; null when there were none. */
  correlationId: string | null;
}

interface Turn extends LoadResult {
  files: RecoveryDirectory;
}

/** A ticket keeps its id and its creation time for life. */
type Changes = Partial<NewRecoveryRecord> & { draftId?: never; createdAt?: never };
/**
 * Also gets the other tickets, so a rule that spans several can be checked in the same turn as the
 * write.
 */
type Mutation = (current: CartRecoveryRecord, records: readonly CartRecoveryRecord[]) => Changes;

export const recoveryNotFound = (): AppError => new AppError("RECOVERY_NOT_FOUND", "Panier de reprise introuvable.");
export const revisionConflict = (
  message = "Ce panier a été modifié par une autre fenêtre. Rechargez la caisse.",
): AppError => new AppError("RECOVERY_REVISION_CONFLICT", message);

/** Callbacks run inside the operation's turn, so no other operation can overtake what they checked. */
export class CartRecoveryFileStore {
  /**
   * Read when an operation's turn begins, so it also affects operations that are queued but not
   * yet started.
   */
  faultInjector: FaultInjector | undefined;
  /**
   * The tail of the queue. It never rejects, so a failed operation does not block the next.
   */
  #queue: Promise<unknown> = Promise.resolve();

  readAll(): Promise<LoadResult> {
    // Leaves out the directory, which is meant for use within the turn only.
    return this.#inTurn(({ records, correlationId }) => ({ records, correlationId }));
  }

  create(
    record: NewRecoveryRecord,
    validate?: (records: readonly CartRecoveryRecord[]) => void,
  ): Promise<CartRecoveryRecord> {
    return this.#inTurn(({ files, records }) => {
      // An id that is already present is reported as a conflict, and the existing ticket stays as
      // it is.
      if (records.some(({ draftId }) => draftId === record.draftId)) throw revisionConflict();
      // Refuses by throwing, before anything is written.
      validate?.(records);
      return persist(files, { ...record, revision: 1 });
    });
  }

  /** Writes the next generation with the members that `mutate` returns. `check` answers before the revision is compared. */
  update(
    draftId: string,
    expectedRevision: number,
    mutate: Mutation,
    check?: (current: CartRecoveryRecord) => void,
  ): Promise<CartRecoveryRecord> {
    return this.#inTurn(({ files, records }) => {
      const current = findRecord(records, draftId);
      check?.(current);
      assertLatest(current, expectedRevision);
      // If this throws, no file has been touched.
      const changes = mutate(current, records);
      // The order of the spreads matters: a change may set its own update time, but the revision
      // comes last and always rises by one.
      return persist(files, { ...current, updatedAt: now().toISOString(), ...changes, revision: current.revision + 1 });
    });
  }

  /**
   * Errors from the deletion reach the caller as they are, unlike those from a write.
   */
  remove(draftId: string, expectedRevision: number): Promise<void> {
    return this.#inTurn(({ files, records }) => {
      assertLatest(findRecord(records, draftId), expectedRevision);
      files.deleteDraft(draftId);
    });
  }

  archive(draftId: string, expectedRevision: number, reason: QuarantineReason): Promise<void> {
    return this.#inTurn(({ files, records }) => {
      assertLatest(findRecord(records, draftId), expectedRevision);
      files.archiveDraft(draftId, reason);
    });
  }

  /** Returns how many tickets it archived. */
  archiveAll(reason: QuarantineReason): Promise<number> {
    return this.#inTurn(({ files, records }) => {
      // An error stops the loop, and the tickets archived before it stay archived.
      for (const { draftId } of records) files.archiveDraft(draftId, reason);
      return records.length;
    });
  }

  /** Resolves when every operation queued so far has settled. */
  async flush(): Promise<void> {
    // Takes the tail as it is at the call; operations queued later are not waited for.
    await this.#queue;
  }

  /**
   * The files are loaded inside the chain, after the previous operation has settled, so each turn
   * sees the last one's result. A callback must not await another operation of the same store:
   * that one would be queued behind it, and both would wait forever.
   */
  #inTurn<T>(operation: (turn: Turn) => T | Promise<T>): Promise<T> {
    const result = this.#queue.then(() => operation(load(this.faultInjector)));
    // Only the queue's copy swallows the error; the caller still gets it through the result.
    this.#queue = result.catch(() => {});
    return result;
  }
}

/**
 * Turns are kept per instance, so code that shares the recovery directory has to share this store
 * to stay in order.
 */
export const defaultStore = new CartRecoveryFileStore();

function load(faultInjector: FaultInjector | undefined): Turn {
  try {
    const files = new RecoveryDirectory(getRecoveryDirectory(), faultInjector);
    const latest = new Map<string, CartRecoveryRecord>();
    let correlationId: string | null = null;
    for (const name of files.entryNames()) {
      // Caught entry by entry, so one bad file does not hide the others.
      try {
        const record = files.read(name);
        // The highest revision wins in whatever order the names come. Valid revisions start at 1,
        // so 0 loses to the first one found. With files 2 and 3, a damaged 3 never gets here and 2
        // stays.
        if (record.revision > (latest.get(record.draftId)?.revision ?? 0)) latest.set(record.draftId, record);
      } catch (error) {
        // Made at the first bad entry and shared by the rest of this load.
        correlationId ??= newCorrelationId();
        setAside(files, name, correlationId, error);
      }
    }
    return { files, records: [...latest.values()], correlationId };
  } catch (error) {
    // Reached when the directory itself cannot be used, not for a single bad entry.
    throw persistenceError(error);
  }
}

function setAside(files: RecoveryDirectory, name: string, correlationId: string, error: unknown): void {
  try {
    files.quarantine(name, "CORRUPTED");
  } catch {
    // A bad entry must not stop the till. The next load tries again.
  }
  warn("quarantined", "A cart recovery generation was quarantined.", {
    correlationId,
    error,
    data: { entryFingerprint: fingerprintSensitiveValue(name), code: "RECOVERY_CORRUPTED" },
  });
}

async function persist(files: RecoveryDirectory, record: CartRecoveryRecord): Promise<CartRecoveryRecord> {
  const written = await files.write(record).catch((error: unknown) => {
    throw persistenceError(error);
  });
  try {
    // With two kept, writing revision 5 deletes those below 4. For revision 1 the bound is 0, and
    // nothing qualifies.
    files.deleteGenerationsBelow(record.draftId, record.revision - keptGenerations + 1);
  } catch (error) {
    // The new generation is already on disk. Failing now would report a saved change as lost, and
    // a retry with the old revision would end in a conflict.
    warn("cleanup_failed", "Old cart recovery generations could not be compacted.", {
      error,
      data: { draftFingerprint: fingerprintSensitiveValue(record.draftId) },
    });
  }
  return written;
}

export function findRecord(records: readonly CartRecoveryRecord[], draftId: string): CartRecoveryRecord {
  const record = records.find((candidate) => candidate.draftId === draftId);
  if (!record) throw recoveryNotFound();
  return record;
}

function assertLatest({ draftId, revision: actualRevision }: CartRecoveryRecord, expectedRevision: number): void {
  // Any difference is refused, a higher number as well as a lower one.
  if (actualRevision === expectedRevision) return;
  const draftFingerprint = fingerprintSensitiveValue(draftId);
  warn("revision_conflict", "A stale cart recovery revision was rejected.", {
    correlationId: newCorrelationId(),
    data: { draftFingerprint, expectedRevision, actualRevision, code: "RECOVERY_REVISION_CONFLICT" },
  });
  throw revisionConflict();
}

function persistenceError(cause: unknown): AppError {
  // Keeps its own code, so that a specific refusal does not turn into a general storage failure.
  if (cause instanceof AppError) return cause;
  const message =
    storageTroubleOf(cause) ?? "La sauvegarde de reprise locale est indisponible. La vente n’a pas été lancée.";
  // The original error stays attached as the cause, while the cashier reads only the message.
  return Object.assign(new AppError("RECOVERY_PERSISTENCE_REQUIRED", message), { cause });
}

function warn(event: string, message: string, details: Pick<LogInput, "correlationId" | "error" | "data">): void {
  void technicalLogger.warn({ category: "cart_recovery", event: `cart_recovery.${event}`, message, ...details });
}
