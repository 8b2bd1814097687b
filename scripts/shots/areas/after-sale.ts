/*
 * Pictures the sales history, the customers and the returns. The acts for the history build on
 * each other: one filters for sales returned in part, the next opens such a sale, and the next
 * chooses goods in it to give back. The screens of a new return run that whole chain before their
 * own step, and need an open cash day for it.
 */
import type { Page } from "playwright-core";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { press, type Screen } from "../screen.ts";

const filters = "button[aria-expanded].secondary";
const tab = (position: number) => `aside .tabs button:nth-child(${position})`;

/** The list stands by name, so the first customer who owes something may be on another page. */
const ofDebtor =
  (...selectors: string[]) =>
  async (page: Page) => {
    // Only a customer who owes something has a .due element in the row.
    const debtor = "button.record:has(.due)";
    const isShown = () =>
      page
        .locator(debtor)
        .first()
        .waitFor({ timeout: 1000 })
        .then(
          () => true,
          () => false,
        );
    // Turns the page whenever no debtor appears within a second. It relies on the demonstration
    // data having one on this page or a later one.
    while (!(await isShown())) await press(".pager button:last-child")(page);
    await press(debtor, ...selectors)(page);
  };

async function findReturnedSales(page: Page) {
  await press(filters)(page);
  // The selects are found by position, counted from zero, so this is the first and the next line
  // takes the fourth. A new filter between them would shift these numbers.
  await page.locator(".filters select").nth(0).selectOption("ALL");
  await page.locator(".filters select").nth(3).selectOption("PARTIAL");
  await press(".filters .button:last-child")(page);
  await page.locator("tbody .below .warning").first().waitFor();
}

async function openReturnedSale(page: Page) {
  await findReturnedSales(page);
  await press("tbody tr:has(.below .warning)")(page);
  await page.locator("[data-column=refund]").first().waitFor();
}

async function chooseGoods(page: Page) {
  await openReturnedSale(page);
  // With :enabled, a line whose quantity cannot go up is passed over and the next one is taken.
  await press(".page-head button:has(.lucide-rotate-ccw)", ".stepper button:last-child:enabled")(page);
  await page.locator("tr.follows").waitFor();
}

const returning = (name: string, act?: Screen["act"]): Screen => ({
  name,
  path: "/sales/history",
  async arrange(shop) {
    // The screens share one shop, so the day may be open already from the one before.
    if (!(await shop.request("cashSessions:current", { token: shop.token }))) await openCashDay(shop);
  },
  async act(page) {
    await chooseGoods(page);
    await act?.(page);
  },
});

export const screens: readonly Screen[] = [
  { name: "history", path: "/sales/history", act: findReturnedSales },
  { name: "history-sale", path: "/sales/history", act: openReturnedSale },
  { name: "customers", path: "/customers" },
  { name: "customers-sales", path: "/customers", act: ofDebtor(tab(2)) },
  { name: "customers-credit", path: "/customers", act: ofDebtor(tab(5)) },
  { name: "customers-settlement", path: "/customers", act: ofDebtor(tab(5), "aside .section header button") },
  { name: "customers-edit", path: "/customers", act: press("aside footer .button", "[name=phone]") },
  { name: "returns", path: "/returns", act: press(filters) },
  { name: "returns-detail", path: "/returns", act: press(".record .actions button") },
  { name: "returns-cancel", path: "/returns", act: press(".record .actions .danger", ".modal textarea") },
  returning("returns-items"),
  returning(
    "returns-refund",
    press(".steps button:has(.lucide-plus):not(.only-icon)", ".field-rows li:last-child input"),
  ),
  returning("returns-confirmation", press(".steps textarea")),
];
