import { spawn } from "node:child_process";
import { once } from "node:events";

/** Starts a detached process of this application and resolves when it runs. */
export async function startApplication(args: readonly string[], environment: NodeJS.ProcessEnv): Promise<void> {
  const [script = ""] = process.argv.slice(1);
  const started = spawn(process.execPath, [...process.execArgv, script, ...args], {
    detached: true,
    stdio: "ignore",
    env: environment,
  });
  await once(started, "spawn");
  started.unref();
}
