/*
 * Runs the key ring adapter against a shell script that plays `secret-tool`, in a temporary folder
 * put first on the PATH. Storing writes the file `key` there, and each test supplies the lookup.
 * Marker files in the folder let the test and the script wait for each other.
 */
import { existsSync, mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { eventually } from "../../../test/eventually.ts";
import { getBaseRuntimeRoot } from "../../runtime/profile.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(getBaseRuntimeRoot(), "keyring-"));
  vi.stubEnv("PATH", `${folder}${path.delimiter}${process.env.PATH}`);
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "fake");
});
afterEach(() => vi.unstubAllEnvs());

/** The adapter as a new process has it, over a fake `secret-tool` whose lookup runs this script. */
async function startWith(lookup: string) {
  const script = `#!/bin/sh\ncd "${folder}"\nif [ "$1" = store ]; then cat > key; exit; fi\n${lookup}\n`;
  writeFileSync(path.join(folder, "secret-tool"), script, { mode: 0o755 });
  // The adapter keeps its key in a module variable. Without the reset the second start would reuse
  // it and never run its lookup.
  vi.resetModules();
  return (await import("./keyring-secrets.ts")).keyringSecrets;
}

test.runIf(process.platform === "linux")(
  "the service keeps running while the key ring waits for the user, and the key outlives the process",
  async () => {
    const first = await startWith("touch asked; until [ -f unlocked ]; do sleep 0.02; done; exit 1");
    const protecting = first.protect("jeton");
    await eventually(() => existsSync(path.join(folder, "asked")));
    writeFileSync(path.join(folder, "unlocked"), "");
    const secret = await protecting;

    const second = await startWith("cat key");
    expect(await second.reveal(secret)).toBe("jeton");
  },
);

// The first case has exit code 1 but writes to stderr, and the second is ended by a signal;
// neither means "not found".
test.each(["echo locked >&2; exit 1", "kill $$"])("a lookup that fails with `%s` stores no new key", async (lookup) => {
  const secrets = await startWith(lookup);
  expect(await secrets.isAvailable()).toBe(false);
  expect(existsSync(path.join(folder, "key"))).toBe(false);
});
