// The worker thread's side of `readInWorker`.
import { setClock } from "../runtime/clock.ts";
import type { WorkerCall } from "../runtime/worker.ts";
import { withReadOnlyClient } from "./client.ts";

export async function read(databasePath: string, time: Date, { module, name, args }: WorkerCall): Promise<unknown> {
  const functions = await import(module);
  // Set after the import, so loading the module doesn't see this time. Each call gets a new Date,
  // and changing one leaves the next intact.
  setClock(() => new Date(time));
  try {
    return withReadOnlyClient(databasePath, () => functions[name](...args));
  } finally {
    setClock(null);
  }
}
