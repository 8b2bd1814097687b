/*
 * Pictures promotions, special prices, campaigns and coupon codes, all tabs of one page. Rows are
 * found by the names that the demonstration data gives them, and their buttons by position. Most
 * acts only open something, but generateCampaign creates coupons that stay in the shop, which is
 * why its screen comes last.
 */
import type { Page } from "playwright-core";
import { press, type Screen } from "../screen.ts";

const tab = (position: number) => `.tabs button:nth-child(${position})`;
/**
 * Positions start at 1, so 2 is the second button of the row that contains the name.
 */
const rowAction = (name: string, position: number) => `tr:has-text("${name}") .actions button:nth-child(${position})`;
const editMilk = rowAction("Semaine du lait", 2);

async function showEveryStatus(page: Page) {
  await press("main button[aria-expanded]")(page);
  await page.locator(".filters select").first().selectOption("ALL");
}

async function searchTargets(page: Page) {
  await press(editMilk, ".modal input[type=search]")(page);
  await page.locator(".modal input[type=search]").fill("lait");
  // The list is busy while it searches. Without this wait, the picture could show the targets from
  // before the search.
  await page.locator(".modal [aria-busy=false] label.record").first().waitFor();
}

async function generateCampaign(page: Page) {
  await press(rowAction("Bienvenue au quartier", 4))(page);
  await page.locator("[name=campaign-name]").fill("Fête du quartier");
  await page.locator("[name=campaign-quantity]").fill("250");
  // A date this far off keeps the coupons from expiring, whenever the pictures are taken.
  await page.locator("[name=campaign-expiresAt]").fill("2099-12-31T20:00");
  await press(".modal footer button:last-child")(page);
  // Matches only buttons without text, and nth counts from zero: the 201st must be there, which a
  // campaign of 250 coupons provides once its list has been drawn.
  await page.locator("tbody .actions button", { hasNotText: /./ }).nth(200).waitFor();
}

async function showGeneratedCoupons(page: Page) {
  await generateCampaign(page);
  await press(".split .section header button")(page);
}

const path = "/promotions";

export const screens: readonly Screen[] = [
  { name: "promotions", path, act: showEveryStatus },
  { name: "promotions-form", path, act: press(editMilk, "[name=discountValue]") },
  { name: "promotions-form-targets", path, act: searchTargets },
  { name: "promotions-targets", path, act: press(rowAction("Boissons des fêtes", 1)) },
  { name: "promotions-pause", path, act: press(rowAction("Semaine du lait", 3)) },
  { name: "promotions-prices", path, act: press(tab(2)) },
  { name: "promotions-campaigns", path, act: press(tab(3)) },
  { name: "promotions-campaign-form", path, act: press(rowAction("Bienvenue au quartier", 4)) },
  { name: "promotions-codes", path, act: press(tab(4)) },
  { name: "promotions-coupons", path, act: showGeneratedCoupons },
];
