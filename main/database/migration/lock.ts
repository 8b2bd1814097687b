// One migration per data folder: a second process that starts meanwhile is refused.
import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { uptime } from "node:os";
import path from "node:path";
import { now } from "../../runtime/clock.ts";
import { lstatIfExists, privateDirectory, writeNewFile } from "../../runtime/files.ts";
import { getDataDirectory } from "../../runtime/profile.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { DatabaseMigrationError } from "./failure.ts";

let migrationActive = false;
export const isDatabaseMigrationActive = (): boolean => migrationActive;

/** Takes the lock and returns the function that releases it. */
export function acquireMigrationLock(correlationId: string): () => void {
  if (migrationActive) throw refused("Une migration est déjà active.", correlationId);
  const lockPath = path.join(getDataDirectory(), "orvela-pos.migration.lock");
  const token = randomUUID();
  const lock = { format: 1, token, pid: process.pid, correlationId, createdAt: now().toISOString() };
  const take = () => writeNewFile(lockPath, `${JSON.stringify(lock)}\n`, 0o600);

  mkdirSync(getDataDirectory(), privateDirectory);
  try {
    take();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    assertStale(lockPath, correlationId);
    rmSync(lockPath, { force: true });
    take();
  }
  migrationActive = true;
  return () => {
    migrationActive = false;
    release(lockPath, token);
  };
}

function release(lockPath: string, token: string): void {
  try {
    if (JSON.parse(readFileSync(lockPath, "utf8")).token === token) rmSync(lockPath);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return;
    void technicalLogger.warn({
      category: "database",
      event: "database.migration_lock_release_failed",
      message: "The database migration lock could not be released.",
      error,
    });
  }
}

function assertStale(lockPath: string, correlationId: string): void {
  const found = lstatIfExists(lockPath);
  if (!found) return;
  if (!found.isFile()) throw refused("Verrou de migration non sûr.", correlationId);
  // The process was killed, or the disk was full, between creating the file and writing to it.
  if (found.size === 0) return;
  const machineStart = now().getTime() - uptime() * 1000;
  const lock = readLock(lockPath);
  if (!lock) {
    // A power cut can leave a partly written lock, which must not keep the shop closed for ever.
    if (isFromBefore(machineStart, Math.floor(found.mtimeMs))) return;
    throw refused("Verrou de migration illisible.", correlationId);
  }
  // After a restart, the old process id may belong to another program or to this process.
  const processStart = now().getTime() - process.uptime() * 1000;
  const writtenAt = Date.parse(String(lock.createdAt));
  if (isFromBefore(machineStart, writtenAt) || (lock.pid === process.pid && writtenAt < processStart)) return;
  if (processIsAlive(lock.pid)) throw refused("Une autre instance migre déjà la base.", correlationId);
}

/** A time in the future was written while the clock was ahead. It would keep the shop closed until that day. */
const isFromBefore = (start: number, writtenAt: number) => writtenAt < start || writtenAt > now().getTime();

function readLock(lockPath: string): { pid?: unknown; createdAt?: unknown } | null {
  try {
    return Object(JSON.parse(readFileSync(lockPath, "utf8")));
  } catch {
    return null;
  }
}

function processIsAlive(pid: unknown): boolean {
  if (!Number.isSafeInteger(pid) || (pid as number) <= 0) return false;
  try {
    return process.kill(pid as number, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

const refused = (message: string, correlationId: string) =>
  new DatabaseMigrationError("DATABASE_MIGRATION_LOCKED", message, correlationId);
