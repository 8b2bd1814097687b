// Measures the time from process start to a usable interface, against a bare browser opening a static page.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { disconnectDatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { Browser } from "../../main/desktop/browser/browser.ts";
import { currentSystem } from "../../main/desktop/system.ts";
import { now } from "../../main/runtime/clock.ts";
import { getDatabasePath, getLogDirectory } from "../../main/runtime/profile.ts";
import { startDisplay } from "../../test/window/display.ts";
import { buildInterfaceIfChanged } from "../build-interface.ts";
import { median, type Report } from "../measure.ts";

/**
 * An absolute file URL, resolved from this module and not from the working directory, in the form
 * that the --import flag takes. The path of main/start.js below does depend on the working
 * directory.
 */
const withoutCheck = new URL("../without-integrity-check.js", import.meta.url).href;
/** The check of such a file takes minutes. */
const isLarge = () => statSync(getDatabasePath()).size > 2 ** 30;

export async function measure(report: Report): Promise<void> {
  buildInterfaceIfChanged();
  // Otherwise the first start would make the day's backup, and its end would wait for it.
  getDatabaseClient().update("CompanySettings", {}, { lastAutomaticBackupAt: now() });
  // This process lets go of the database before the service opens the same file. From here on only
  // the size of the file is read.
  await disconnectDatabaseClient();
  const stopDisplay = await startDisplay();
  // All starts of the bare browser share this folder, which is removed at the end.
  const profile = mkdtempSync(path.join(tmpdir(), "orvela-bench-browser-"));
  // The two kinds of start alternate, so that a machine that slows down or speeds up during the
  // bench affects both medians alike.
  async function compareStarts(what: string, flags: string[], rounds: number): Promise<void> {
    const [ours, bare]: [number[], number[]] = [[], []];
    for (let round = 0; round < rounds; round++) {
      ours.push(await startServiceMs(flags));
      bare.push(await startBrowserMs(profile));
    }
    const [oursMs, bareMs] = [median(ours), median(bare)];
    report(
      what,
      `${oursMs.toFixed(0)} ms, bare browser ${bareMs.toFixed(0)} ms: ${(oursMs / bareMs).toFixed(2)} times`,
    );
  }
  try {
    // Fills the caches.
    await startServiceMs(["--import", withoutCheck]);
    // This start also fills the new profile, so that no measured start is the first to use it.
    await startBrowserMs(profile);
    await compareStarts("Interface ready, the integrity check aside", ["--import", withoutCheck], 7);
    await compareStarts("Interface ready, with the check", [], isLarge() ? 1 : 7);
  } finally {
    rmSync(profile, { recursive: true, force: true });
    stopDisplay();
  }
}

/**
 * The service has no other channel to this process, as its output is ignored: readiness is read
 * from its log. Lines of earlier starts stay there, so the sign is a count that grows, say from 12
 * to 13, and not the mere presence of the event.
 */
async function startServiceMs(flags: string[]): Promise<number> {
  const log = path.join(getLogDirectory(), "orvela-pos.jsonl");
  // The flag "a+" creates the log when it does not exist yet, where a plain read would throw; the
  // count is then 0.
  const opened = () => (readFileSync(log, { encoding: "utf8", flag: "a+" }).match(/main_window\.opened/g) ?? []).length;
  const before = opened();
  const startMs = performance.now();
  const service = spawn(process.execPath, [...flags, path.resolve("main/start.js")], { stdio: "ignore" });
  while (opened() === before) {
    // Gives up as soon as the service has exited by itself, or after 900,000 ms, which is 15
    // minutes.
    if (service.exitCode !== null || performance.now() - startMs > 900_000) {
      service.kill();
      throw new Error("The application did not start");
    }
    await wait(5);
  }
  const elapsedMs = performance.now() - startMs;
  service.kill("SIGTERM");
  // Waits for the end, which is outside the measured time, so that the next start does not run
  // beside a service that is still closing.
  await once(service, "exit");
  return elapsedMs;
}

async function startBrowserMs(folder: string): Promise<number> {
  const system = currentSystem();
  const program = system.findBrowser() ?? "";
  // The clock starts once the browser has been found, so the search for it is not counted.
  const startMs = performance.now();
  const flags = system.browserFlags;
  const answer = async () => null;
  const options = { program, folder, flags, locale: "fr", saveFolder: folder, opensDebuggingPort: false, answer };
  const browser = new Browser(options, "<title>Orvela POS</title><h1>Bonjour</h1>", null);
  const page = await browser.firstPage();
  // The timeout set inside an animation frame fires after that frame, so the promise means that
  // something has been painted and not only loaded.
  const painted = () => page.run("new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))");
  // The first attempt may hit the window's initial empty page.
  await painted().catch(painted);
  const elapsedMs = performance.now() - startMs;
  await browser.close();
  return elapsedMs;
}
