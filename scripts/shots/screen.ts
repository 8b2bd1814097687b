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

export interface Area {
  /** Its file in areas/, which exports the rest. */
  name: string;
  screens: readonly Screen[];
  /** Adds what only these screens need to the demonstration shop, with the owner's token. It may return a stop. */
  prepare?: (shop: TestShop, token: string) => Promise<(() => Promise<void>) | undefined>;
}

export const screenshotFolder = path.join(import.meta.dirname, "..", "..", "build", "shots");

/** Clicks the selectors in order. */
export const press =
  (...selectors: string[]) =>
  async (page: Page) => {
    for (const selector of selectors) await page.locator(selector).first().click();
  };

const areasFolder = path.join(import.meta.dirname, "areas");

/** Gives the areas of these names, and the screens whose names begin with one of them; everything for no name. */
export async function loadAreas(names: readonly string[]): Promise<Area[]> {
  const areas = readdirSync(areasFolder).map((file) => loadArea(path.parse(file).name, names));
  return (await Promise.all(areas)).filter(({ screens }) => screens.length > 0);
}

export async function loadArea(name: string, names: readonly string[]): Promise<Area> {
  const area: Area = { name, ...(await import(pathToFileURL(path.join(areasFolder, `${name}.ts`)).href)) };
  if (names.length === 0 || names.includes(name)) return area;
  return { ...area, screens: area.screens.filter((screen) => names.some((start) => screen.name.startsWith(start))) };
}
