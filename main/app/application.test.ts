/*
 * Runs starts, profile switches and shutdowns against a fake desktop, with real files in a
 * temporary data directory. Before each test the directory, the desktop and the module registry
 * are made anew; start then sets the arguments, hands the desktop to the reloaded modules and
 * calls runApplication. The tests wait with eventually for a window or a file, emit desktop events
 * as a user would cause them, and read the outcome from the desktop, the log or the transition
 * files. Modules that share state with the application are imported inside the tests, after the
 * reset, since an import at the top would give another instance.
 */
import { randomUUID } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Channel } from "../../bridge/types.ts";
import { eventually } from "../../test/eventually.ts";
import { limitDiskRoom, spyOnFiles } from "../../test/fixtures/file-system.ts";
import { FakeDesktop } from "../desktop/fake-desktop.ts";
// Compiles the whole service before the first test waits for a start, since that takes long on a busy machine.
import "../operations.ts";
import { getBaseRuntimeRoot } from "../runtime/profile.ts";

// Each test simulates one process: it reloads the modules and has its own arguments and data directory.
let dataDirectory: string;
/**
 * The helpers below read this variable at each call, so a test that simulates several processes
 * can put a new desktop in it.
 */
let desktop: FakeDesktop;
const ownArguments = process.argv;

