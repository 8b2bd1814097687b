// Runs the functions of a module in another process, for work that a thread can't hold: see `remoteModule`.
import { type ForkOptions, fork } from "node:child_process";
import { unpackAnswer, type WorkerAnswer, type WorkerCall } from "./worker.ts";

export interface HelperProcess {
  /** Rejects if the process ends before it has answered. */
  send(call: WorkerCall): Promise<unknown>;
  isRunning(): boolean;
  /** Kills it, also in the middle of a call. */
  stop(): Promise<void>;
}

/** The helper ends with this process, and keeps it alive only while an answer is awaited. */
export function startHelperProcess(env = process.env): HelperProcess {
  // After a restart the application has no console, and Windows would open one for a helper that inherits its output.
  const stdio = process.platform === "win32" ? "ignore" : "inherit";
  const options = { env, execArgv: [], serialization: "advanced", stdio, windowsHide: true };
  const child = fork(new URL("./helper-program.ts", import.meta.url), options as ForkOptions);
  const waiting = new Map<number, (answer: WorkerAnswer | null) => void>();
  let calls = 0;
  let isRunning = true;
  const ended = new Promise<void>((resolve) => {
    const end = () => {
      isRunning = false;
      for (const answer of waiting.values()) answer(null);
      resolve();
    };
    child.on("exit", end).on("error", end);
  });
  child.on("message", ([id, answer]: [number, WorkerAnswer]) => waiting.get(id)?.(answer));
  const keepAlive = (isNeeded: boolean) => {
    for (const handle of [child, child.channel]) isNeeded ? handle?.ref() : handle?.unref();
  };
  return {
    async send(call) {
      const id = ++calls;
      const answer = await new Promise<WorkerAnswer | null>((resolve) => {
        if (!isRunning) return resolve(null);
        waiting.set(id, resolve);
        keepAlive(true);
        child.send([id, call], () => {});
      });
      waiting.delete(id);
      keepAlive(waiting.size > 0);
      if (!answer) throw new Error(`The process of ${call.name} ended without an answer.`);
      return unpackAnswer(answer);
    },
    isRunning: () => isRunning,
    async stop() {
      keepAlive(true);
      child.kill("SIGKILL");
      await ended;
    },
  };
}
