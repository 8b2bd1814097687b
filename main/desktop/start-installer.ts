import { copyFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { restartArguments, startDetached } from "./start-application.ts";

/** Call it just before exiting. After this process has ended, the installer runs and the application restarts. */
export async function startInstaller(installer: string): Promise<void> {
  // The installer replaces the application's Node binary, so the helper runs on a copy of it.
  const node = path.join(path.dirname(installer), path.basename(process.execPath));
  await copyFile(process.execPath, node);
  const script = path.join(import.meta.dirname, "run-installer.ts");
  const application = [process.execPath, ...restartArguments()];
  await startDetached(node, [script, `${process.pid}`, installer, ...application], { cwd: tmpdir() });
}

/** The system's error code if the installer before this start could not be run. Later restarts do not inherit it. */
export function takeInstallerFailure(): string | undefined {
  const code = process.env.ORVELA_POS_INSTALLER_FAILURE;
  delete process.env.ORVELA_POS_INSTALLER_FAILURE;
  return code;
}
