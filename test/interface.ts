// The built interface in a headless browser, asking a test's own service: every page without a display.
import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { table } from "../bridge/table.ts";
import type { PlayedDesktop } from "../main/desktop/played-desktop.ts";
import { answerRequest } from "../main/runtime/dispatcher.ts";
import { registerCatalogImageProtocol } from "../main/runtime/image-scheme.ts";
import { buildInterfaceIfChanged } from "../scripts/build-interface.ts";

const origin = "https://orvela-pos.local";
const built = join(import.meta.dirname, "..", "build", "interface");
const contentTypes: Record<string, string> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
  ".png": "image/png",
  ".svg": "image/svg+xml",
};

export async function openBrowser(): Promise<Browser> {
  buildInterfaceIfChanged();
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  return chromium.launch({ executablePath: "/usr/lib/chromium/chromium", args: asRoot });
}

/** The service must be open: `openTestShop()`. */
export async function openInterface(
  browser: Browser,
  desktop: PlayedDesktop,
  size = { width: 1440, height: 920 },
): Promise<Page> {
  const context = await browser.newContext({ viewport: size, locale: "fr", reducedMotion: "reduce" });
  const page = await context.newPage();
  await page.route(`${origin}/**`, async (route) => {
    const { pathname } = new URL(route.request().url());
    const file = join(built, pathname === "/" ? "index.html" : pathname);
    await route.fulfill({ body: await readFile(file), contentType: contentTypes[extname(file)] });
  });
  registerCatalogImageProtocol();
  await page.route("orvela-pos-image:**", async (route) => {
    const { status, headers, body } = await desktop.image(route.request().url());
    await route.fulfill({ status, headers, body: Buffer.from(body) });
  });
  await page.exposeFunction("askService", (channel: string, payload: unknown) => answerRequest(channel, payload, 1));
  await page.addInitScript(installBridge, JSON.parse(JSON.stringify(table)));
  await page.goto(`${origin}/`);
  return page;
}

type Methods = Record<string, Record<string, { channel: string }>>;

/** Runs in the page, before its first script. */
function installBridge(table: Methods) {
  const { askService } = globalThis as unknown as {
    askService: (channel: string, payload: unknown) => Promise<{ reply: string } | { refusal: string }>;
  };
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
