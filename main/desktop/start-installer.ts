import { spawn } from "node:child_process";
import { once } from "node:events";
import { copyFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";

/** For the last moment of a process: when it has ended, the installer runs, and then the application starts again. */
export async function startInstaller(installer: string): Promise<void> {
  // The installer replaces the application with its Node, so what waits for it runs on a copy.
  const node = path.join(path.dirname(installer), path.basename(process.execPath));
  await copyFile(process.execPath, node);
  const script = path.join(import.meta.dirname, "run-installer.ts");
  const application = [process.execPath, ...process.execArgv, ...process.argv.slice(1)];
  const started = spawn(node, [script, `${process.pid}`, installer, ...application], {
    cwd: tmpdir(),
    detached: true,
    stdio: "ignore",
  });
  await once(started, "spawn");
  started.unref();
}
