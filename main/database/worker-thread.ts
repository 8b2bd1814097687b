/*
 * Runs the one function that the parent named and posts its awaited result back.
 */
import { parentPort, workerData } from "node:worker_threads";
import type { WorkerCall } from "./worker.ts";

const { module, name, args }: WorkerCall = workerData;
const functions = await import(module);
parentPort?.postMessage(await functions[name](...args));
