import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, onTestFinished, test } from "vitest";
import { getBaseRuntimeRoot } from "../runtime/profile.ts";
import { claimInstance } from "./single-instance.ts";
import { currentSystem } from "./system.ts";

test("a second start notifies the first process, whose place is free once it is killed", async () => {
  const folder = getBaseRuntimeRoot();
  const sameFolder = process.platform === "win32" ? folder.toUpperCase() : folder;
  const claim = () => claimInstance(sameFolder, currentSystem().instanceAddress, () => {});
  const program = `
    import { claimInstance } from ${JSON.stringify(new URL("./single-instance.ts", import.meta.url))};
    import { currentSystem } from ${JSON.stringify(new URL("./system.ts", import.meta.url))};
    await claimInstance(${JSON.stringify(folder)}, currentSystem().instanceAddress, () => console.log("notified"));
    console.log("running");
    setInterval(() => {}, 1000);`;
  const first = spawn(process.execPath, ["--eval", program]);
  onTestFinished(() => void first.kill());
  await once(first.stdout, "data");
  const notified = once(first.stdout, "data");
  expect(await claim()).toBeNull();
  expect(String(await notified)).toContain("notified");

  first.kill("SIGKILL");
  await once(first, "exit");
  const release = await claim();
  expect(release).not.toBeNull();
  release?.();
});
