// A standalone program: run-installer.ts PROCESS INSTALLER APPLICATION [ARGUMENT ...]
import { spawn, spawnSync } from "node:child_process";
import { rmSync } from "node:fs";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";

const [ending = "", installer = "", application = "", ...args] = process.argv.slice(2);
while (isAlive(Number(ending))) await wait(100);
spawnSync(installer, { stdio: "ignore" });
// Restart the application whether the installation succeeded or was cancelled.
spawn(application, args, { detached: true, stdio: "ignore" }).unref();
try {
  rmSync(path.dirname(installer), { recursive: true, force: true });
} catch {
  // Some systems cannot delete a running program. The next download removes it.
}

function isAlive(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}
