// Work that takes seconds on a grown shop's file runs in a thread of its own, so that the till never stalls.
import { Worker } from "node:worker_threads";

type Threaded<Module> = {
  [Name in keyof Module as Module[Name] extends (...args: never[]) => unknown ? Name : never]: Module[Name] extends (
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

export interface WorkerCall {
  readonly module: string;
  readonly name: string;
  readonly args: readonly unknown[];
}

/**
 * The functions of a module, each call in a new thread; arguments and results are copied.
 * `inWorker<typeof import("./digests.ts")>(new URL("./digests.ts", import.meta.url))`
 */
export function inWorker<Module extends object>(module: URL): Threaded<Module> {
  const call = (name: string, args: readonly unknown[]) =>
    new Promise((resolve, reject) => {
      const workerData: WorkerCall = { module: module.href, name, args };
      const worker = new Worker(new URL("./worker-thread.ts", import.meta.url), { workerData });
      worker.once("message", resolve);
      worker.once("error", reject);
      worker.once("exit", () => reject(new Error(`The thread of ${name} ended without an answer.`)));
    });
  const functions = {
    get:
      (_: object, name: string) =>
      (...args: unknown[]) =>
        call(name, args),
  };
  return new Proxy({}, functions) as Threaded<Module>;
}
