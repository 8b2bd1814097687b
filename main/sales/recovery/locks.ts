// Keeps the submissions of one ticket apart from each other, and all tickets apart from a restore of the database.
import { newCorrelationId } from "../../runtime/correlation.ts";
import { AppError } from "../../runtime/errors.ts";
import { logRecovery } from "./log.ts";
import { defaultStore } from "./record-store.ts";

/** The last operation queued for each draft. These promises never reject. */
const draftOperations = new Map<string, Promise<unknown>>();
let databaseRestoreLocked = false;

/** Starts the operation when the earlier ones of the same draft have settled. */
export async function runDraftOperation<T>(draftId: string, operation: () => Promise<T>): Promise<T> {
  const result = Promise.resolve(draftOperations.get(draftId)).then(operation);
  const settled = result.catch(() => {});
  draftOperations.set(draftId, settled);
  try {
    return await result;
  } finally {
    if (draftOperations.get(draftId) === settled) draftOperations.delete(draftId);
  }
}

export function ensureRecoveryAvailable(): void {
  if (databaseRestoreLocked) throw locked("La reprise panier est verrouillée pendant la restauration de la base.");
}

/** Refuses new requests, waits for those under way, and returns the release. */
export async function acquireCartRecoveryDatabaseRestoreLock(): Promise<() => void> {
  if (databaseRestoreLocked) throw locked("Une restauration de base est déjà en cours.");
  databaseRestoreLocked = true;
  await Promise.all(draftOperations.values());
  await defaultStore.flush();
  return () => {
    databaseRestoreLocked = false;
  };
}

/** The tickets belong to the database that was replaced. Returns how many there were. */
export async function quarantineCartRecoveriesAfterDatabaseRestore(): Promise<number> {
  const itemCount = await defaultStore.archiveAll("DATABASE_RESTORED");
  logRecovery("database_restored", "Cart recoveries were quarantined after database restoration.", {
    correlationId: newCorrelationId(),
    code: "DATABASE_RESTORED",
    itemCount,
  });
  return itemCount;
}

const locked = (message: string) => new AppError("RECOVERY_PERSISTENCE_REQUIRED", message);
