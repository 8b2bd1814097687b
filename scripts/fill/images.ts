/*
 * Gives the first products of the store a picture chosen by the beginning of their name. The
 * picture is copied into the product image directory under the product's id, and its relative path
 * is then saved in the product's row.
 */
import { copyFileSync, mkdirSync } from "node:fs";
import path from "node:path";
import { getDatabaseClient } from "../../main/database/client.ts";
import { getProductImageDirectory } from "../../main/runtime/profile.ts";
import type { Filling } from "./filling.ts";

/**
 * The first match wins, so the order counts: "eau de javel" must be tried before the plain "eau",
 * or bleach would be shown as water.
 */
const looks: readonly (readonly [image: string, wares: RegExp])[] = [
  ["bread", /^(pain|brioche|croissant|biscuits)/i],
  ["egg", /^œufs/i],
  ["soap", /^(savon|beurre)/i],
  ["bottle", /^(huile|sirop|shampooing|liquide|eau de javel|miel)/i],
  ["water", /^(eau|jus|limonade|cola|boisson)/i],
  ["can", /^(lait|concentré|sardines|thon|café|yaourt|insecticide)/i],
  ["bag", /^(riz|farine|gari|sucre|sel|spaghetti|macaroni|haricots|lessive|pâte)/i],
];
const photographed = 200;

/** Each product gets its own file, because replacing an image deletes the old file. */
export function fillImages({ store }: Filling): void {
  const db = getDatabaseClient();
  mkdirSync(getProductImageDirectory(), { recursive: true });
  const where = { storeId: store.id, kind: "PRODUCT" } as const;
  for (const { id, name } of db.many("Product", where, { orderBy: { id: "asc" }, take: photographed })) {
    // A name that matches no pattern falls back to the box.
    const [image = "box"] = looks.find(([, wares]) => wares.test(name)) ?? [];
    const file = path.join(getProductImageDirectory(), `product-${id}.png`);
    copyFileSync(path.join(import.meta.dirname, "images", `${image}.png`), file);
    db.update(
      "Product",
      { id },
      { imagePath: path.join(path.basename(getProductImageDirectory()), path.basename(file)) },
    );
  }
}
