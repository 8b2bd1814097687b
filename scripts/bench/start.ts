// Measures the time from process start to a usable interface, against a bare browser opening a static page.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { Browser } from "../../main/desktop/browser/browser.ts";
import { currentSystem } from "../../main/desktop/system.ts";
import { getLogDirectory } from "../../main/runtime/profile.ts";
import { startDisplay } from "../../test/window/display.ts";
import { buildInterfaceIfChanged } from "../build-interface.ts";
import { median, type Report } from "../measure.ts";

const rounds = 7;

export async function measure(report: Report): Promise<void> {
  buildInterfaceIfChanged();
  const stopDisplay = await startDisplay();
  const profile = mkdtempSync(path.join(tmpdir(), "orvela-bench-browser-"));
  try {
    const ours: number[] = [];
    const bare: number[] = [];
    // Round 0 only warms the caches.
    for (let round = 0; round <= rounds; round++) {
      const [serviceMs, browserMs] = [await startServiceMs(), await startBrowserMs(profile)];
      if (round === 0) continue;
      ours.push(serviceMs);
      bare.push(browserMs);
    }
    const [oursMs, bareMs] = [median(ours), median(bare)];
    const ratio = (oursMs / bareMs).toFixed(2);
    report("Interface ready", `${oursMs.toFixed(0)} ms, bare browser ${bareMs.toFixed(0)} ms: ${ratio} times`);
  } finally {
    rmSync(profile, { recursive: true, force: true });
    stopDisplay();
  }
}

async function startServiceMs(): Promise<number> {
  const log = path.join(getLogDirectory(), "orvela-pos.jsonl");
  const opened = () => (readFileSync(log, "utf8").match(/main_window\.opened/g) ?? []).length;
  const before = opened();
  const startMs = performance.now();
  const service = spawn(process.execPath, [path.resolve("main/start.js")], { stdio: "ignore" });
  while (opened() === before) {
    if (service.exitCode !== null || performance.now() - startMs > 20_000) {
      service.kill();
      throw new Error("The application did not start");
    }
    await wait(5);
  }
  const elapsedMs = performance.now() - startMs;
  service.kill("SIGTERM");
  await once(service, "exit");
  return elapsedMs;
}

async function startBrowserMs(folder: string): Promise<number> {
  const system = currentSystem();
  const program = system.findBrowser() ?? "";
  const startMs = performance.now();
  const flags = system.browserFlags;
  const answer = async () => null;
  const options = { program, folder, flags, locale: "fr", saveFolder: folder, opensDebuggingPort: false, answer };
  const browser = new Browser(options, "<title>Orvela POS</title><h1>Bonjour</h1>", null);
  const page = await browser.firstPage();
  const painted = () => page.run("new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))");
  // The first attempt may hit the window's initial empty page.
  await painted().catch(painted);
  const elapsedMs = performance.now() - startMs;
  await browser.close();
  return elapsedMs;
}
