// The interface in a headless browser, asking a test's own service: every page without a display.
import path from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { build } from "vite";
import { table } from "../bridge/table.ts";
import { registerCatalogImageProtocol } from "../main/app/image-scheme.ts";
import type { FakeDesktop } from "../main/desktop/fake-desktop.ts";
import { currentSystem } from "../main/desktop/system.ts";
import { answerRequest } from "../main/runtime/dispatcher.ts";

const origin = "https://orvela-pos.local";
const configFile = path.join(import.meta.dirname, "..", "vite.config.ts");
const contentTypes: Record<string, string> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
  ".png": "image/png",
  ".svg": "image/svg+xml",
};

export async function openBrowser(): Promise<Browser> {
  const { findBrowser, browserFlags } = currentSystem();
  return chromium.launch({ executablePath: findBrowser() ?? "", args: [...browserFlags] });
}

/** The service must be open: `openTestShop()`. */
export async function openInterface(
  browser: Browser,
  desktop: FakeDesktop,
  size = { width: 1440, height: 920 },
): Promise<Page> {
  builtFiles ??= buildInMemory();
  const files = await builtFiles;
  const context = await browser.newContext({ viewport: size, locale: "fr", reducedMotion: "reduce" });
  const page = await context.newPage();
  await page.route(`${origin}/**`, async (route) => {
    const { pathname } = new URL(route.request().url());
    const name = pathname === "/" ? "index.html" : pathname.slice(1);
    const content = files.get(name);
    if (content === undefined) return route.fulfill({ status: 404 });
    await route.fulfill({ body: Buffer.from(content), contentType: contentTypes[path.extname(name)] });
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

let builtFiles: ReturnType<typeof buildInMemory> | undefined;

/** Neither needs a finished build nor disturbs one that is running. */
async function buildInMemory(): Promise<Map<string, string | Uint8Array>> {
  const result = await build({ configFile, logLevel: "error", build: { write: false } });
  const outputs = [result].flat().flatMap((built) => ("output" in built ? built.output : []));
  return new Map(outputs.map((file) => [file.fileName, file.type === "chunk" ? file.code : file.source]));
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
