/*
 * Answers each call from the parent process under the id it came with, and exits when the parent
 * disconnects.
 */
import { answerCall, type WorkerCall } from "./worker.ts";

process.on("message", async ([id, call]: [number, WorkerCall]) => process.send?.([id, await answerCall(call)]));
process.on("disconnect", () => process.exit());
