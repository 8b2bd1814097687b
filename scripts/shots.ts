// `npm run shots`: pictures of every screen on demonstration data, in build/shots. It needs no display.
// npm run shots -- till settings --languages=fr,en,pt --sizes=1440x920,1366x728,1180x760
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { parseArgs } from "node:util";
import type { Page } from "playwright-core";
import { getDatabaseClient } from "../main/database/client.ts";
import { trainingAccounts } from "../shared/training/accounts.ts";
import { normalizeLanguageCode } from "../shared/translations/index.ts";
import { openBrowser, openInterface } from "../test/interface.ts";
import { openTestShop } from "../test/shop.ts";
import { fillShop } from "./fill-shop.ts";
import { shootReceipts } from "./shots/receipts.ts";
import { firstStart, type Screen, signedIn, signedOut, trainingSignedIn, trainingSignedOut } from "./shots/screens.ts";

const { values, positionals: wanted } = parseArgs({
  allowPositionals: true,
  options: {
    languages: { type: "string", default: "fr" },
    sizes: { type: "string", default: "1440x920" },
    "orvela-pos-training": { type: "boolean", default: false },
  },
});
const languages = values.languages.split(",").map(normalizeLanguageCode);
const sizes = values.sizes.split(",").map((size) => {
  const [width = 1440, height = 920] = size.split("x").map(Number);
  return { width, height };
});
const isTraining = values["orvela-pos-training"];
const folder = path.join(import.meta.dirname, "..", "build", "shots");
const isWanted = (name: string) => wanted.length === 0 || wanted.some((part) => name.startsWith(part));

mkdirSync(folder, { recursive: true });
if (!isTraining) console.log("Taking the pictures: all of them need about a minute...");
// The training profile runs in a process of its own, as it does in a shop.
const training = isTraining ? null : spawnTraining();

const shop = await openTestShop();
const browser = await openBrowser();
if (isTraining) {
  const { username, pin } = trainingAccounts.trainer;
  await shootAll(trainingSignedOut);
  await shootAll(trainingSignedIn, { username, pin });
} else {
  await shootAll(firstStart);
  const owner = { fullName: "Awa Kossou", username: "awa", password: "Grand marché 7", pin: "1357" };
  await shop.request("auth:completeInitialSetup", { ...owner, confirmPassword: owner.password });
  await fillShop();
  await shootAll(signedOut);
  await shootAll(signedIn, owner);
  if (isWanted("receipts")) await shootReceipts(folder);
}
await browser.close();
await shop.close();
rmSync(process.env.ORVELA_POS_DATA_DIR ?? "", { recursive: true, force: true });
if (training) {
  await training;
  console.log(`The pictures are in ${folder}`);
}

function spawnTraining() {
  const child = spawn(process.execPath, [import.meta.filename, ...process.argv.slice(2), "--orvela-pos-training"], {
    stdio: "inherit",
  });
  return once(child, "exit");
}

type User = { username: string; pin: string };

async function shootAll(screens: readonly Screen[], user?: User): Promise<void> {
  const chosen = screens.filter(({ name }) => isWanted(name));
  if (chosen.length === 0) return;
  for (const language of languages) {
    const settings = { displayLanguage: language, touchKeyboardEnabled: !user, touchKeyboardLayout: "AZERTY" } as const;
    getDatabaseClient().update("CompanySettings", {}, settings);
    const page = await openInterface(browser, shop.desktop);
    await page.evaluate((code) => localStorage.setItem("orvela-pos-display-language", code), language);
    await page.reload();
    for (const screen of chosen) await shoot(page, screen, language, user);
    await page.context().close();
  }
}

async function shoot(page: Page, { name, path = "/", act }: Screen, language: string, user?: User): Promise<void> {
  if (user && (await page.locator(".shell").count()) === 0) await signIn(page, user);
  await page.evaluate(`location.hash = "${path}"`);
  await standStill(page);
  await act?.(page);
  for (const size of sizes) {
    await page.setViewportSize(size);
    writeFileSync(`${folder}/${name}-${language}-${size.width}.png`, await standStill(page));
  }
  // The next screen begins anew.
  if (act) await page.reload();
}

async function signIn(page: Page, { username, pin }: User) {
  const [nameField, pinField] = [page.locator("form input").first(), page.locator(".pin input")];
  await nameField.fill(username);
  await pinField.fill(pin);
  await pinField.press("Enter");
  await page.locator(".shell").waitFor();
}

/** The picture of a page that has finished loading: it looks the same a moment later. */
async function standStill(page: Page): Promise<Buffer> {
  let picture = await page.screenshot();
  for (let attempt = 0; attempt < 30; attempt++) {
    await page.waitForTimeout(120);
    const next = await page.screenshot();
    if (next.equals(picture)) return next;
    picture = next;
  }
  return picture;
}
