// A second whole service beside the test's own. Profile, paths and database belong to a process, so it gets its own.
import { fork } from "node:child_process";
import { once } from "node:events";
import { type DatabaseClient, openConnection } from "../main/database/client.ts";
import { openTables } from "../main/database/layer/index.ts";
import {
  remoteModule,
  type Threaded,
  unpackAnswer,
  type WorkerAnswer,
  type WorkerCall,
} from "../main/runtime/worker.ts";
import { schema } from "../schema/tables.ts";
import type * as service from "./other-till-service.ts";
import { newDataDirectory } from "./setup.ts";
import type { TestShop } from "./shop.ts";

export interface OtherTill
  extends Pick<TestShop, "request" | "requestUnchecked" | "token" | "dataDirectory" | "close">,
    Threaded<Pick<TestShop, "signInWith" | "setTime">> {
  /** A connection of the test's own to that till's database. */
  database: DatabaseClient;
  /** The functions of a module, such as a fixture, run in that till. Arguments and results are copied. */
  module<Module extends object>(module: URL): Threaded<Module>;
  /** Ends the process in the middle of whatever it is doing. */
  kill(): Promise<void>;
}

/** A new installation with ids of its own; or, given the directory of one that was closed, that one restarted. */
export async function openOtherTill(dataDirectory = newDataDirectory()): Promise<OtherTill> {
  const { send, stop } = startProcess(dataDirectory);
  const till = remoteModule<typeof service>(serviceModule, send);
  const { databasePath, ...opened } = await till.open();
  const database = openTables(openConnection(databasePath), schema);
  const request = till.request as TestShop["requestUnchecked"];
  return {
    ...opened,
    request,
    requestUnchecked: request,
    signInWith: till.signInWith,
    setTime: till.setTime,
    database,
    module: (module) => remoteModule(module, send),
    kill() {
      database.close();
      return stop();
    },
    async close() {
      database.close();
      await till.close().finally(stop);
    },
  };
}

const serviceModule = new URL("./other-till-service.ts", import.meta.url);

function startProcess(dataDirectory: string) {
  // Outside the test run it migrates a database of its own: a copy of the run's would share the store's and users' ids.
  const { ORVELA_TEST_RUN_DIR: _, ...env } = process.env;
  const child = fork(serviceModule, {
    env: { ...env, ORVELA_TEST_TILL_DIR: dataDirectory },
    execArgv: [],
    serialization: "advanced",
  });
  const ended = once(child, "exit");
  const waiting = new Map<number, (answer: WorkerAnswer) => void>();
  child.on("message", ([id, answer]: [number, WorkerAnswer]) => waiting.get(id)?.(answer));
  let calls = 0;
  return {
    async send(call: WorkerCall): Promise<unknown> {
      const id = ++calls;
      const answered = new Promise<WorkerAnswer>((resolve) => waiting.set(id, resolve));
      child.send([id, call], () => {});
      const answer = await Promise.race([answered, ended.then(() => null)]);
      waiting.delete(id);
      if (!answer) throw new Error("The other till has ended.");
      return unpackAnswer(answer);
    },
    async stop(): Promise<void> {
      child.kill("SIGKILL");
      await ended;
    },
  };
}
