// Takes the screenshots of one area, in a shop of its own: node scripts/shots/area.ts AREA, then what `npm run shots` got.
import { writeFileSync } from "node:fs";
import { parseArgs } from "node:util";
import type { Page } from "playwright-core";
import { getDatabaseClient } from "../../main/database/client.ts";
import { type Answer, answerRequest } from "../../main/runtime/dispatcher.ts";
import { trainingAccounts } from "../../shared/training/accounts.ts";
import { normalizeLanguageCode } from "../../shared/translations/index.ts";
import { openBrowser, openInterface, signInWithPin } from "../../test/interface.ts";
import { openTestShop } from "../../test/shop.ts";
import { fillShop } from "../fill-shop.ts";
import { loadArea, type Screen, screenshotFolder } from "./screen.ts";

/**
 * The first positional is the area and the others go to loadArea as the wanted names. parseArgs is
 * strict by default and throws on an unknown option, so a new option for `npm run shots` has to be
 * declared here too, as is the training flag that the parent process adds.
 */
const {
  values,
  positionals: [areaName = "", ...wanted],
} = parseArgs({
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
/**
 * An explicit --sizes wins over --touch. A part that is left out gets its default: "1180" alone
 * becomes 1180 x 920.
 */
const sizes = (values.sizes ?? (values.touch ? "1366x728" : "1440x920")).split(",").map((size) => {
  const [width = 1440, height = 920] = size.split("x").map(Number);
  return { width, height };
});
const area = await loadArea(areaName, wanted);
/**
 * The number of requests that the page has sent and the service has not yet finished.
 * stableScreenshot accepts no picture while it is above zero.
 */
let unanswered = 0;

const shop = await openTestShop();
const browser = await openBrowser();
if (values["orvela-pos-training"]) {
  const { username, pin } = trainingAccounts.trainer;
  await shootAll("training, signed out");
  await shootAll("training", { username, pin });
} else {
  // The order follows the life of a shop: these screens exist only until completeInitialSetup has
  // created the owner.
  await shootAll("first start");
  const owner = { fullName: "Awa Kossou", username: "awa", password: "Grand marché 7", pin: "1357" };
  await shop.request("auth:completeInitialSetup", { ...owner, confirmPassword: owner.password });
  await fillShop(values.products ? { products: Number(values.products) } : {});
  await shootAll("signed out");
  const { token } = await shop.request("auth:loginWithPin", { username: owner.username, pin: owner.pin });
  // An area may return a function from prepare, which runs once its pictures are taken, as the
  // cloud area does to stop its server.
  const stop = await area.prepare?.(shop, token);
  await shootAll(undefined, owner);
  await stop?.();
}
await browser.close();
await shop.close();

async function answer(channel: string, payload: unknown): Promise<Answer> {
  unanswered++;
  try {
    return await answerRequest(channel, payload, 1);
  } finally {
    // Counts down after a failed request too. Otherwise the count would stay above zero and each
    // later picture would use up all its attempts.
    unanswered--;
  }
}

type User = { username: string; pin: string };

async function shootAll(when: Screen["when"], user?: User): Promise<void> {
  // Without a moment, this picks the screens that have no `when`: those of a signed-in user.
  const chosen = area.screens.filter((screen) => screen.when === when);
  if (chosen.length === 0) return;
  for (const language of languages) {
    const settings = {
      displayLanguage: language,
      touchKeyboardEnabled: values.touch || !user,
      touchKeyboardLayout: "AZERTY",
    } as const;
    getDatabaseClient().update("CompanySettings", {}, settings);
    const page = await openInterface(browser, shop.desktop, undefined, { answer });
    await page.evaluate((code) => localStorage.setItem("orvela-pos-display-language", code), language);
    await page.reload();
    for (const screen of chosen) await shoot(page, screen, language, user);
    await page.context().close();
  }
}

async function shoot(page: Page, screen: Screen, language: string, user?: User): Promise<void> {
  const { name, path = "/", arrange, act } = screen;
  // This runs again for each language in the same shop, so an arrange must cope with what an
  // earlier run left behind.
  if (arrange && user) {
    // A user has one session at a time, so the page signs in again afterwards.
    const { token } = await shop.request("auth:loginWithPin", { username: user.username, pin: user.pin });
    await arrange({ request: shop.request, token });
    await page.reload();
  }
  if (sizes[0]) await page.setViewportSize(sizes[0]);
  // The frame is there only after signing in, so a page that is still signed in from the screen
  // before skips this.
  if (user && (await page.locator("[data-frame]").count()) === 0) await signIn(page, user);
  await page.evaluate(`location.hash = "${path}"`);
  if (act) {
    // The page must have finished loading before an act looks for its elements.
    await stableScreenshot(page);
    await act(page);
  }
  // The act ran once, and the same state is then resized. The width tells the files apart, as in
  // till-cash-fr-1366.png.
  for (const size of sizes) {
    await page.setViewportSize(size);
    writeFileSync(`${screenshotFolder}/${name}-${language}-${size.width}.png`, await stableScreenshot(page));
  }
  // Reload so that the next screen starts from a clean state.
  if (act) await page.reload();
}

async function signIn(page: Page, user: User) {
  await signInWithPin(page, user);
  await page.locator("[data-frame]").waitFor();
}

/** Takes screenshots until the service has answered and two in a row are identical: the page has finished loading. */
async function stableScreenshot(page: Page): Promise<Buffer> {
  let screenshot = await page.screenshot();
  // A page that never stands still gives up after 100 rounds of 120 ms, at least 12 seconds, and
  // its last picture is used.
  for (let attempt = 0; attempt < 100; attempt++) {
    // Read before the pause, so that an answer arriving during it still gets another round to be
    // drawn.
    const hasAnswers = unanswered === 0;
    await page.waitForTimeout(120);
    const next = await page.screenshot();
    if (hasAnswers && next.equals(screenshot)) return next;
    screenshot = next;
  }
  return screenshot;
}
