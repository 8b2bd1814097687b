// Work that takes seconds on a grown shop's file runs in a thread of its own, so that the till never stalls.
import { Worker } from "node:worker_threads";
import { AppError } from "./errors.ts";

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
export type WorkerAnswer = { result: unknown } | { error: Error & { code?: string } };

/**
 * The functions of a module, each call in a thread that does nothing else meanwhile; arguments and results are copied.
 * `inWorker<typeof import("./digests.ts")>(new URL("./digests.ts", import.meta.url))`
 */
export function inWorker<Module extends object>(module: URL): Threaded<Module> {
  const functions = {
    get:
      (_: object, name: string) =>
      (...args: unknown[]) =>
        call({ module: module.href, name, args }),
  };
  return new Proxy({}, functions) as Threaded<Module>;
}

// Starting a thread takes longer than most calls, and one call seldom comes alone.
const idleMs = 5000;
const idle: Worker[] = [];

async function call(request: WorkerCall): Promise<unknown> {
  const worker = idle.pop() ?? startWorker();
  const answer = await new Promise<WorkerAnswer>((resolve, reject) => {
    const ended = () => reject(new Error(`The thread of ${request.name} ended without an answer.`));
    worker.once("error", reject).once("exit", ended);
    worker.once("message", (message) => {
      worker.off("error", reject).off("exit", ended);
      resolve(message);
    });
    worker.ref();
    worker.postMessage(request);
  });
  keepForAWhile(worker);
  if ("result" in answer) return answer.result;
  const { name, message, code } = answer.error;
  throw name === "AppError" && code ? new AppError(code, message) : Object.assign(new Error(message), answer.error);
}

function startWorker(): Worker {
  const worker = new Worker(new URL("./worker-thread.ts", import.meta.url));
  // Whoever waits for its answer hears of a failure; while it is idle nobody has to.
  worker.on("error", () => {});
  worker.once("exit", () => forget(worker));
  return worker;
}

function keepForAWhile(worker: Worker): void {
  worker.unref();
  idle.push(worker);
  setTimeout(() => forget(worker) && void worker.terminate(), idleMs).unref();
}

function forget(worker: Worker): boolean {
  const place = idle.indexOf(worker);
  if (place >= 0) idle.splice(place, 1);
  return place >= 0;
}
