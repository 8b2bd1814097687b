// The recovery directory: one file per generation of a record, and a quarantine for what cannot be trusted.
// The files are small and are read in place. Only the wait for the disk leaves the event loop free.
import { randomUUID } from "node:crypto";
import {
  closeSync,
  fsync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { promisify } from "node:util";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { durableRename, renameWithTransientRetry } from "../../runtime/files.ts";
import { type CartRecoveryRecord, parseRecord, serializeRecord } from "./record.ts";

const CART_RECOVERY_MAX_FILE_BYTES = 256 * 1024;
const generationName = /^([0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12})\.([1-9]\d*)\.json$/i;
const flushToDisk = promisify(fsync);

export type QuarantineReason =
  | "CORRUPTED"
  | "RECOVERY_PAYLOAD_MISMATCH"
  | "CARDINALITY_CONFLICT"
  | "SUBMISSION_REPLACED_FOR_EDIT"
  | "SUBMISSION_DISCARDED"
  | "DATABASE_RESTORED";

export type FileStep =
  | "before_mkdir"
  | "before_temp_open"
  | "during_temp_write"
  | "after_file_sync"
  | "before_rename"
  | "after_rename"
  | "before_delete";

/** Tests fail or kill the process at a step with it. */
export type FaultInjector = (step: FileStep) => void;

interface Generation {
  name: string;
  draftId: string;
  revision: number;
}

export class RecoveryDirectory {
  readonly #root: string;
  readonly #reach: FaultInjector;

  /** Creates the directories. A link in their place would lead the tickets out of the data directory. */
  constructor(root: string, reach: FaultInjector = () => {}) {
    this.#root = root;
    this.#reach = reach;
    reach("before_mkdir");
    ensureDirectory(root, "Le stockage de reprise local est invalide.");
    ensureDirectory(this.#path("quarantine"), "La quarantaine de reprise locale est invalide.");
  }

  entryNames(): string[] {
    return readdirSync(this.#root).filter((name) => name !== "quarantine");
  }

  /** Fails, with the reason for the log, unless the entry is a sound generation under its own name. */
  read(name: string): CartRecoveryRecord {
    const generation = fileNameMatch(name);
    const stats = lstatSync(this.#path(name));
    if (!generation || !stats.isFile()) throw new Error("Unsafe recovery entry.");
    if (stats.size < 1 || stats.size > CART_RECOVERY_MAX_FILE_BYTES) {
      throw new Error("Recovery entry exceeds size limits.");
    }
    const record = parseRecord(readFileSync(this.#path(name), "utf8"));
    if (record.draftId.toLowerCase() !== generation.draftId || record.revision !== generation.revision) {
      throw new Error("Recovery file name mismatch.");
    }
    return record;
  }

  /** The generation survives a power cut once this resolves. Returns the record as the next load will read it. */
  async write(record: CartRecoveryRecord): Promise<CartRecoveryRecord> {
    const content = Buffer.from(serializeRecord(record));
    if (content.length > CART_RECOVERY_MAX_FILE_BYTES) {
      throw new AppError("RECOVERY_PERSISTENCE_REQUIRED", "Le panier dépasse la taille maximale de reprise locale.");
    }
    const stem = `${record.draftId}.${record.revision}`;
    const temporary = this.#path(`.${stem}.${randomUUID()}.tmp`);
    const file = this.#path(`${stem}.json`);
    try {
      await this.#writeTemporary(temporary, content);
      this.#reach("before_rename");
      // This also flushes the directory. Otherwise a power cut could bring back the draft of a committed sale.
      await renameWithTransientRetry(temporary, file);
    } catch (error) {
      rmSync(temporary, { force: true });
      throw error;
    }
    this.#reach("after_rename");
    const written = readFileSync(file);
    if (!written.equals(content)) throw new Error("Persisted recovery verification failed.");
    return parseRecord(written.toString());
  }

  /** Entries that are not plain files are left to the next load. */
  deleteGenerationsBelow(draftId: string, lowestKept: number): void {
    for (const { name, revision } of this.#generationsOf(draftId)) {
      if (revision < lowestKept && lstatSync(this.#path(name)).isFile()) this.#delete(name);
    }
  }

  deleteDraft(draftId: string): void {
    for (const { name } of this.#generationsOf(draftId)) {
      if (!lstatSync(this.#path(name)).isFile()) throw corrupted("Fichier de reprise invalide.");
      this.#delete(name);
    }
  }

  archiveDraft(draftId: string, reason: QuarantineReason): void {
    for (const { name } of this.#generationsOf(draftId)) this.quarantine(name, reason);
  }

  quarantine(name: string, reason: QuarantineReason): void {
    const time = now().toISOString().replaceAll(/[:.]/g, "-");
    durableRename(this.#path(name), this.#path("quarantine", `${time}-${reason}-${randomUUID()}.recovery`));
  }

  async #writeTemporary(file: string, content: Buffer): Promise<void> {
    this.#reach("before_temp_open");
    const descriptor = openSync(file, "wx", 0o600);
    try {
      // In two parts, so that a test can stop at a torn file.
      const half = content.length >> 1;
      writeFileSync(descriptor, content.subarray(0, half));
      this.#reach("during_temp_write");
      writeFileSync(descriptor, content.subarray(half));
      await flushToDisk(descriptor);
      this.#reach("after_file_sync");
    } finally {
      closeSync(descriptor);
    }
  }

  /** Oldest first: a crash while they are removed must not leave an old draft as the latest state of a sold ticket. */
  #generationsOf(draftId: string): Generation[] {
    return this.entryNames()
      .flatMap((name) => fileNameMatch(name) ?? [])
      .filter((generation) => generation.draftId === draftId.toLowerCase())
      .sort((one, other) => one.revision - other.revision);
  }

  #delete(name: string): void {
    this.#reach("before_delete");
    unlinkSync(this.#path(name));
  }

  #path(...names: string[]): string {
    return path.join(this.#root, ...names);
  }
}

const corrupted = (message: string): AppError => new AppError("RECOVERY_CORRUPTED", message);

function ensureDirectory(directory: string, refusal: string): void {
  mkdirSync(directory, { recursive: true });
  if (!lstatSync(directory).isDirectory()) throw corrupted(refusal);
}

function fileNameMatch(name: string): Generation | null {
  const [, draftId, digits] = generationName.exec(name) ?? [];
  const revision = Number(digits);
  return draftId && Number.isSafeInteger(revision) ? { name, draftId: draftId.toLowerCase(), revision } : null;
}
