// Starts on an empty data directory and switches to the training profile, resets it and switches back, in the real window.
import { existsSync, readdirSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { eventually } from "../eventually.ts";
import { newDataDirectory } from "../setup.ts";
import { startDisplay } from "./display.ts";
import { attachToWindow, logEvents, startApplication } from "./running-application.ts";

const dataDirectory = newDataDirectory();
/** A restart may migrate and seed a new database. */
const restartTimeoutMs = 60_000;

/** Waits for the window to show this text. The process behind the window changes with the profile. */
const windowWith = (text: string): Promise<Page> =>
  eventually(async () => {
    // The attachment is made anew on each try, since a page from the process before a restart
    // can't show the window after it.
    const page = (await attachToWindow(path.join(dataDirectory, "window")))?.page;
    // The page may close while it is being asked. Such an error counts as not there yet, and the
    // wait goes on.
    const isThere = await page
      ?.getByText(text, { exact: true })
      .isVisible()
      .catch(() => false);
    return isThere && page;
  }, restartTimeoutMs) as Promise<Page>;

const modeOf = (page: Page) => page.evaluate("orvelaPOS.runtime.getMode().then(({ mode }) => mode)");
/**
 * Counts the times a main window was opened, as one of the two profiles has logged them. Both log
 * folders lie below the same data directory.
 */
const openings = (logs: string) =>
  logEvents(path.join(dataDirectory, logs)).filter((event) => event === "main_window.opened");

/**
 * Signs in as the cashier, with Enter in the PIN field and no digits typed here, and goes on to
 * the training page. The window must show the choice of users.
 */
async function openTrainingPage(page: Page) {
  await page.getByRole("button", { name: /^Caissier/ }).click();
  await page.locator(".pin input").press("Enter");
  await page.getByText("MODE FORMATION").click();
}

beforeAll(startDisplay);

// The test waits for a window four times, and each wait may take the full 60 seconds.
test("one window, two profiles", { timeout: 4 * restartTimeoutMs }, async () => {
  const first = startApplication(dataDirectory);
  const shop = await windowWith("Ouvrir la formation");
  expect(await modeOf(shop)).toBe("production");
  // A second start on the same directory ends by itself with code 0, and the first window goes on
  // as before.
  expect(await startApplication(dataDirectory).ended).toBe(0);
  expect(await modeOf(shop)).toBe("production");

  await shop.getByText("Ouvrir la formation").click();
  // The switch ends the process that was started here, so its window can't be used any more and is
  // looked up again.
  expect(await first.ended).toBe(0);
  const training = await windowWith("Retourner en production");
  expect(await modeOf(training)).toBe("training");
  expect(existsSync(path.join(dataDirectory, "training-profile", "data", "orvela-pos.db"))).toBe(true);

  // A reset of the training shop removes the day that was opened, and keeps the progress.
  await openTrainingPage(training);
  await training.getByText("Commencer", { exact: true }).first().click();
  await training.getByLabel("Espèces comptées").fill("100");
  await training.getByText("Confirmer l’ouverture").click();
  await training.getByText("Clôturer la journée").first().waitFor();
  await training.getByText("MODE FORMATION").click();
  await training.getByText("Réinitialiser la boutique école").click();
  await training.getByText("Réinitialiser", { exact: true }).click();
  const resetTraining = await windowWith("Accès rapide");
  await openTrainingPage(resetTraining);
  // Continuer in place of Commencer shows that the progress has outlived the reset.
  await resetTraining.getByText("Continuer", { exact: true }).click();
  await resetTraining.getByText("FORM-CAISSE-HIST-001").first().waitFor();
  expect(await resetTraining.getByText("Clôturer la journée").count()).toBe(0);

  await resetTraining.getByText("Retourner en production").click();
  const shopAgain = await windowWith("Ouvrir la formation");
  expect(await modeOf(shopAgain)).toBe("production");
  // Production has opened its window at the start and on the return, and not for the second start.
  // The training log holds one opening, although its window was waited for twice.
  expect([openings("logs"), openings("training-profile/logs")].map(({ length }) => length)).toEqual([2, 1]);
  // The folder for the switches must end up empty, with nothing left over from a finished one.
  await eventually(() => readdirSync(path.join(dataDirectory, ".runtime-transitions")).length === 0);

  await shopAgain.close();
  await eventually(() => logEvents(path.join(dataDirectory, "logs")).at(-1) === "application.stopping");
});
