// Reads that take long on a grown shop run in a worker thread, so that the till never waits for a report.
import { now } from "../runtime/clock.ts";
import { inWorker, remoteModule, type Threaded } from "../runtime/worker.ts";
import { getDatabaseClient } from "./client.ts";
import type * as workerRead from "./worker-read.ts";

const worker = inWorker<typeof workerRead>(new URL("./worker-read.ts", import.meta.url));

/**
 * The synchronous functions of a module, each call in a thread where `getDatabaseClient()` is a read-only view of this
 * profile's database in one state, and `now()` the time of the call. Arguments and results are copied, and an
 * `AppError` comes back as one. Check the session and parse the payload before the call.
 * `readInWorker<typeof import("./report.ts")>(new URL("./report.ts", import.meta.url))`
 */
export const readInWorker = <Module extends object>(module: URL): Threaded<Module> =>
  remoteModule(module, async (call) => worker.read(getDatabaseClient().connection.name, now(), call));
