// A second whole service beside the test's own. Profile, paths and database belong to a process, so it gets its own.
import { type DatabaseClient, openConnection } from "../main/database/client.ts";
import { openTables } from "../main/database/layer/index.ts";
import { startHelperProcess } from "../main/runtime/helper-process.ts";
import { remoteModule, type Threaded } from "../main/runtime/worker.ts";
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
  // Outside the test run it migrates a database of its own: a copy of the run's would share the store's and users' ids.
  const { ORVELA_TEST_RUN_DIR: _, ...env } = process.env;
  const { send, stop } = startHelperProcess({ ...env, ORVELA_TEST_TILL_DIR: dataDirectory });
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
