// Runs slow work in a worker thread, so that the till never stalls.
import { Worker } from "node:worker_threads";
import { AppError } from "../../shared/app-error.ts";

export type Threaded<Module> = {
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
export type WorkerAnswer =
  { result: unknown } | { refusal: { code: string; message: string } } | { error: Error & { code?: string } };

/**
 * Wraps a module's functions so that each call runs alone in a worker thread. Arguments and results are copied.
 * `inWorker<typeof import("./digests.ts")>(new URL("./digests.ts", import.meta.url))`
 */
export const inWorker = <Module extends object>(module: URL): Threaded<Module> => remoteModule(module, call);

/** A stand-in for a module that runs elsewhere: `send` carries each call of one of its functions there. */
export function remoteModule<Module extends object>(
  module: URL,
  send: (call: WorkerCall) => Promise<unknown>,
): Threaded<Module> {
  const functions = {
    get:
      (_: object, name: string) =>
      (...args: unknown[]) =>
        send({ module: module.href, name, args }),
  };
  return new Proxy({}, functions) as Threaded<Module>;
}

/** Makes a call on the side that received it. */
export async function answerCall({ module, name, args }: WorkerCall): Promise<WorkerAnswer> {
  try {
    const functions = await import(module);
    return { result: await functions[name](...args) };
  } catch (error) {
    // As an error it would lose its class, name and code on the way.
    if (error instanceof AppError) return { refusal: { code: error.code, message: error.message } };
    const { name, message, stack, code } = error as Error & { code?: string };
    return { error: { name, message, ...(stack && { stack }), ...(code && { code }) } };
  }
}

/** The result of the call, or what it threw. */
export function unpackAnswer(answer: WorkerAnswer): unknown {
  if ("result" in answer) return answer.result;
  if ("refusal" in answer) throw new AppError(answer.refusal.code, answer.refusal.message);
  throw Object.assign(new Error(answer.error.message), answer.error);
}

// Starting a thread takes longer than most calls. One stays for good, further ones for a few seconds.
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
  returnToPool(worker);
  return unpackAnswer(answer);
}

function startWorker(): Worker {
  // The arguments name the profile, and with it every path.
  const worker = new Worker(new URL("./worker-thread.ts", import.meta.url), { argv: process.argv.slice(2) });
  // A caller that is waiting has its own error listener. Errors of an idle worker are ignored.
  worker.on("error", () => {});
  worker.once("exit", () => removeFromPool(worker));
  return worker;
}

function returnToPool(worker: Worker): void {
  worker.unref();
  idle.push(worker);
  setTimeout(() => idle.length > 1 && removeFromPool(worker) && void worker.terminate(), idleMs).unref();
}

function removeFromPool(worker: Worker): boolean {
  const place = idle.indexOf(worker);
  if (place >= 0) idle.splice(place, 1);
  return place >= 0;
}
