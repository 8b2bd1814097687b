// The worker thread's side of `readInWorker` and `writeInWorker`.
import { setClock } from "../runtime/clock.ts";
import type { WorkerCall } from "../runtime/worker.ts";
import { getDatabaseClient, transaction, withWorkerClient } from "./client.ts";

export const read = (databasePath: string, time: Date, call: WorkerCall) =>
  withCall(time, call, (work) => withWorkerClient(databasePath, { readonly: true }, () => transaction(work)));

export const write = (databasePath: string, time: Date, call: WorkerCall) =>
  withCall(time, call, (work) =>
    withWorkerClient(databasePath, {}, () => {
      // Up to 128 MB. Pages that were read before the transaction stay at hand, so it holds the write lock for less long.
      getDatabaseClient().connection.pragma("cache_size = -131072");
      return work();
    }),
  );

async function withCall(time: Date, { module, name, args }: WorkerCall, run: (work: () => unknown) => unknown) {
  const functions = await import(module);
  setClock(() => new Date(time));
  try {
    return run(() => functions[name](...args));
  } finally {
    setClock(null);
  }
}
