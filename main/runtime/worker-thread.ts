import { parentPort } from "node:worker_threads";
import type { WorkerAnswer, WorkerCall } from "./worker.ts";

parentPort?.on("message", async (call: WorkerCall) => parentPort?.postMessage(await answer(call)));

async function answer({ module, name, args }: WorkerCall): Promise<WorkerAnswer> {
  try {
    const functions = await import(module);
    return { result: await functions[name](...args) };
  } catch (error) {
    // As an error it would lose its name and code on the way.
    const { name, message, stack, code } = error as Error & { code?: string };
    return { error: { name, message, ...(stack && { stack }), ...(code && { code }) } };
  }
}
