// What a cashier waits for, in the real window: from a key's own time stamp to the frame that shows its result.
import type { Page } from "playwright-core";
import { disconnectDatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { getRuntimeRoot } from "../../main/runtime/profile.ts";
import { giveRootCredentials, pin } from "../../test/fixtures/users.ts";
import { startDisplay } from "../../test/window/display.ts";
import { startAtTill } from "../../test/window/running-application.ts";
import { buildInterfaceIfChanged } from "../build-interface.ts";
import { median, type Report } from "../measure.ts";

export const size = { products: 100_000, customers: 500, sales: 3000 };

const rounds = 15;

/**
 * The codes are read and the database is closed before the application starts on the same data.
 * Each round is a whole sale, since payMs ends by opening a new one and the next ticket must begin
 * empty.
 */
export async function measure(report: Report): Promise<void> {
  buildInterfaceIfChanged();
  const { username } = giveRootCredentials();
  const codes = stockedBarcodes(150 + rounds);
  await disconnectDatabaseClient();
  const stopDisplay = await startDisplay();
  const { page, kill, ended } = await startAtTill(getRuntimeRoot(), { username, pin });
  try {
    await openTheDay(page);
    const [scansMs, paymentsMs]: [number[], number[]] = [[], []];
    for (let round = 0; round < rounds; round++) {
      // The window of codes moves on by one each round: 0 to 5 first, 14 to 19 at the end. Only
      // the sixth scan is kept, the one that meets a ticket of 5 lines.
      scansMs.push((await scanTicket(page, codes.slice(round, round + 6))).at(-1) ?? 0);
      paymentsMs.push(await payMs(page));
    }
    // The long ticket takes all 165 codes. The first 150 only build it up; the last 15 are the
    // figures. It is never paid.
    const longScansMs = (await scanTicket(page, codes)).slice(150);
    const figure = (times: number[], aimMs: number) =>
      `${median(times).toFixed(0)} ms, slowest ${Math.max(...times).toFixed(0)} ms (aim: below ${aimMs} ms)`;
    report("Scan to the line on the screen, ticket of 5 lines", figure(scansMs, 50));
    report("Scan to the line on the screen, ticket of 150 lines", figure(longScansMs, 50));
    report("Pay to the change on the screen, no printer", figure(paymentsMs, 150));
  } finally {
    // The application has to be gone before its display is taken away.
    kill("SIGTERM");
    await ended;
    stopDisplay();
  }
}

/**
 * Picks the codes evenly across the matching products: with 100,000 of them and 165 codes the step
 * is 606, so indexes 0, 606, 1,212 and so on. At least as many products as codes must match, or
 * the step is 0 and one code repeats. A code is sold in six of the rounds at most, well within the
 * stock asked for.
 */
function stockedBarcodes(count: number): string[] {
  const stocked = { active: true, hasVariants: false, barcode: is({ not: null }), stockQuantity: is({ gte: rounds }) };
  const products = getDatabaseClient().many("Product", stocked);
  const step = Math.floor(products.length / count);
  return Array.from({ length: count }, (_, index) => products[index * step]?.barcode ?? "");
}

async function openTheDay(page: Page): Promise<void> {
  // isVisible answers at once without waiting, so this only notices a day that is already shown as
  // open.
  if (await page.getByText("SESSION ACTIVE").isVisible()) return;
  await page.getByLabel("Note", { exact: true }).fill("Mesure");
  await page.getByRole("button", { name: "Ouvrir la journée" }).click();
  await page.getByText("SESSION ACTIVE").waitFor();
}

/** The time of each scan. A short rest between them lets the quote and the autosave run, as a cashier's hand does. */
async function scanTicket(page: Page, codes: readonly string[]): Promise<number[]> {
  await page.getByText("Scanner prêt").waitFor();
  const timesMs: number[] = [];
  for (const [index, code] of codes.entries()) {
    // Typed keys would arrive with pauses on a busy machine, and no longer count as one scan.
    await page.keyboard.insertText(code);
    // Rows count from 1, so the scan at index 0 waits for row 1. This needs a ticket that starts
    // empty and codes of different products, each of which adds a row.
    timesMs.push(await keyToScreenMs(page, "Enter", `tbody tr:nth-child(${index + 1})`));
    await page.waitForTimeout(300);
  }
  return timesMs;
}

/**
 * Only F9 is timed, up to the change on the screen. The entry of the cash and the rest after it
 * come before the clock, the new sale after it.
 */
async function payMs(page: Page): Promise<number> {
  const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click();
  await press("Cash");
  await page.getByLabel("Montant reçu", { exact: true }).fill("900000");
  await press("Confirmer le montant reçu");
  await page.waitForTimeout(300);
  const elapsedMs = await keyToScreenMs(page, "F9", "#change-due");
  await press("Nouvelle vente");
  return elapsedMs;
}

/** A task that is started from an animation frame runs just after that frame has been painted. */
async function keyToScreenMs(page: Page, key: string, selector: string): Promise<number> {
  // The listeners must be in place before the key is pressed. The void keeps evaluate from waiting
  // for the promise, which could not settle before that key. The selector must match nothing yet:
  // the observer reacts to added or removed nodes and takes the first match as the result. The
  // event's time stamp and performance.now() share one origin, so their difference leaves out the
  // trip between this process and the browser.
  await page.evaluate(`void (window.measured = new Promise((resolve) => {
    let pressedAt;
    addEventListener("keydown", (event) => { pressedAt = event.timeStamp; }, { capture: true, once: true });
    new MutationObserver((_, observer) => {
      if (!document.querySelector(${JSON.stringify(selector)})) return;
      observer.disconnect();
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - pressedAt)));
    }).observe(document.body, { childList: true, subtree: true });
  }))`);
  await page.keyboard.press(key);
  // Here the promise is returned to evaluate, which waits for it and hands back the milliseconds.
  return page.evaluate<number>("window.measured");
}
