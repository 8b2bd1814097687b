import { createHash } from "node:crypto";
import { mkdirSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { userInfo } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import Sqlite from "better-sqlite3";
import { privateDirectory } from "../runtime/files.ts";
import type { Stop } from "./emitter.ts";

export interface Instance {
  /** Further starts are no longer answered: they wait until this process has ended, and then take its place. */
  makeStartsWait: Stop;
  release: Stop;
}

/**
 * Allows one instance per data directory. If another is running, notifies it and returns null.
 *
 * The lock lies in the user's own folder, where no other account of the computer can take it. The socket only notifies.
 */
export async function claimInstance(
  folder: string,
  addressOf: (name: string) => string,
  onSecondStart: () => void,
): Promise<Instance | null> {
  // On Windows, a path in another letter case names the same folder.
  const place = process.platform === "win32" ? folder.toLowerCase() : folder;
  const owner = createHash("sha256").update(`${userInfo().username}\n${place}`).digest("hex").slice(0, 24);
  const address = addressOf(`orvela-pos-${owner}`);
  for (;;) {
    const unlock = tryToLock(folder);
    if (unlock) {
      const server = await listen(address, onSecondStart);
      const makeStartsWait = () => void server.close();
      const release = () => {
        makeStartsWait();
        unlock();
      };
      return { makeStartsWait, release };
    }
    if (await notify(address)) return null;
    // The other instance is only starting, or already quitting.
    await wait(100);
  }
}

/** The system frees this lock when the process ends, however it ends. */
function tryToLock(folder: string): Stop | null {
  try {
    mkdirSync(folder, privateDirectory);
    const lock = new Sqlite(path.join(folder, "instance.lock"), { timeout: 0 });
    try {
      lock.pragma("journal_mode = MEMORY");
      lock.exec("BEGIN EXCLUSIVE");
      return () => void lock.close();
    } catch (error) {
      lock.close();
      throw error;
    }
  } catch (error) {
    if ((error as { code?: string }).code?.startsWith("SQLITE_BUSY")) return null;
    // Without a lock in a folder that can't be written, the start fails later and says why.
    return () => {};
  }
}

/** Resolves also when the address is taken: then the next start only can't bring this window to the front. */
function listen(address: string, onSecondStart: () => void): Promise<Server> {
  const server = createServer((visitor) => {
    visitor.on("error", () => {});
    visitor.end();
    onSecondStart();
  }).unref();
  return new Promise((resolve) => {
    server.once("error", () => resolve(server));
    server.listen(address, () => resolve(server));
  });
}

/** False if nobody listens there. */
function notify(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    let hasConnected = false;
    const visitor = connect(address, () => {
      hasConnected = true;
      visitor.end();
    });
    visitor.on("error", () => {});
    visitor.on("close", () => resolve(hasConnected));
    visitor.resume();
  });
}
