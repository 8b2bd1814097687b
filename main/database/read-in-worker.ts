// Reads that take long on a grown shop run in a worker thread, so that the till never waits for a report.
import { now } from "../runtime/clock.ts";
import { inWorker, remoteModule, type Threaded } from "../runtime/worker.ts";
import { getDatabaseClient } from "./client.ts";
import type * as workerClient from "./worker-client.ts";

const worker = inWorker<typeof workerClient>(new URL("./worker-client.ts", import.meta.url));

/**
 * The synchronous functions of a module, each call in a thread where `getDatabaseClient()` is a read-only view of this
 * profile's database in one state, and `now()` the time of the call. Arguments and results are copied, and an
 * `AppError` comes back as one. Check the session and parse the payload before the call.
 * `readInWorker<typeof import("./report.ts")>(new URL("./report.ts", import.meta.url))`
 */
export const readInWorker = <Module extends object>(module: URL): Threaded<Module> =>
  remoteModule(module, async (call) => worker.read(getDatabaseClient().connection.name, now(), call));

/**
 * The same with a connection that can write, for a bulk insert. The function opens its own transaction and keeps it
 * short: meanwhile every write of the service waits, and the service with it.
 */
export const writeInWorker = <Module extends object>(module: URL): Threaded<Module> =>
  remoteModule(module, async (call) => worker.write(getDatabaseClient().connection.name, now(), call));
