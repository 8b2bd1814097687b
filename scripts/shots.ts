// `npm run shots`: screenshots of every screen on demonstration data in F CFA, in build/shots. It needs no display.
// npm run shots -- products --touch    one area as a till shows it: 1366 x 728, with the touch keyboard
// npm run shots -- till sign-in-pin --languages=fr,en,pt --sizes=1440x920,1180x760 --products=5000
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { parseArgs } from "node:util";
import type { Page } from "playwright-core";
import { getDatabaseClient } from "../main/database/client.ts";
import { trainingAccounts } from "../shared/training/accounts.ts";
import { normalizeLanguageCode } from "../shared/translations/index.ts";
import { openBrowser, openInterface, signInWithPin } from "../test/interface.ts";
import { openTestShop } from "../test/shop.ts";
import { buildInterfaceIfChanged } from "./build-interface.ts";
import { fillShop } from "./fill-shop.ts";
import { shootReceipts } from "./shots/receipts.ts";
import { loadAreas, type Screen } from "./shots/screen.ts";

const { values, positionals: wanted } = parseArgs({
  allowPositionals: true,
  options: {
    languages: { type: "string", default: "fr" },
    sizes: { type: "string" },
    touch: { type: "boolean", default: false },
    products: { type: "string" },
    "orvela-pos-training": { type: "boolean", default: false },
  },
});
const languages = values.languages.split(",").map(normalizeLanguageCode);
const sizes = (values.sizes ?? (values.touch ? "1366x728" : "1440x920")).split(",").map((size) => {
  const [width = 1440, height = 920] = size.split("x").map(Number);
  return { width, height };
});
const isTraining = values["orvela-pos-training"];
const folder = path.join(import.meta.dirname, "..", "build", "shots");
const areas = await loadAreas(wanted);
const screens = areas.flatMap((area) => area.screens);

buildInterfaceIfChanged();
mkdirSync(folder, { recursive: true });
if (!isTraining) console.log("Taking the pictures: all of them need about a minute...");
// The training profile runs in a process of its own, as it does in a shop.
const training = !isTraining && screens.some(({ when }) => when?.startsWith("training")) ? spawnTraining() : null;

const shop = await openTestShop();
const browser = await openBrowser();
if (isTraining) {
  const { username, pin } = trainingAccounts.trainer;
  await shootAll("training, signed out");
  await shootAll("training", { username, pin });
} else {
  await shootAll("first start");
  const owner = { fullName: "Awa Kossou", username: "awa", password: "Grand marché 7", pin: "1357" };
  await shop.request("auth:completeInitialSetup", { ...owner, confirmPassword: owner.password });
  await fillShop(values.products ? { products: Number(values.products) } : {});
  await shootAll("signed out");
  const { token } = await shop.request("auth:loginWithPin", { username: owner.username, pin: owner.pin });
  const stops = [];
  for (const area of areas) stops.push(await area.prepare?.(shop, token));
  await shootAll(undefined, owner);
  for (const stop of stops) await stop?.();
  if (wanted.length === 0 || wanted.includes("receipts")) await shootReceipts(folder);
}
await browser.close();
await shop.close();
rmSync(process.env.ORVELA_POS_DATA_DIR ?? "", { recursive: true, force: true });
await training;
if (!values["orvela-pos-training"]) console.log(`The pictures are in ${folder}`);

function spawnTraining() {
  const child = spawn(process.execPath, [import.meta.filename, ...process.argv.slice(2), "--orvela-pos-training"], {
    stdio: "inherit",
  });
  return once(child, "exit");
}

type User = { username: string; pin: string };

async function shootAll(when: Screen["when"], user?: User): Promise<void> {
  const chosen = screens.filter((screen) => screen.when === when);
  if (chosen.length === 0) return;
  for (const language of languages) {
    const settings = {
      displayLanguage: language,
      touchKeyboardEnabled: values.touch || !user,
      touchKeyboardLayout: "AZERTY",
    } as const;
    getDatabaseClient().update("CompanySettings", {}, settings);
    const page = await openInterface(browser, shop.desktop);
    await page.evaluate((code) => localStorage.setItem("orvela-pos-display-language", code), language);
    await page.reload();
    for (const screen of chosen) await shoot(page, screen, language, user);
    await page.context().close();
  }
}

async function shoot(page: Page, screen: Screen, language: string, user?: User): Promise<void> {
  const { name, path = "/", arrange, act } = screen;
  if (arrange && user) {
    // A user has one session at a time, so the page signs in again afterwards.
    const { token } = await shop.request("auth:loginWithPin", { username: user.username, pin: user.pin });
    await arrange({ request: shop.request, token });
    await page.reload();
  }
  if (sizes[0]) await page.setViewportSize(sizes[0]);
  if (user && (await page.locator("[data-frame]").count()) === 0) await signIn(page, user);
  await page.evaluate(`location.hash = "${path}"`);
  await stableScreenshot(page);
  await act?.(page);
  for (const size of sizes) {
    await page.setViewportSize(size);
    writeFileSync(`${folder}/${name}-${language}-${size.width}.png`, await stableScreenshot(page));
  }
  // Reload so that the next screen starts from a clean state.
  if (act) await page.reload();
}

async function signIn(page: Page, user: User) {
  await signInWithPin(page, user);
  await page.locator("[data-frame]").waitFor();
}

/** Takes screenshots until two in a row are identical, which means that the page has finished loading. */
async function stableScreenshot(page: Page): Promise<Buffer> {
  let screenshot = await page.screenshot();
  for (let attempt = 0; attempt < 30; attempt++) {
    await page.waitForTimeout(120);
    const next = await page.screenshot();
    if (next.equals(screenshot)) return next;
    screenshot = next;
  }
  return screenshot;
}
