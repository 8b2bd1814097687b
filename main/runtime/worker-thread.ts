/*
 * Answers each call that the parent thread posts with one message.
 */
import { parentPort } from "node:worker_threads";
import { answerCall, type WorkerCall } from "./worker.ts";

parentPort?.on("message", async (call: WorkerCall) => parentPort?.postMessage(await answerCall(call)));
