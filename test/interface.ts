// The interface in a headless browser, connected to the service of this process. It needs no display.

import { type Browser, chromium, type Page } from "playwright-core";
import { table } from "../bridge/table.ts";
import { registerCatalogImageProtocol } from "../main/app/image-scheme.ts";
import { interfaceOrigin, pageLanguageFlag, unusedBrowserFeatures } from "../main/desktop/browser/browser.ts";
import { readInterfaceFile } from "../main/desktop/browser/interface-files.ts";
import { savedFileScript } from "../main/desktop/browser/page-script.ts";
import type { FakeDesktop } from "../main/desktop/fake-desktop.ts";
import { currentSystem } from "../main/desktop/system.ts";
import { type Answer, answerRequest } from "../main/runtime/dispatcher.ts";
import { buildInterfaceIfChanged, interfaceFolder } from "../scripts/build-interface.ts";

export interface WindowSize {
  width: number;
  height: number;
}

type AskService = (channel: string, payload: unknown) => Promise<Answer>;

interface InterfaceOptions {
  hasTouch?: boolean;
  /** Stands between the page and the service. */
  answer?: AskService;
}

// This list replaces the driver's own, so it repeats the two entries of that list which keep tests steady.
const disabledFeatures = [...unusedBrowserFeatures, "DestroyProfileOnBrowserClose", "PaintHolding"];

export async function openBrowser(): Promise<Browser> {
  const { findBrowser, browserFlags } = currentSystem();
  return chromium.launch({
    executablePath: findBrowser() ?? "",
    args: [...browserFlags, pageLanguageFlag, `--disable-features=${disabledFeatures}`],
  });
}

/** The service must be open: `openTestShop()`. */
export async function openInterface(
  browser: Browser,
  desktop: FakeDesktop,
  size: WindowSize = { width: 1440, height: 920 },
  { hasTouch = false, answer = (channel, payload) => answerRequest(channel, payload, 1) }: InterfaceOptions = {},
): Promise<Page> {
  // A test run builds before its first file, so that files running in parallel never do.
  if (!process.env.ORVELA_TEST_RUN_DIR) buildInterfaceIfChanged();
  const context = await browser.newContext({ viewport: size, hasTouch, locale: "fr", reducedMotion: "reduce" });
  const page = await context.newPage();
  await page.route(`${interfaceOrigin}/**`, async (route) => {
    const { status, headers, body } = await readInterfaceFile(interfaceFolder, route.request().url());
    await route.fulfill({ status, headers, body: Buffer.from(body) });
  });
  registerCatalogImageProtocol();
  await page.route("orvela-pos-image:**", async (route) => {
    const { status, headers, body } = await desktop.image(route.request().url());
    await route.fulfill({ status, headers, body: Buffer.from(body) });
  });
  page.on("download", async (download) => {
    const isWritten = (await download.failure()) === null;
    // The page may have closed meanwhile.
    await page.evaluate(savedFileScript({ address: download.url(), isWritten })).catch(() => {});
  });
  await page.exposeFunction("askService", answer);
  await page.addInitScript(installBridge, JSON.parse(JSON.stringify(table)));
  await page.goto(`${interfaceOrigin}/`);
  return page;
}

export interface Credentials {
  username: string;
  pin: string;
}

/** Fills in the sign-in page, in whatever language it has. */
export async function signInWithPin(page: Page, { username, pin }: Credentials): Promise<void> {
  const pinField = page.locator(".pin input");
  await pinField.waitFor();
  await page.locator("form input").first().fill(username);
  await pinField.fill(pin);
  await pinField.press("Enter");
  await pinField.waitFor({ state: "detached" });
}

/**
 * Types a code and Enter or Tab into whatever has the focus, as a barcode scanner does. The keys carry one time stamp,
 * so they count as scanned however slowly a busy machine delivers them.
 */
export const scanInto = (page: Page, code: string, end: "Enter" | "Tab" = "Enter") =>
  sendKeys(
    page,
    [...code, end].map((key) => [key, 0]),
  );

/** Each key comes this many milliseconds after the one before, by its time stamp. */
export async function sendKeys(page: Page, keys: readonly (readonly [key: string, pauseMs: number])[]): Promise<void> {
  const input = await page.context().newCDPSession(page);
  const durationMs = keys.reduce((sum, [, pauseMs]) => sum + pauseMs, 0);
  let timestamp = (Date.now() - durationMs) / 1000;
  const namedKeys: Record<string, object> = {
    Enter: { text: "\r" },
    Tab: { windowsVirtualKeyCode: 9 },
    Backspace: { windowsVirtualKeyCode: 8 },
  };
  // None waits for the one before: on a busy machine, a code would come so slowly that its first keys begin a search.
  const sent = keys.flatMap(([key, pauseMs]) => {
    timestamp += pauseMs / 1000;
    const details = { key, ...(namedKeys[key] ?? { text: key }), timestamp };
    return (["keyDown", "keyUp"] as const).map((type) => input.send("Input.dispatchKeyEvent", { type, ...details }));
  });
  await Promise.all(sent);
  await input.detach();
}

type Methods = Record<string, Record<string, { channel: string }>>;

/** Runs in the page, before its first script. */
function installBridge(table: Methods) {
  const { askService } = globalThis as unknown as { askService: AskService };
  const ask = (channel: string) => async (payload: unknown) => {
    const answer = await askService(channel, payload);
    if ("refusal" in answer) throw new Error(answer.refusal);
    return JSON.parse(answer.reply);
  };
  const groups = Object.entries(table).map(([group, methods]) => [
    group,
    Object.fromEntries(Object.entries(methods).map(([method, { channel }]) => [method, ask(channel)])),
  ]);
  const bridge = Object.fromEntries(groups);
  bridge.runtime.rendererReady = () => {};
  Object.assign(globalThis, { orvelaPOS: bridge });
}
