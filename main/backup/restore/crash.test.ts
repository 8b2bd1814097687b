// A power cut can come while a restore moves the shop's files. The process is really killed before each of its steps.
import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { runProgram } from "../../../test/fixtures/run-program.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { disconnectDatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { getPromotionCodeCipherKeyPath } from "../../pricing/codes/promotion-code-key.ts";

/**
 * Prepared once and then only copied, so that the runs can't disturb one another.
 */
let shop: TestShop;
let backupId: string;
beforeAll(async () => {
  shop = await openTestShop();
  getDatabaseClient().update("CompanySettings", {}, { backupEnabled: false });
  // The backup is taken while the markers say "restored", and the live data are changed to
  // "current" afterwards. Each marker thus tells which side a file comes from.
  markData("restored");
  backupId = (await shop.request("backup:create", { token: shop.token })).id;
  markData("current");
  // The JSON file written below stands for the current state: `inspect` reports `tickets` as
  // "current" while one is in this folder, and as "restored" once none is left.
  mkdirSync(path.join(shop.dataDirectory, "recovery"));
  // Matches the pattern for `left` in `inspect`, so the test fails if this folder is still there
  // at the end.
  mkdirSync(path.join(shop.dataDirectory, "data/product-images.restore-rollback-of-an-earlier-version"));
  writeFileSync(path.join(shop.dataDirectory, "recovery/0b9b1c1e-6c1f-4b55-9d6c-0d1f6f6f0a11.3.json"), "{}");
  // The folder is copied file by file later, so the database must be closed first.
  await disconnectDatabaseClient();
});
afterAll(() => shop.close());

/** Writes the same marker into the store name, an image and the key, so that a mix of two states is visible. */
function markData(state: string): void {
  getDatabaseClient().update("Store", {}, { name: state });
  writeFileSync(path.join(shop.dataDirectory, "data/product-images/logo.png"), state);
  writeFileSync(getPromotionCodeCipherKeyPath(), state);
}

/**
 * Gives a quoted absolute URL that can stand as an import specifier in the program texts below.
 */
const module = (file: string) => JSON.stringify(new URL(file, import.meta.url));
/**
 * Program text for a process of its own, so that a kill doesn't hit the test runner. Both programs
 * begin with a full application start.
 */
const start = `
  import fs from "node:fs";
  import { syncBuiltinESMExports } from "node:module";
  import { FakeDesktop } from ${module("../../desktop/fake-desktop.ts")};
  import { setDesktop } from ${module("../../desktop/desktop.ts")};
  import { getDatabaseClient } from ${module("../../database/client.ts")};
  import { startPrimaryApplication } from ${module("../../app/startup.ts")};
  const desktop = new FakeDesktop();
  setDesktop(desktop);
  await startPrimaryApplication();`;

/**
 * Wraps the renaming and removing functions and counts their calls from the first one that names
 * `orvela-pos.restore.json`, leaving out temporary and SQLite side files. The kill comes before
 * the real call: with `KILL_AT` 3, two counted steps are done and the third is not.
 * `syncBuiltinESMExports` makes the wrappers reach modules that import these functions by name.
 */
const restore = `${start}
  import { authenticateUserSession } from ${module("../../access/session/sign-in.ts")};
  const steps = [];
  let begun = false;
  const watch = (files, name) => {
    const real = files[name];
    files[name] = (...args) => {
      const step = [name, ...args.filter((arg) => typeof arg === "string")].join(" ");
      begun ||= step.includes("orvela-pos.restore.json");
      if (begun && !/(tmp|-wal|-shm|-journal)$/.test(step)) {
        steps.push(step);
        if (steps.length === Number(process.env.KILL_AT)) process.kill(process.pid, "SIGKILL");
      }
      return real(...args);
    };
  };
  for (const name of ["renameSync", "rmSync"]) watch(fs, name);
  watch(fs.promises, "rm");
  syncBuiltinESMExports();
  const { token } = authenticateUserSession(getDatabaseClient().get("User", { isRootSuperAdmin: true }).id, "PIN_LOGIN_SUCCESS");
  const payload = { token, backupId: process.env.BACKUP, confirmationText: "RESTAURER" };
  const answer = await desktop.request("backup:restore", payload, 1);
  if (answer.refusal) throw new Error(answer.refusal);
  console.log(JSON.stringify(steps));
  process.exit();`;

/**
 * The start comes before the reading, so this reports the shop as the next start has left it,
 * after any repair.
 */
const inspect = `${start}
  const data = process.env.ORVELA_POS_DATA_DIR + "/data/";
  console.log(JSON.stringify({
    name: getDatabaseClient().get("Store", {}).name,
    image: fs.readFileSync(data + "product-images/logo.png", "utf8"),
    key: fs.readFileSync(data + "promotion-code-encryption.key", "utf8"),
    tickets: fs.readdirSync(data + "../recovery").some((name) => name.endsWith(".json")) ? "current" : "restored",
    records: getDatabaseClient().count("BackupRecord", { status: "RESTORED" }),
    auditEntries: getDatabaseClient().count("AuditLog", { action: "BACKUP_RESTORE_SUCCESS" }),
    left: fs.readdirSync(data).filter((name) => /^orvela-pos.+json|tmp|restore/.test(name)),
  }));
  process.exit();`;

/**
 * The only two acceptable results. A restored shop has exactly one record and one audit entry,
 * wherever the kill came; the current shop has none. Neither may have leftover files.
 */
function whole(state: string) {
  const records = state === "restored" ? 1 : 0;
  return { name: state, image: state, key: state, tickets: state, records, auditEntries: records, left: [] };
}

async function restoreAndInspect(killAt: number) {
  const root = path.join(shop.dataDirectory, "..", `${path.basename(shop.dataDirectory)}-${killAt}`);
  cpSync(shop.dataDirectory, root, { recursive: true });
  const environment = { ORVELA_POS_DATA_DIR: root, KILL_AT: `${killAt}`, BACKUP: backupId };
  const restored = await runProgram<string[]>(restore, environment);
  return { restored, found: await runProgram<ReturnType<typeof whole>>(inspect, environment) };
}

test("whenever a restore is cut short, the next start finds the old shop or the restored one", async () => {
  // The count of steps is at least 1 when it is compared, so 0 kills nothing and the run returns
  // the full list of steps.
  const { restored: steps, found } = await restoreAndInspect(0);
  expect(found).toEqual(whole("restored"));
  if (steps === "killed") throw new Error("Nothing was to be killed");

  // One run for each step, each on its own copy: five steps give kills at 1 to 5.
  const outcomes = await Promise.all(steps.map((_, index) => restoreAndInspect(index + 1)));
  const states = outcomes.map(({ restored, found }, index) => {
    expect(restored).toBe("killed");
    // The store name picks the expected state, and image, key, tickets and records must all agree
    // with it, so a mix of both fails.
    const state = found === "killed" ? "" : found.name;
    expect(found, steps[index]).toEqual(whole(state));
    return state;
  });
  expect(states[0]).toBe("current");
  expect(states.at(-1)).toBe("restored");
  // "current" sorts before "restored", so the outcome may switch only once: current, restored,
  // restored passes, while current, restored, current fails.
  expect(states).toEqual(states.toSorted());
}, 120_000);
