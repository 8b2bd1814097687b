// The technical log for support, with one JSON line per entry. Logging never throws.
import { createHash, randomBytes } from "node:crypto";
import { appendFileSync, closeSync, fsyncSync, mkdirSync, openSync, statSync, writeSync } from "node:fs";
import { appendFile, lstat, mkdir, readdir, rm, stat } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { now } from "./clock.ts";
import { durableRename, privateDirectory, renameWithTransientRetry } from "./files.ts";
import {
  type LogInput,
  type LogLevel,
  redactShortText,
  safeJsonLine,
  serializeError,
  unreadableEntryLine,
} from "./log-entry.ts";
import { redactTechnicalText, redactTechnicalValue } from "./log-redaction.ts";
import { getLogDirectory } from "./profile.ts";

export type { LogInput, LogLevel } from "./log-entry.ts";

/**
 * The file functions behind the `io` option, which lets a caller replace them. Queued writes use
 * the asynchronous ones; fatalSync and flushSync use only the synchronous ones, because a dying
 * process may never get back to its event loop.
 */
const fileOperations = {
  appendFile,
  lstat,
  mkdir,
  readdir,
  rename: (from: string, to: string) => renameWithTransientRetry(from, to, { isDurable: false }),
  rm,
  stat,
  appendFileSync,
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync: durableRename,
  statSync,
};

/**
 * Holds the default of each option and also gives the options their type. That is why logDirectory
 * is widened to allow a string; null means the profile's log folder.
 */
const defaults = {
  logDirectory: null as string | null,
  currentFileName: "orvela-pos.jsonl",
  maxFileBytes: 5 * 1024 * 1024,
  maxArchives: 7,
  maxAgeMs: 14 * dayMs,
  maxEntryBytes: 64 * 1024,
  maxQueuedEntries: 1000,
  retentionCheckIntervalMs: 60 * 60 * 1000,
  now,
  io: fileOperations,
  // Writes to the descriptor directly, because a broken stream would raise an uncaught error later.
  stderr: (text: string): void => void writeSync(2, text),
  defaultSource: "main",
  appVersion: process.env.npm_package_version || "unknown",
  isPackaged: false,
};
/**
 * Leave an option out to get its default. An explicit undefined would overwrite it when the two
 * objects are merged.
 */
export type TechnicalLoggerOptions = Partial<typeof defaults>;

/**
 * Values that createContext adds to each entry. The entry's own source and correlationId win, and
 * data is merged key by key with the entry's keys on top.
 */
export interface LogContext {
  source?: string;
  correlationId?: string;
  data?: Record<string, unknown>;
}
type LogInputWithMembers = LogInput & { data?: Record<string, unknown> };
export type LogView = Record<LogLevel, (input: LogInputWithMembers) => Promise<void>>;

/**
 * Retention deletes only files whose names match, so this must stay in step with #nextArchiveName.
 * The random part is optional, and the current file never matches because it has no date.
 */
export const archivePattern = /^orvela-pos-\d{8}-\d{6}-\d{3}-\d+(?:-[0-9a-f]{8})?\.jsonl$/;

/**
 * Turns each entry into a line during the call and appends the lines one after another through a
 * chain of promises. Before a line would push the file over its limit, the file is renamed to an
 * archive, and retention then removes old archives. Failures of the file operations go to standard
 * error instead of the caller.
 */
export class TechnicalLogger {
  readonly #options: typeof defaults;
  #metadata: { appVersion: string; isPackaged: boolean };
  /**
   * The end of the chain of writes. A rejection in it would skip every later write, so #writeLine
   * catches the failures of its file operations.
   */
  #tail: Promise<void> = Promise.resolve();
  /**
   * Goes up when an entry is queued and down after its write was tried, whether or not that
   * succeeded.
   */
  #pendingEntries = 0;
  #rotationSequence = 0;
  /**
   * Zero lies more than an interval in the past, so the first successful write already runs
   * retention.
   */
  #lastRetentionCheck = 0;
  /**
   * Stops a stderr function that itself logs from calling #fallback in a circle.
   */
  #fallbackActive = false;

  constructor(options: TechnicalLoggerOptions = {}) {
    this.#options = { ...defaults, ...options };
    this.#metadata = { appVersion: this.#options.appVersion, isPackaged: this.#options.isPackaged };
  }

  /**
   * Lines that are already queued keep the values they were built with.
   */
  configureRuntimeMetadata(metadata: { appVersion?: string; isPackaged?: boolean }): void {
    this.#metadata = { ...this.#metadata, ...metadata };
  }

