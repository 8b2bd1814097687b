// What `npm run shots` takes screenshots of. Each file in areas/ is one area, and is found by itself.
import { readdirSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import type { TestShop } from "../../test/shop.ts";

export interface Screen {
  name: string;
  path?: string;
  /** Without it, the owner is signed in to the demonstration shop. */
  when?: "first start" | "signed out" | "training, signed out" | "training";
  /** Puts the shop into the state that this screen needs, as the signed-in user. */
  arrange?: (shop: Pick<TestShop, "request" | "token">) => Promise<unknown>;
  /** What somebody does there before the screenshot is taken. */
  act?: (page: Page) => Promise<void>;
}

/** What a file in areas/ exports. */
export interface Area {
  screens: readonly Screen[];
  /** Adds what only these screens need to the demonstration shop, with the owner's token. It may return a stop. */
  prepare?: (shop: TestShop, token: string) => Promise<(() => Promise<void>) | undefined>;
}

/** Clicks the selectors in order. */
export const press =
  (...selectors: string[]) =>
  async (page: Page) => {
    for (const selector of selectors) await page.locator(selector).first().click();
  };

/** The areas of these names, and the screens whose names begin with one of them; everything for no name. */
export async function loadAreas(names: readonly string[]): Promise<Area[]> {
  const folder = path.join(import.meta.dirname, "areas");
  const areas = readdirSync(folder).map(async (file) => {
    const area: Area = await import(pathToFileURL(path.join(folder, file)).href);
    if (names.length === 0 || names.includes(path.parse(file).name)) return area;
    return { ...area, screens: area.screens.filter(({ name }) => names.some((start) => name.startsWith(start))) };
  });
  return (await Promise.all(areas)).filter(({ screens }) => screens.length > 0);
}