beforeEach(() => {
  dataDirectory = mkdtempSync(path.join(getBaseRuntimeRoot(), "start-"));
  vi.stubEnv("ORVELA_POS_DATA_DIR", dataDirectory);
  // From here on an import makes a new instance of a module, so the state of the last test is left
  // behind.
  vi.resetModules();
  // Real process handlers would outlive the test.
  vi.spyOn(process, "on").mockReturnValue(process);
  desktop = new FakeDesktop();
});
afterEach(async () => {
  // Many tests leave the application running, and others have already quit, so this may be the
  // second call. It runs before the environment and the mocks are restored, because the shutdown
  // still needs them.
  const { quit } = await import("./quit.ts");
  await quit();
  process.argv = ownArguments;
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

async function start(...args: string[]) {
  process.argv = ["node", "start.ts", ...args];
  // runApplication takes its desktop from this module, so the fake one must be in place before the
  // call.
  (await import("../desktop/desktop.ts")).setDesktop(desktop);
  const { runApplication } = await import("./application.ts");
  // The promise is wrapped in an object because an async function that returned it bare would make
  // "await start()" wait for the end of the application.
  return { ended: runApplication("1.2.3") };
}
/**
 * The log holds one JSON object a line; the filter drops the empty piece after the last line
 * break.
 */
const logEntries = (folder = "logs") =>
  readFileSync(path.join(dataDirectory, folder, "orvela-pos.jsonl"), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line));
const logged = (event: string, folder?: string) => logEntries(folder).filter((entry) => entry.event === event);
const mainWindow = () => eventually(() => desktop.mainWindows[0]);
/**
 * Undefined until a transition window exists, so callers that wait for a stage use "?.".
 */
const stagesShown = () => desktop.transitionWindows[0]?.calls.map(({ argument }) => argument);

test("starts behind the transition page and shuts down in order", async () => {
  const { ended } = await start();
  const window = await mainWindow();
  expect(window.shown).toBe(false);
  expect(desktop.transitionWindows[0]?.options.html).toContain("Démarrage de Orvela POS");
  expect(await desktop.request("runtime:getMode", undefined, window.page)).toEqual({
    reply: '{"mode":"production","isTraining":false,"profileLabel":"Production"}',
  });

  // The window stays hidden until its page reports that it is ready, and only then does the
  // transition window close.
  desktop.interfaceReady.emit(window.page);
  expect(window.shown).toBe(true);
  await eventually(() => desktop.transitionWindows[0]?.isOpen() === false);
  expect(stagesShown()).toEqual(["DATABASE", "INTERFACE", "READY"]);

  window.windowState = "minimised";
  desktop.secondStart();
  expect(window.windowState).toBe("normal");
  expect(window.focusCount).toBe(2);

  desktop.lastWindowClosed.emit();
  // The repeated event must not start a second shutdown, which the count of stopping entries below
  // checks.
  desktop.lastWindowClosed.emit();
  await ended;
  expect(desktop.stopped).toBe(true);
  expect(logEntries().at(-1)).toMatchObject({ event: "application.stopping", environment: "packaged" });
  expect(logged("application.stopping")).toHaveLength(1);
}, 120_000);

test("a second start ends at once", async () => {
  // The claim of the single instance fails, so the start must end before it opens a window or
  // creates the data folder.
  desktop.isFirstInstance = false;
  await (await start()).ended;
  expect(desktop.stopped).toBe(true);
  expect(desktop.transitionWindows).toEqual([]);
  expect(existsSync(path.join(dataDirectory, "data"))).toBe(false);
});

test("a database that can't be used is named to the user with its reference", async () => {
  mkdirSync(path.join(dataDirectory, "data"));
  writeFileSync(path.join(dataDirectory, "data", "orvela-pos.db"), "not a database".repeat(100));
  // Starts as true so that the test fails if the message is never shown.
  let stoppedWhileReading = true;
  vi.spyOn(desktop, "showMessage").mockImplementation(async (message) => {
    // The last window closes while the user still reads the message. That begins a quit, but the
    // desktop may stop only once the message is dismissed.
    desktop.lastWindowClosed.emit();
    await eventually(() => logged("application.stopping").length > 0);
    stoppedWhileReading = desktop.stopped;
    desktop.messages.push(message);
  });
  await (await start()).ended;
  expect(stoppedWhileReading).toBe(false);
  const [entry] = logged("application.bootstrap_failed");
  // The message quotes the correlation id of the log entry, so the failure a user reports can be
  // found in the log.
  expect(desktop.messages).toEqual([
    {
      title: "Orvela POS",
      message: "Le démarrage de Orvela POS a échoué.",
      detail: `La base locale n’a pas été modifiée de façon partielle. Contactez l’assistance avec l’identifiant ${entry.correlationId}.`,
    },
  ]);
  expect(entry).toMatchObject({ level: "fatal", correlationId: expect.stringMatching(/^[0-9a-f-]{36}$/) });
  expect(desktop.transitionWindows[0]?.isOpen()).toBe(false);
  expect(desktop.stopped).toBe(true);
});

// Three processes share one data directory: the first makes a user and a backup, the second starts
// without the database and restores that backup, and the third checks what came back.
test("a damaged database is set aside, and the shop comes back from its last backup", async () => {
  const database = path.join(dataDirectory, "data", "orvela-pos.db");
  const image = path.join(dataDirectory, "data", "product-images", `product-1-${randomUUID()}.png`);
  const password = "Grand marché 7";
  async function ask(channel: Channel, payload: object) {
    const answer = await desktop.request(channel, payload, (await mainWindow()).page);
    // A refusal becomes an exception, so an unexpected one fails the test at its request, and the
    // expected one at the end can be matched by its text.
    if ("refusal" in answer) throw new Error(answer.refusal);
    return JSON.parse(answer.reply);
  }
  const setUp = (username: string) =>
    ask("auth:completeInitialSetup", { fullName: username, username, password, confirmPassword: password });
  const signIn = async (username: string) => (await ask("auth:loginWithPassword", { username, password })).token;
  // Plays one whole process, with new modules and a new desktop. It waits for the end because the
  // files are moved between two runs.
  async function run(work: () => Promise<unknown>) {
    vi.resetModules();
    desktop = new FakeDesktop();
    const { ended } = await start();
    await mainWindow();
    await work();
    desktop.lastWindowClosed.emit();
    await ended;
  }

  const apiUrl = "https://cloud.test";
  const places = path.join(dataDirectory, "data", "named-places.json");
  await run(async () => {
    expect(readFileSync(places, "utf8")).toBe("[]\n");
    await setUp("awa");
    const token = await signIn("awa");
    await ask("cloudApi:updateSettings", { token, settings: { apiUrl } });
    await ask("backup:create", { token });
  });
  // An earlier version made that backup, and the damage showed when it was updated.
  rmSync(places);
  // The image is old, and no record in the new, empty database names it. The next start must still
  // leave it in place, as the second run checks.
  writeFileSync(image, "newer than the backup");
  utimesSync(image, 0, 0);
  // With the file out of the way, the next start creates a new database, in which the first user
  // doesn't exist.
  renameSync(database, `${database}.damaged`);

  await run(async () => {
    expect(existsSync(image)).toBe(true);
    await setUp("rescue");
    const token = await signIn("rescue");
    const backups = await ask("backup:list", { token });
    // The match covers the length of the array too, so the starts may not have added backups of
    // their own.
    expect(backups).toMatchObject([{ source: "MANUAL" }]);
    await ask("backup:restore", { token, backupId: backups[0].id, confirmationText: "RESTAURER" });
  });
  await run(async () => {
    const token = await signIn("awa");
    // The address returns with the backup, although the file of named places was deleted in
    // between.
    expect(await ask("cloudApi:getSettings", { token })).toMatchObject({ apiUrl });
    // The restore replaces the users as well, so the account that was made only to reach the
    // backup is gone.
    await expect(signIn("rescue")).rejects.toThrow("INVALID_LOGIN");
  });
}, 120_000);

test("on a full disk the oldest backup makes the room to start", async () => {
  const names = Array.from({ length: 13 }, (_, day) => `day-${day}.backup`);
  for (const backupId of names) {
    const folder = path.join(dataDirectory, "backups", backupId);
    mkdirSync(folder, { recursive: true });
    const database = { fileName: "orvela-pos.db", sizeBytes: 10e6 };
    // All manifests carry the same createdAt, so that field can't decide which backup is the
    // oldest.
    const made = { backupId, createdAt: "", source: "AUTOMATIC", database, assets: [] };
    const manifest = { format: "orvela-pos-backup", formatVersion: 1, ...made };
    writeFileSync(path.join(folder, "manifest.json"), JSON.stringify(manifest));
  }
  mkdirSync(path.join(dataDirectory, "data"));
  writeFileSync(path.join(dataDirectory, "data", "placed-packages.json"), JSON.stringify(names));
  const disk = limitDiskRoom({ freeBytes: 0, bytesPerFolder: 10e6 });
  // Taken before the spy is set, so that the replacement can still reach the real function.
  const write = writeFileSync;
  spyOnFiles("writeFileSync").mockImplementation((...file) => {
    // Writes fail as on a full disk until the removal of a backup has raised freeBytes above zero.
    if (disk.freeBytes <= 0) throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
    write(...file);
  });
  await start();
  await mainWindow();
  // Of 13 backups only day-0 may go. Both sides are sorted as text, where day-10 comes before
  // day-2, so the lists compare equal.
  expect(readdirSync(path.join(dataDirectory, "backups")).sort()).toEqual(names.slice(1).sort());
  const { getDatabaseClient } = await import("../database/client.ts");
  expect(getDatabaseClient().count("AuditLog", { action: "BACKUP_RETENTION_CLEANED" })).toBe(1);
});

test("a shop that an earlier version connected stays connected", async () => {
  const apiUrl = "https://cloud.test";
  (await import("../runtime/profile.ts")).ensureRuntimeDirectories();
  await (await import("./bootstrap.ts")).bootstrapDatabase();
  const { disconnectDatabaseClient, getDatabaseClient } = await import("../database/client.ts");
  // The row goes straight into the table, past the operation that saves settings, so it is left to
  // the start to record the address as named here.
  getDatabaseClient().insert("CloudConnectionSettings", { id: "local", apiUrl });
  // start doesn't reset the modules, so the application would otherwise meet this client still
  // open.
  await disconnectDatabaseClient();
  await start();
  await mainWindow();
  expect((await import("../runtime/named-places.ts")).isNamedHere(apiUrl)).toBe(true);
});

test("a window that the user closes while it opens is no failure", async () => {
  vi.spyOn(desktop, "openMainWindow").mockImplementation(async () => {
    // The event comes before the rejection, so the quit has already begun when the startup sees
    // the error, and no failure message may appear.
    desktop.lastWindowClosed.emit();
    throw new Error("the page has closed");
  });
  await (await start()).ended;
  expect(desktop.messages).toEqual([]);
  expect(desktop.stopped).toBe(true);
});

test("an interface that can't be loaded gives way to a diagnosis, once", async () => {
  await start();
  const window = await mainWindow();
  // A failure in an inner frame leaves the interface in place; only one of the main frame brings
  // the diagnosis.
  window.loadFailed.emit({ errorCode: -1, description: "a frame", isMainFrame: false });
  expect(window.content).toBe("interface");
  window.loadFailed.emit({ errorCode: -102, description: "refused", isMainFrame: true });
  await eventually(() => window.shown);
  expect(window.content).toContain("Erreur de chargement -102");
  // A later failure must not replace the first diagnosis, which names the original cause.
  window.loadFailed.emit({ errorCode: -7, description: "again", isMainFrame: true });
  expect(window.content).toContain("-102");
  await eventually(() => stagesShown()?.at(-1) === "ERROR");
  // A ready signal that comes after the error must add no READY stage.
  desktop.interfaceReady.emit(window.page);
  expect(stagesShown()).toEqual(["DATABASE", "INTERFACE", "ERROR"]);
});

test("an interface that stays silent for 30 seconds leaves the window hidden until a second start", async () => {
  const timers: (() => void)[] = [];
  // Only the timers of 30 seconds are kept, for the test to fire by hand. The others are dropped,
  // so whatever waits through the global setTimeout stays waiting here.
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((run: () => void, ms: number) => {
    if (ms === 30_000) timers.push(run);
  }) as never);
  await start();
  const window = await mainWindow();
  timers[0]?.();
  await eventually(() => stagesShown()?.at(-1) === "ERROR");
  // The page answers too late: the window remains hidden until a second start asks for it.
  desktop.interfaceReady.emit(window.page);
  expect(window.shown).toBe(false);
  desktop.secondStart();
  expect(window.shown).toBe(true);
});

