// Starts on an empty data directory and switches to the training profile and back, in the real window.
import { existsSync, readdirSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { eventually } from "../eventually.ts";
import { startDisplay } from "./display.ts";
import { attachToWindow, logEvents, newDataDirectory, startApplication } from "./running-application.ts";

const dataDirectory = newDataDirectory();

/** Waits for the window to show this text. The process behind the window changes with the profile. */
const windowWith = (text: string): Promise<Page> =>
  eventually(async () => {
    const page = (await attachToWindow(path.join(dataDirectory, "window")))?.page;
    const isThere = await page
      ?.getByText(text, { exact: true })
      .isVisible()
      .catch(() => false);
    return isThere && page;
  }) as Promise<Page>;

const modeOf = (page: Page) => page.evaluate("orvelaPOS.runtime.getMode().then(({ mode }) => mode)");
const openings = (logs: string) =>
  logEvents(path.join(dataDirectory, logs)).filter((event) => event === "main_window.opened");

beforeAll(startDisplay);

test("one window, two profiles", async () => {
  const first = startApplication(dataDirectory);
  const shop = await windowWith("Ouvrir la formation");
  expect(await modeOf(shop)).toBe("production");
  expect(await startApplication(dataDirectory).ended).toBe(0);
  expect(await modeOf(shop)).toBe("production");

  await shop.getByText("Ouvrir la formation").click();
  expect(await first.ended).toBe(0);
  const training = await windowWith("Retourner en production");
  expect(await modeOf(training)).toBe("training");
  expect(existsSync(path.join(dataDirectory, "training-profile", "data", "orvela-pos.db"))).toBe(true);

  await training.getByText("Retourner en production").click();
  const shopAgain = await windowWith("Ouvrir la formation");
  expect(await modeOf(shopAgain)).toBe("production");
  expect([openings("logs"), openings("training-profile/logs")].map(({ length }) => length)).toEqual([2, 1]);
  await eventually(() => readdirSync(path.join(dataDirectory, ".runtime-transitions")).length === 0);

  await shopAgain.close();
  await eventually(() => logEvents(path.join(dataDirectory, "logs")).at(-1) === "application.stopping");
});