  /** The application's version, and whether it runs as an installed application. */
  get metadata(): Readonly<{ appVersion: string; isPackaged: boolean }> {
    return this.#metadata;
  }

  getDirectory(): string {
    return this.#options.logDirectory ?? getLogDirectory();
  }
  getCurrentFilePath(): string {
    return path.join(this.getDirectory(), this.#options.currentFileName);
  }

  debug(input: LogInput): Promise<void> {
    return this.#log("debug", input);
  }
  info(input: LogInput): Promise<void> {
    return this.#log("info", input);
  }
  warn(input: LogInput): Promise<void> {
    return this.#log("warn", input);
  }
  error(input: LogInput): Promise<void> {
    return this.#log("error", input);
  }
  fatal(input: LogInput): Promise<void> {
    return this.#log("fatal", input);
  }

  /** Returns a logger that adds the context to each entry. */
  createContext(context: LogContext): LogView {
    const at = (level: LogLevel) => (input: LogInputWithMembers) => this.#log(level, input, context);
    return { debug: at("debug"), info: at("info"), warn: at("warn"), error: at("error"), fatal: at("fatal") };
  }

  /** Writes synchronously, ahead of queued entries, for a process that is about to die. */
  fatalSync(input: LogInput): void {
    const { io } = this.#options;
    const line = this.#buildLine("fatal", input);
    const file = this.getCurrentFilePath();
    try {
      io.mkdirSync(this.getDirectory(), privateDirectory);
      // A missing file gives undefined instead of an exception and counts as empty, so there is
      // nothing to rename.
      if (this.#isFull(io.statSync(file, { throwIfNoEntry: false })?.size ?? 0, line)) {
        io.renameSync(file, path.join(this.getDirectory(), this.#nextArchiveName()));
      }
      io.appendFileSync(file, line);
    } catch (error) {
      this.#fallback("logger.fatal_write_failed", error);
      return;
    }
    this.flushSync();
  }

  /**
   * Waits for the entries queued before this call, not for later ones, and doesn't force them onto
   * the disk as flushSync does.
   */
  async flush(): Promise<void> {
    await this.#tail;
  }

  flushSync(): void {
    const { io } = this.#options;
    try {
      // Append mode leaves the content alone; opening for plain writing would empty the log.
      const file = io.openSync(this.getCurrentFilePath(), "a");
      try {
        io.fsyncSync(file);
      } finally {
        io.closeSync(file);
      }
    } catch (error) {
      this.#fallback("logger.flush_failed", error);
    }
  }

  #log(level: LogLevel, input: LogInput, context?: LogContext): Promise<void> {
    // Build the line now, because the caller may change its objects before the entry is written.
    const line = this.#buildLine(level, input, context);
    // A slow disk can't make the queue grow without end: beyond the limit the new entry is
    // dropped, and its promise still resolves.
    if (this.#pendingEntries >= this.#options.maxQueuedEntries) {
      this.#fallback("logger.queue_full", "Technical log queue is full.");
      return Promise.resolve();
    }
    this.#pendingEntries++;
    this.#tail = this.#tail.then(async () => {
      await this.#writeLine(line);
      this.#pendingEntries--;
    });
    // Resolves once this entry's write was tried, so awaiting it doesn't prove that the line is in
    // the file.
    return this.#tail;
  }

  #buildLine(level: LogLevel, input: LogInput, context?: LogContext): string {
    // Reading the caller's objects can run getters that throw. Such an entry is replaced by a
    // fixed line.
    try {
      const correlationId = input.correlationId ?? context?.correlationId;
      const data = context ? { ...context.data, ...(input as LogInputWithMembers).data } : input.data;
      const record = {
        timestamp: this.#options.now().toISOString(),
        level,
        source: input.source ?? context?.source ?? this.#options.defaultSource,
        category: redactShortText(input.category, 120),
        event: redactShortText(input.event, 160),
        message: redactTechnicalText(input.message),
        correlationId: correlationId === undefined ? undefined : redactShortText(correlationId, 120),
        appVersion: this.#metadata.appVersion,
        environment: this.#metadata.isPackaged ? ("packaged" as const) : ("development" as const),
        error: serializeError(input.error),
        data: redactTechnicalValue(data),
      };
      return safeJsonLine(record, this.#options.maxEntryBytes);
    } catch {
      return unreadableEntryLine();
    }
  }