test("a start that another process shows reports its stages to it", async () => {
  const { beginRuntimeTransition, readRuntimeTransitionState } = await import("./profile-switch/transition-state.ts");
  // The test plays the process that began the switch, and the start below joins its transition by
  // the id.
  const { id } = await beginRuntimeTransition("training");
  await start("--orvela-pos-training", `--orvela-pos-transition-id=${id}`);
  const window = await mainWindow();
  expect((await readRuntimeTransitionState(id))?.stage).toBe("INTERFACE");
  desktop.interfaceReady.emit(window.page);
  await eventually(async () => (await readRuntimeTransitionState(id))?.stage === "READY");
  // The other process already shows the stages, so this one opens no transition window.
  expect(desktop.transitionWindows).toEqual([]);
  // The training profile keeps its log in a folder of its own below the data directory.
  expect(logged("training.runtime_started", "training-profile/logs")).toHaveLength(1);
});

test("a window that is closed before it is ready ends its transition host too", async () => {
  const { beginRuntimeTransition, readRuntimeTransitionState } = await import("./profile-switch/transition-state.ts");
  const { id } = await beginRuntimeTransition("training");
  const { ended } = await start("--orvela-pos-training", `--orvela-pos-transition-id=${id}`);
  await mainWindow();
  desktop.lastWindowClosed.emit();
  await ended;
  // READY is the stage that ends a host, so it is written at shutdown even though the page never
  // became ready.
  expect((await readRuntimeTransitionState(id))?.stage).toBe("READY");
});

