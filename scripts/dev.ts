// `npm run dev`: runs the application with its own data directory and hot updates of the interface.
import { type ChildProcess, fork } from "node:child_process";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { createServer } from "vite";
import type { DevelopmentRelaunch } from "../main/app/profile-switch/development-relaunch.ts";
import { assertDisplay } from "./display.ts";

assertDisplay();
const project = path.resolve(import.meta.dirname, "..");
const dataDirectory = path.join(project, "development-data");
mkdirSync(dataDirectory, { recursive: true });

const server = await createServer({
  root: path.join(project, "renderer"),
  configFile: path.join(project, "vite.config.ts"),
});
await server.listen();
const address = server.resolvedUrls?.local[0];
if (!address) throw new Error("The development server has no address");
let service = startService({ ORVELA_POS_DEV_SERVER: address });
// Let the service shut down cleanly; this process exits after it.
// On Windows `kill` would end it at once, and the console gives it the signal anyway.
for (const signal of ["SIGINT", "SIGTERM", "SIGBREAK"] as const) {
  process.on(signal, () => process.platform === "win32" || service.kill(signal));
}

function startService(environment: NodeJS.ProcessEnv): ChildProcess {
  const started = fork(path.join(project, "main", "start.js"), process.argv.slice(2), {
    // A development run keeps its files in its working directory.
    cwd: dataDirectory,
    env: { ...process.env, ...environment },
  });
  let next: DevelopmentRelaunch["relaunch"] | null = null;
  started.on("message", (message: DevelopmentRelaunch) => {
    next = message.relaunch;
  });
  started.on("exit", async (code) => {
    if (next) {
      const { targetMode, id } = next;
      const nextProfile = { ORVELA_POS_DEV_RUNTIME_MODE: targetMode, ORVELA_POS_DEV_TRANSITION_ID: id };
      service = startService({ ...environment, ...nextProfile });
      return;
    }
    await server.close();
    process.exit(code ?? 1);
  });
  return started;
}
