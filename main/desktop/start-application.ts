// Starts processes that outlive this one.
import { type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";

const entryFile = path.join(import.meta.dirname, "..", "start.js");

/** Node's arguments for starting the application in the way that this process was started. */
export const restartArguments = (args: readonly string[] = process.argv.slice(2)): string[] => [
  ...process.execArgv,
  ...process.argv.slice(1, 2),
  ...args,
];

export const restartApplication = (args: readonly string[]): Promise<void> =>
  startDetached(process.execPath, restartArguments(args));

/** A companion shows no interface and must open within seconds, so it skips the script that builds one. */
export const startCompanion = (args: readonly string[], env: NodeJS.ProcessEnv): Promise<void> =>
  startDetached(process.execPath, [...process.execArgv, entryFile, ...args], { env });

/** Resolves when the program runs. */
export async function startDetached(program: string, args: readonly string[], options?: SpawnOptions): Promise<void> {
  const started = spawn(program, args, { ...options, detached: true, stdio: "ignore" });
  await once(started, "spawn");
  started.unref();
}
