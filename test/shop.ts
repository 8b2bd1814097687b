// A whole service without a window, asked as the page asks it. Only desktop, clock and network are fakes.
// biome-ignore assist/source/organizeImports: the data directory is chosen before the service is loaded
import "./setup.ts";
import { existsSync, renameSync, copyFileSync } from "node:fs";
import path from "node:path";
import type { Channel, Payload, Reply } from "../bridge/types.ts";
import { bootstrapDatabase } from "../main/app/bootstrap.ts";
import { disconnectDatabaseClient, getDatabaseClient, transaction } from "../main/database/client.ts";
import { setDesktop } from "../main/desktop/desktop.ts";
import { FakeDesktop } from "../main/desktop/fake-desktop.ts";
import type { Operations } from "../main/operations.ts";
import { setClock } from "../main/runtime/clock.ts";
import { answerRequest } from "../main/runtime/dispatcher.ts";
import {
  buildRuntimeRelaunchArgs,
  ensureRuntimeDirectories,
  getDatabasePath,
  getRuntimeRoot,
  resolveRuntimeMode,
} from "../main/runtime/profile.ts";
import { registerIpcHandlers } from "../main/app/register-channels.ts";
import { resetRestoreState } from "../main/runtime/restore-state.ts";
import { technicalLogger } from "../main/runtime/technical-log.ts";
import { stopCloudSyncScheduler, waitForCloudSyncRun } from "../main/sync/scheduler.ts";
import type { PermissionKey } from "../shared/access/permission-catalog.ts";
import { openSession, addRole } from "./fixtures/users.ts";
import { is } from "../main/database/layer/index.ts";

type Answered<C> = C extends keyof Operations ? Reply<Awaited<ReturnType<Operations[C]>>> : unknown;

export interface TestShop {
  /** Resolves to the reply that the page would get, or rejects with the error text. */
  request<C extends Channel>(channel: C, ...payload: Payload<C, Operations>): Promise<Answered<C>>;
  /** The same, for a payload that is wrong on purpose. */
  requestUnchecked<C extends Channel>(channel: C, payload?: unknown): Promise<Answered<C>>;
  /** The signed-in root, who may do everything. */
  token: string;
  /** Signs in a new user with only these permissions and returns the token. */
  signInWith(permissions: readonly PermissionKey[]): string;
  /** Stops the shop's clock at this moment; null lets it run again. */
  setTime(date: Date | null): void;
  desktop: FakeDesktop;
  dataDirectory: string;
  close(): Promise<void>;
}

let hasHandlers = false;

/**
 * One at a time in a process: profile, paths and database belong to it. After `close()` it opens the same data again,
 * as a restart does, though modules keep what they hold in memory. `openOtherTill` gives a second shop.
 */
export async function openTestShop(): Promise<TestShop> {
  const desktop = new FakeDesktop();
  setDesktop(desktop);
  ensureRuntimeDirectories();
  // On a busy machine, a late request of the last test's page can have opened its database again.
  await disconnectDatabaseClient();
  await prepareDatabase();
  if (!hasHandlers) registerIpcHandlers();
  hasHandlers = true;
  return {
    request: ask,
    requestUnchecked: ask,
    token: openSession(),
    signInWith,
    setTime: (date) => void setClock(date && (() => new Date(date))),
    desktop,
    dataDirectory: getRuntimeRoot(),
    async close() {
      stopCloudSyncScheduler();
      await waitForCloudSyncRun();
      setClock(null);
      resetRestoreState();
      await disconnectDatabaseClient();
      await technicalLogger.flush();
      setDesktop(null);
    },
  };
}

/** The training profile with its demonstration shop. The process stays in that profile until `close()`. */
export async function openTrainingShop(): Promise<TestShop> {
  const productionArguments = process.argv;
  process.argv = buildRuntimeRelaunchArgs(productionArguments, "training");
  const shop = await openTestShop();
  const close = async () => {
    await shop.close();
    process.argv = productionArguments;
  };
  return { ...shop, close };
}

/** The first shop of a run migrates and fills its database, the others copy it. */
async function prepareDatabase(): Promise<void> {
  if (existsSync(getDatabasePath())) {
    await bootstrapDatabase();
    return;
  }
  const run = process.env.ORVELA_TEST_RUN_DIR;
  const template = run && path.join(run, `migrated-${resolveRuntimeMode()}.db`);
  if (template && existsSync(template)) return copyFileSync(template, getDatabasePath());
  await bootstrapDatabase();
  if (!template) return;
  const unfinished = `${template}.${process.pid}-${performance.now()}`;
  copyFileSync(getDatabasePath(), unfinished);
  renameSync(unfinished, template);
}

async function ask(channel: Channel, payload?: unknown) {
  // The page's payloads and the replies travel as text.
  const answer = await answerRequest(channel, payload && JSON.parse(JSON.stringify(payload)), 1);
  if ("refusal" in answer) throw new Error(answer.refusal);
  return JSON.parse(answer.reply);
}

function signInWith(permissions: readonly PermissionKey[]): string {
  const userId = transaction(() => {
    const db = getDatabaseClient();
    const { storeId } = db.get("User", { isRootSuperAdmin: true });
    const name = `user-${db.count("User", { username: is({ startsWith: "user-" }) }) + 1}`;
    const role = addRole(name, permissions);
    return db.insert("User", { storeId, roleId: role.id, username: name, fullName: name }).id;
  });
  return openSession(userId);
}
