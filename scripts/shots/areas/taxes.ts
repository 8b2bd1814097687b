/*
 * Pictures the tax rates and categories, including two cases that prepare adds: a rate out of use
 * and a category without rates.
 */
import type { TestShop } from "../../../test/shop.ts";
import { press, type Screen } from "../screen.ts";

export const screens: readonly Screen[] = [
  { name: "taxes", path: "/taxes" },
  { name: "taxes-rates", path: "/taxes", act: press("tbody .actions button", "[name=rate-ratePercent]") },
  { name: "taxes-categories", path: "/taxes", act: press(".record button") },
  { name: "taxes-linked-rates", path: "/taxes", act: press("form .form-grid.two .check:last-child") },
];

/** A rate that is out of use, and a category without rates. */
export async function prepare(shop: TestShop, token: string): Promise<void> {
  // The rate is in hundredths of a percent: 150 is 1.5 %.
  const rate = { name: "Taxe communale", code: "COMMUNE", rateBps: 150 };
  const { id: rateId } = await shop.request("taxes:createRate", { token, rate });
  // A rate is created active, so taking it out of use is a second request, with the id from the
  // first.
  await shop.request("taxes:deactivateRate", { token, rateId });
  const category = { name: "Vivres exonérés", code: "VIVRES", description: "Produits de première nécessité" };
  await shop.request("taxes:createCategory", { token, category });
}
