/*
 * Checks claimInstance with real sockets and a real lock file. The first test puts the first
 * instance in a process of its own, so that killing it shows the system freeing the lock; the
 * other two play both sides within this process. Each test releases the instances it claimed,
 * because a lock still held would change what a later claim on the same folder returns.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer } from "node:net";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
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
  // The child prints "running" only once it holds the lock. Claiming before that could win the
  // place here.
  await once(first.stdout, "data");
  // Listens before claiming, or the child's line could pass unheard.
  const notified = once(first.stdout, "data");
  expect(await claim()).toBeNull();
  expect(String(await notified)).toContain("notified");

  first.kill("SIGKILL");
  await once(first, "exit");
  const instance = await claim();
  expect(instance).not.toBeNull();
  instance?.release();
});

test("a start while the first instance quits takes its place afterwards", async () => {
  const claim = () => claimInstance(getBaseRuntimeRoot(), currentSystem().instanceAddress, () => {});
  const first = await claim();
  first?.makeStartsWait();
  const second = claim();
  // The lock is still held but nobody answers on the socket, so the claim retries every 100 ms;
  // 300 ms leave it time for several rounds.
  expect(await Promise.race([second, wait(300, "waits")])).toBe("waits");
  first?.release();
  const instance = await second;
  expect(instance).not.toBeNull();
  expect(await claim()).toBeNull();
  instance?.release();
});

test("another account that listens on the socket doesn't keep the till from opening", async () => {
  const folder = path.join(getBaseRuntimeRoot(), "taken");
  // claimInstance hashes the name itself, so the callback records the address on which the
  // stranger must listen.
  let address = "";
  const addressOf = (name: string) => {
    address = currentSystem().instanceAddress(name);
    return address;
  };
  (await claimInstance(folder, addressOf, () => {}))?.release();
  const stranger = createServer().listen(address);
  onTestFinished(() => void stranger.close());
  await once(stranger, "listening");
  const instance = await claimInstance(folder, addressOf, () => {});
  expect(instance).not.toBeNull();
  instance?.release();
});
