/*
 * Covers how the mode is chosen, where the files of each profile go, and when the training profile
 * may be deleted. Paths follow the environment and process.argv at the moment of each call, so the
 * tests change those and then ask again. Environment changes are undone after each test, while the
 * arguments are put back by hand.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import path from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { hasModes, modeOf } from "../../test/fixtures/file-system.ts";
import {
  buildRuntimeRelaunchArgs,
  ensureRuntimeDirectories,
  getBaseRuntimeRoot,
  getDatabasePath,
  getTrainingProgressPath,
  getTrainingResetMarkerPath,
  requestTrainingProfileReset,
  resetTrainingProfileBeforeBootstrap,
  resolveRuntimeMode,
} from "./profile.ts";
import { getUserDataFolder } from "./user-data-folder.ts";

const training = "--orvela-pos-training";
const reset = "--orvela-pos-reset-training-profile";
afterEach(() => vi.unstubAllEnvs());

// The argument must match exactly, so "=1" after it has no effect. The mode variable counts only
// beside a development server address, where it overrides the argument; an unknown value such as
// "other" leaves the decision to the argument.
test.each([
  [[], {}, "production"],
  [["x", training], {}, "training"],
  [[`${training}=1`], {}, "production"],
  [[], { ORVELA_POS_DEV_RUNTIME_MODE: "training" }, "production"],
  [[], { ORVELA_POS_DEV_RUNTIME_MODE: "training", ORVELA_POS_DEV_SERVER: "http://x" }, "training"],
  [[training], { ORVELA_POS_DEV_RUNTIME_MODE: "production", ORVELA_POS_DEV_SERVER: "http://x" }, "production"],
  [[training], { ORVELA_POS_DEV_RUNTIME_MODE: "other", ORVELA_POS_DEV_SERVER: "http://x" }, "training"],
])("arguments %j and environment %j run %s", (args, environment, mode) => {
  expect(resolveRuntimeMode(args, environment)).toBe(mode);
});

test("an installed application keeps its files with the user's, a development run in its folder", () => {
  vi.stubEnv("ORVELA_POS_DATA_DIR", "");
  expect(getBaseRuntimeRoot()).toBe(getUserDataFolder());
  vi.stubEnv("ORVELA_POS_DEV_SERVER", "http://localhost:5173");
  expect(getBaseRuntimeRoot()).toBe(process.cwd());
  // A data directory that is set wins over both defaults, even with the development server still
  // set, and a relative one is resolved against the working directory.
  vi.stubEnv("ORVELA_POS_DATA_DIR", "relative");
  expect(getBaseRuntimeRoot()).toBe(path.resolve("relative"));
  expect(getUserDataFolder("linux", { XDG_DATA_HOME: "not/absolute" })).toBe(
    path.join(homedir(), ".local/share/orvela-pos"),
  );
});

test("the training profile lives inside the shop's folder, and only it can be wiped, by itself", () => {
  const root = getBaseRuntimeRoot();
  const database = path.join(root, "training-profile", "data", "orvela-pos.db");
  const fill = () => {
    mkdirSync(path.dirname(database), { recursive: true });
    writeFileSync(database, "lessons");
  };
  const ownArguments = process.argv;
  // The path functions take no arguments of their own and read process.argv, so training mode has
  // to be switched on there.
  process.argv = [...ownArguments, training];
  expect(getDatabasePath()).toBe(database);
  expect(getTrainingProgressPath()).toBe(path.join(root, "training-progress.json"));
  process.argv = ownArguments;

  fill();
  requestTrainingProfileReset();
  expect(readFileSync(getTrainingResetMarkerPath(), "utf8")).toMatch(/^\d{4}-.*Z\n$/);
  // Outside training mode even an explicit request deletes nothing, and the marker stays for the
  // next training start.
  expect(resetTrainingProfileBeforeBootstrap([reset])).toBe(false);
  expect(existsSync(database)).toBe(true);
  // No reset argument here: the marker written above is enough.
  expect(resetTrainingProfileBeforeBootstrap([training])).toBe(true);
  expect([existsSync(database), existsSync(getTrainingResetMarkerPath())]).toEqual([false, false]);

  fill();
  // The marker went with the first reset, so a refilled profile is kept until someone asks again,
  // here by the argument.
  expect(resetTrainingProfileBeforeBootstrap([training])).toBe(false);
  expect(resetTrainingProfileBeforeBootstrap([training, reset])).toBe(true);
  // The original arguments are back, so the folders are made in the shop's own root and not in the
  // training profile.
  ensureRuntimeDirectories();
  expect(existsSync(path.join(root, "data", "product-images"))).toBe(true);
});

test("arguments for the next process", () => {
  // The training argument appears twice to show that every occurrence is removed before one is
  // added again.
  const current = ["a", training, reset, "b", training];
  // A reset makes sense only for a training start, so the option is ignored for production.
  expect(buildRuntimeRelaunchArgs(current, "production", { resetTrainingProfile: true })).toEqual(["a", "b"]);
  expect(buildRuntimeRelaunchArgs(current, "training")).toEqual(["a", "b", training]);
  expect(buildRuntimeRelaunchArgs(["a"], "training", { resetTrainingProfile: true })).toEqual(["a", training, reset]);
});

test.runIf(hasModes)("other users of the computer cannot enter a new data directory", () => {
  const root = path.join(getBaseRuntimeRoot(), "new");
  vi.stubEnv("ORVELA_POS_DATA_DIR", root);
  ensureRuntimeDirectories();
  // The empty name stands for the root itself, which is created only as the parent of "data" and
  // must be just as private.
  const modes = ["", "data", "backups"].map((folder) => modeOf(path.join(root, folder)));
  expect(modes).toEqual([0o700, 0o700, 0o700]);
});
