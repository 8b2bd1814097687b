// Builds the interface for the application's window, if one of its source files has changed.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, globSync, readFileSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { assertOwnFiles } from "./own-files.js";

const project = path.resolve(import.meta.dirname, "..");
export const interfaceFolder = path.join(project, "build", "interface");
const built = path.join(interfaceFolder, "index.html");
const stamp = path.join(project, "build", "interface-sources.txt");

/**
 * The digest is taken once, before the build, and that same value is written to the stamp at the
 * end. An edit made while Vite is running therefore gives a different digest on the next call and
 * leads to another build.
 */
export function buildInterfaceIfChanged(): void {
  const sources = describeSources();
  if (existsSync(built) && existsSync(stamp) && readFileSync(stamp, "utf8") === sources) return;
  assertOwnFiles(project);
  console.log("Building the interface of Orvela POS...");
  const vite = path.join(project, "node_modules", "vite", "bin", "vite.js");
  const { status } = spawnSync(process.execPath, [vite, "build", "--logLevel", "error"], {
    cwd: project,
    // A test run sets NODE_ENV, which would select the development build of React.
    env: { ...process.env, NODE_ENV: "production" },
    stdio: "inherit",
  });
  // A process ended by a signal has status null, which also counts as failure. Throwing here
  // leaves the stamp unwritten, so the next call builds again.
  if (status !== 0) throw new Error("The interface could not be built.");
  writeFileSync(stamp, sources);
}

function describeSources(): string {
  const files = globSync(["{renderer,shared,bridge}/**/*", "vite.config.ts", "package-lock.json"], { cwd: project });
  const hash = createHash("sha256");
  // Glob results come in no promised order, and the same files in another order would give another
  // digest.
  for (const file of files.sort()) {
    const { mtimeMs, size } = statSync(path.join(project, file));
    hash.update(`${file} ${mtimeMs} ${size}\n`);
  }
  return hash.digest("hex");
}