test("a transition id without its file is an ordinary start", async () => {
  // The id is well formed but no transition has it, so the start falls back to a transition window
  // of its own.
  await start(`--orvela-pos-transition-id=${randomUUID()}`);
  await mainWindow();
  expect(desktop.transitionWindows).toHaveLength(1);
});

test("switches to the training profile, once, and hands over to the next process", async () => {
  // The extra argument stands for whatever the process was started with, which must survive the
  // relaunch.
  const { ended } = await start("--other");
  const { page } = await mainWindow();
  // A switch to the mode that already runs succeeds without starting a companion.
  expect(await desktop.request("runtime:switchMode", { mode: "production" }, page)).toEqual({ reply: '{"ok":true}' });
  expect(await desktop.request("runtime:resetTrainingProfile", undefined, page)).toEqual({
    refusal: "TRAINING_MODE_REQUIRED: La réinitialisation est réservée au mode formation.",
  });
  expect(desktop.companions).toEqual([]);

  // Not awaited here, since the answer comes only after the transition host has reported that it
  // is ready.
  const first = desktop.request("runtime:switchMode", { mode: "training" }, page);
  await eventually(() => desktop.companions[0]);
  // The second press is answered while the first still waits, and the count of companions below
  // stays at one.
  expect(await desktop.request("runtime:switchMode", { mode: "training" }, page)).toEqual({ reply: '{"ok":true}' });
  const { getRuntimeTransitionHostRequest, markRuntimeTransitionHostReady } = await import(
    "./profile-switch/transition-state.ts"
  );
  const request = getRuntimeTransitionHostRequest(desktop.companions[0]?.args);
  expect(request?.targetMode).toBe("training");
  // The test does the host's part, which lets the first request finish and the process end.
  await markRuntimeTransitionHostReady(request?.id ?? "");
  expect(await first).toEqual({ reply: '{"ok":true}' });
  await ended;
  expect(desktop.companions).toHaveLength(1);
  expect(desktop.relaunchArgs).toEqual([
    "--other",
    "--orvela-pos-training",
    `--orvela-pos-transition-id=${request?.id}`,
  ]);
});

