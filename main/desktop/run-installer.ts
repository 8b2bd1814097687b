// A standalone program: run-installer.ts PROCESS INSTALLER APPLICATION [ARGUMENT ...]
import { spawn, spawnSync } from "node:child_process";
import { setTimeout as wait } from "node:timers/promises";

const [ending = "", installer = "", application = "", ...args] = process.argv.slice(2);
while (isAlive(Number(ending))) await wait(100);
const { error } = spawnSync(installer, { stdio: "ignore" });
// Restart the application whether the installation succeeded or was cancelled. It reports an installer that did not start.
const env = { ...process.env, ORVELA_POS_INSTALLER_FAILURE: (error as NodeJS.ErrnoException | undefined)?.code };
spawn(application, args, { detached: true, stdio: "ignore", env }).unref();

function isAlive(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}
