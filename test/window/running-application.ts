// The whole application in its real window, with a data directory of its own.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { type Credentials, signInWithPin } from "../interface.ts";
import type { PowerCut } from "./power-cut.ts";

const script = path.resolve(import.meta.dirname, "..", "..", "main", "start.js");
const powerCut = new URL("power-cut.ts", import.meta.url).href;

export function startApplication(dataDirectory: string) {
  const started = spawn(process.execPath, ["--import", powerCut, script], {
    env: { ...process.env, ORVELA_POS_DATA_DIR: dataDirectory, ORVELA_POS_WINDOW_TEST: "1" },
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  return {
    /** Its exit code, or the signal that ended it. */
    ended: new Promise((resolve) => started.once("exit", (code, signal) => resolve(code ?? signal))),
    kill: (signal: NodeJS.Signals) => void started.kill(signal),
    /** From now on, the process is killed when a checkout reaches this moment. */
    async planPowerCut(moment: PowerCut): Promise<void> {
      started.send(moment);
      await once(started, "message");
    },
  };
}

/** Attaches to the browser whose profile is in this folder. Returns null while none is running. */
export async function attachToWindow(windowFolder: string): Promise<{ browser: Browser; page: Page } | null> {
  try {
    const [port] = readFileSync(path.join(windowFolder, "DevToolsActivePort"), "utf8").split("\n");
    // By default the driver would take over downloads.
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true, timeout: 3000 });
    const page = browser.contexts()[0]?.pages()[0];
    return page ? { browser, page } : null;
  } catch {
    return null;
  }
}

export type RunningApplication = Awaited<ReturnType<typeof openApplication>>;

/** Starts the application and waits for the first page in its window. */
export async function openApplication(dataDirectory: string) {
  const application = startApplication(dataDirectory);
  for (const deadline = Date.now() + 60_000; Date.now() < deadline; await wait(100)) {
    const attached = await attachToWindow(path.join(dataDirectory, "window"));
    if (!attached) continue;
    const browserEnded = new Promise((resolve) => attached.browser.once("disconnected", resolve));
    // The next start needs the browser's profile folder, so the end includes the browser's.
    const ended = browserEnded.then(() => application.ended);
    return { ...application, ended, page: attached.page };
  }
  application.kill("SIGKILL");
  throw new Error("The application opened no window");
}

/** Starts the application, signs in and opens the till. */
export async function startAtTill(dataDirectory: string, user: Credentials): Promise<RunningApplication> {
  const application = await openApplication(dataDirectory);
  await signInWithPin(application.page, user);
  await application.page.evaluate("location.hash = '/sales'");
  await application.page.getByText(/^SESSION /).waitFor();
  return application;
}

export const logEvents = (logFolder: string): string[] =>
  readFileSync(path.join(logFolder, "orvela-pos.jsonl"), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line).event);