test("a window that is closed just after a switch was pressed ends the switch with its transition host", async () => {
  const { ended } = await start();
  const { page } = await mainWindow();
  void desktop.request("runtime:switchMode", { mode: "training" }, page);
  const host = await eventually(() => desktop.companions[0]);
  desktop.lastWindowClosed.emit();
  const { getRuntimeTransitionHostRequest, markRuntimeTransitionHostReady, readRuntimeTransitionState } = await import(
    "./profile-switch/transition-state.ts"
  );
  const { id = "" } = getRuntimeTransitionHostRequest(host.args) ?? {};
  // The host becomes ready after the window was closed. The switch must then release it with READY
  // and not relaunch.
  await markRuntimeTransitionHostReady(id);
  await ended;
  expect((await readRuntimeTransitionState(id))?.stage).toBe("READY");
  expect(desktop.relaunchArgs).toBeNull();
});

test("the transition host shows the stages until the next one is ready", async () => {
  const { beginRuntimeTransition, transitionHostArgs, updateRuntimeTransitionStage } = await import(
    "./profile-switch/transition-state.ts"
  );
  const transition = await beginRuntimeTransition("production");
  const folder = path.join(dataDirectory, ".runtime-transitions", transition.id);
  const { ended } = await start(...transitionHostArgs(transition));
  // This file tells that the host is up, so the stages are written only from then on.
  await eventually(() => existsSync(path.join(folder, "host-ready")));
  // Each stage is awaited before the next is written, because a quick successor could hide it.
  // ERROR keeps the host open, and READY ends it.
  for (const stage of ["DATABASE", "ERROR", "READY"] as const) {
    await updateRuntimeTransitionStage(transition.id, stage);
    await eventually(() => stagesShown()?.at(-1) === stage);
  }
  await ended;
  expect(desktop.transitionWindows[0]?.options.html).toContain("Retour à la production");
  expect(existsSync(folder)).toBe(false);
  expect(desktop.stopped).toBe(true);
});

test("quitting waits for work on the shop's files", async () => {
  const { ended } = await start();
  await mainWindow();
  const { finishBeforeQuit } = await import("../runtime/quitting.ts");
  const { quit } = await import("./quit.ts");
  const work = Promise.withResolvers<void>();
  void finishBeforeQuit(work.promise);
  void quit();
  // The log entry proves that the quit has begun, so the next check shows it waiting and not
  // merely late.
  await eventually(() => logged("application.stopping").length > 0);
  expect(desktop.stopped).toBe(false);
  work.resolve();
  await ended;
});
