// The whole application in its real window, with a data directory of its own.
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";

const script = path.resolve(import.meta.dirname, "..", "..", "main", "start.js");

export const newDataDirectory = (): string =>
  mkdtempSync(path.join(process.env.ORVELA_TEST_RUN_DIR ?? tmpdir(), "shop-"));

export function startApplication(dataDirectory: string) {
  const started = spawn(process.execPath, [script], {
    env: { ...process.env, ORVELA_POS_DATA_DIR: dataDirectory, ORVELA_POS_WINDOW_TEST: "1" },
    stdio: "inherit",
  });
  const ended = new Promise<number | null>((resolve) => started.once("exit", resolve));
  return { ended, processId: started.pid, kill: (signal: NodeJS.Signals) => void started.kill(signal) };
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

/** Starts the application, signs in with a PIN and opens the till. */
export async function startAtTill(dataDirectory: string, user: { username: string; pin: string }) {
  const application = startApplication(dataDirectory);
  for (const deadline = Date.now() + 60_000; Date.now() < deadline; await wait(100)) {
    const { page } = (await attachToWindow(path.join(dataDirectory, "window"))) ?? {};
    if (!page) continue;
    const pinField = page.locator(".pin input");
    await pinField.waitFor();
    await page.locator("form input").first().fill(user.username);
    await pinField.fill(user.pin);
    await pinField.press("Enter");
    await pinField.waitFor({ state: "detached" });
    await page.evaluate("location.hash = '/sales'");
    await page.getByText(/^SESSION /).waitFor();
    return { ...application, page };
  }
  application.kill("SIGKILL");
  throw new Error("The application opened no window");
}

export const logEvents = (logFolder: string): string[] =>
  readFileSync(path.join(logFolder, "orvela-pos.jsonl"), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line).event);
