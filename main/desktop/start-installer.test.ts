/*
 * Runs the whole chain of processes for real: an application script starts the helper and ends,
 * then the helper runs the installer and starts the script again. Files in a new folder carry the
 * state: "started" tells the second run from the first, "installed" shows that the installer ran,
 * and "found" holds what the second run saw.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { newDataDirectory } from "../../test/setup.ts";

test.each([
  ["runs when the application has ended", true, { isInstalled: true }],
  ["that can't be run is reported", false, { isInstalled: false, failure: "ENOENT" }],
])("an installer %s, and the application starts again with its arguments", async (_, exists, expected) => {
  const folder = newDataDirectory();
  const inFolder = (name: string) => path.join(folder, name);
  const quoted = (name: string) => JSON.stringify(inFolder(name));
  mkdirSync(inFolder("updates"));
  // The installer is Node under another name, which works on every system.
  if (exists) copyFileSync(process.execPath, inFolder("updates/setup.exe"));
  // NODE_OPTIONS preloads this into each Node process of the chain, but it acts only in the copy
  // named setup.exe.
  writeFileSync(
    inFolder("install.cjs"),
    `if (process.execPath.endsWith("setup.exe")) process.exit(require("fs").writeFileSync(${quoted("installed")}, ""));`,
  );
  writeFileSync(
    inFolder("application.ts"),
    `import { existsSync, writeFileSync } from "node:fs";
    import { startInstaller, takeInstallerFailure } from ${JSON.stringify(new URL("./start-installer.ts", import.meta.url))};
    if (existsSync(${quoted("started")})) {
      const found = { args: process.argv.slice(2), isInstalled: existsSync(${quoted("installed")}), failure: takeInstallerFailure() };
      writeFileSync(${quoted("found")}, JSON.stringify(found));
    } else {
      writeFileSync(${quoted("started")}, "");
      await startInstaller(${quoted("updates/setup.exe")});
    }`,
  );
  const env = { ...process.env, NODE_OPTIONS: `--require ${quoted("install.cjs")}` };
  execFileSync(process.execPath, [inFolder("application.ts"), "--kept"], { env });
  // The helper is detached and outlives execFileSync. Until "found" is complete, reading or
  // parsing it throws, and the poll tries again.
  await expect
    .poll(() => JSON.parse(readFileSync(inFolder("found"), "utf8")))
    .toEqual({ args: ["--kept"], ...expected });
});
