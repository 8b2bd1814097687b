/*
 * Pictures the labels page empty, with one product chosen and with several in the queue.
 */
import type { Page } from "playwright-core";
import { press, type Screen } from "../screen.ts";

const choice = "[name=label-choice]";

async function queueSeveral(page: Page) {
  await press("[role=switch]", choice)(page);
  await page.locator("[type=search]").fill("sandales");
  // The search is typed in small letters, but this match on the label needs the capital S.
  await page.locator(`${choice}[aria-label*=Sandales]`).first().click();
}

export const screens: readonly Screen[] = [
  { name: "labels", path: "/labels" },
  { name: "labels-preview", path: "/labels", act: press(choice) },
  { name: "labels-queue", path: "/labels", act: queueSeveral },
];