  async #writeLine(line: string): Promise<void> {
    const { io } = this.#options;
    const file = this.getCurrentFilePath();
    try {
      await io.mkdir(this.getDirectory(), privateDirectory);
      // A size that can't be read counts as zero, which covers the first write, when there is no
      // file yet.
      const size = await io.stat(file).then(
        (found) => found.size,
        () => 0,
      );
      // When the file is full and can't be renamed, the entry is dropped so that the file keeps
      // its limit. The next entry tries the rename again.
      if (this.#isFull(size, line) && !(await this.#rotateCurrentFile())) return;
      await io.appendFile(file, line);
    } catch (error) {
      this.#fallback("logger.write_failed", error);
      return;
    }
    const time = this.#options.now().getTime();
    if (time - this.#lastRetentionCheck < this.#options.retentionCheckIntervalMs) return;
    this.#lastRetentionCheck = time;
    await this.#runRetention();
  }

  #isFull(size: number, line: string): boolean {
    // Counts bytes, not characters. With a limit of 300, a file of 190 and a line of 190 make 380,
    // so the file is full. An empty file never is, or a line above the limit could never be
    // written.
    return size > 0 && size + Buffer.byteLength(line) > this.#options.maxFileBytes;
  }

  async #rotateCurrentFile(): Promise<boolean> {
    try {
      const archive = path.join(this.getDirectory(), this.#nextArchiveName());
      await this.#options.io.rename(this.getCurrentFilePath(), archive);
    } catch (error) {
      this.#fallback("logger.rotation_failed", error);
      return false;
    }
    // The rename has just added an archive, so the count is checked at once instead of at the next
    // interval.
    await this.#runRetention();
    return true;
  }

  #nextArchiveName(): string {
    this.#rotationSequence++;
    const time = timestampForFile(this.#options.now());
    // The number and the random digits keep names apart when two rotations share a millisecond or
    // a restart sets the sequence back.
    return `orvela-pos-${time}-${this.#rotationSequence}-${randomBytes(4).toString("hex")}.jsonl`;
  }

  async #runRetention(): Promise<void> {
    const { io, maxAgeMs, maxArchives } = this.#options;
    const folder = this.getDirectory();
    try {
      const archives: { name: string; modifiedMs: number }[] = [];
      for (const name of (await io.readdir(folder)).filter((entry) => archivePattern.test(entry))) {
        // Looks at the entry itself and doesn't follow links, so a link with an archive's name is
        // skipped below.
        const file = await io.lstat(path.join(folder, name));
        if (!file.isFile()) continue;
        if (this.#options.now().getTime() - file.mtimeMs > maxAgeMs) {
          await io.rm(path.join(folder, name), { force: true });
        } else archives.push({ name, modifiedMs: file.mtimeMs });
      }
      // Newest first, so everything from position maxArchives on is the oldest. Equal times are
      // settled by name to keep the order definite.
      archives.sort((a, b) => b.modifiedMs - a.modifiedMs || (a.name < b.name ? 1 : -1));
      for (const { name } of archives.slice(maxArchives)) await io.rm(path.join(folder, name), { force: true });
    } catch (error) {
      this.#fallback("logger.retention_failed", error);
    }
  }

  /** Reports a failure of the log itself on standard error. */
  #fallback(event: string, error: unknown): void {
    if (this.#fallbackActive) return;
    this.#fallbackActive = true;
    try {
      const text = error instanceof Error ? error.message : String(error);
      // Messages of the system can contain paths or personal data, so they are redacted here too.
      this.#options.stderr(`[orvela-pos-logger] ${event}: ${redactShortText(text, 1000)}\n`);
    } catch {
    } finally {
      this.#fallbackActive = false;
    }
  }
}

/** 20240115-102030-123, in UTC. */
function timestampForFile(date: Date): string {
  const [day = "", time = ""] = date.toISOString().split("T");
  return `${day.replaceAll("-", "")}-${time.slice(0, 8).replaceAll(":", "")}-${time.slice(9, 12)}`;
}

/** Returns a fingerprint by which entries about the same secret or key can be matched without logging it. */
export function fingerprintSensitiveValue(value: unknown): string | null {
  // Blank values get no fingerprint, or unrelated missing secrets would seem to match. Other
  // values are hashed untrimmed, so a trailing space changes the result.
  if (typeof value !== "string" || value.trim() === "") return null;
  return createHash("sha256").update(value, "utf8").digest("hex").slice(0, 16);
}

/**
 * Share this instance: the order of entries and the queue limit hold only within one logger.
 */
export const technicalLogger = new TechnicalLogger();
