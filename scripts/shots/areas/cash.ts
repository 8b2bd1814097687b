/*
 * Pictures the cash day, the operations on the drawer at the till and the control of past days.
 * The screens share one shop: the first closes the day, and those after it open it again through
 * their arrange functions. These check what is there before they add anything, so they can run
 * before each screen and in each language.
 */
import type { Page } from "playwright-core";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { press, type Screen } from "../screen.ts";

const withOpenDay: Screen["arrange"] = async (shop) => {
  // The amount is in cents: 123_450_000 stands for 1,234,500. A day that is open already keeps the
  // amount it has.
  if (!(await shop.request("cashSessions:current", { token: shop.token }))) await openCashDay(shop, 123_450_000);
};

const withOperations: Screen["arrange"] = async (shop) => {
  await withOpenDay(shop);
  const { token } = shop;
  // Two operations or more mean that an earlier screen has added this pair. Without this check the
  // deposit of 1,250,000 and the expense of 7,500 would pile up with every picture.
  if ((await shop.request("cashOperations:listCurrentSession", { token })).operations.length > 1) return;
  for (const operation of [
    { type: "DEPOSIT", amountCents: 125_000_000, reason: "Apport de la banque", note: "Billets de 1 000" },
    { type: "EXPENSE", amountCents: 750_000, reason: "Sachets et rouleaux de papier" },
  ] as const) {
    await shop.request("cashOperations:create", { token, operation });
  }
};

const operations = "[aria-controls=cash-operations-panel]";
const kind = (position: number) => `#cash-operations-panel button[aria-pressed]:nth-child(${position})`;

async function prepareWithdrawal(page: Page) {
  await press(operations, kind(1))(page);
  await page.locator("[name=amount]").fill("1200000");
  await page.locator("[name=reason]").fill("Versement à la banque");
  // The act ends in the field for the manager's PIN without filling it, so the withdrawal stays at
  // that step.
  await press("#cash-operations-panel form .button.primary", "[name=managerPin]")(page);
}

async function countDrawer(page: Page) {
  await page.locator("form textarea").fill("Monnaie rendue en trop.");
  // This is 500 less than the 1,234,500 with which withOpenDay opens a day, and the note above
  // gives a reason for a difference.
  await page.locator("form input").fill("1 234 000");
  await press("form input")(page);
}

async function confirmClosing(page: Page) {
  await countDrawer(page);
  await press("form .button.danger")(page);
}

async function showLastMonth(page: Page) {
  await press("form button[aria-expanded]")(page);
  await page.locator(".filters select").first().selectOption("LAST_30");
  await press(".filters .button:last-child")(page);
}

/**
 * The operations panel is part of the sales page, so these screens share its path and need a day
 * that is open.
 */
const atTill = { path: "/sales", arrange: withOperations };

export const screens: readonly Screen[] = [
  { name: "cash-day-opening", path: "/cash", arrange: closeCashDay },
  { name: "cash-day", path: "/cash", arrange: withOperations, act: countDrawer },
  { name: "cash-day-confirmation", path: "/cash", arrange: withOpenDay, act: confirmClosing },
  { name: "cash-operations", ...atTill, act: press(operations, kind(1), "[name=amount]") },
  { name: "cash-correction", ...atTill, act: press(operations, kind(4)) },
  { name: "cash-withdrawal", ...atTill, act: prepareWithdrawal },
  { name: "cash-drawer", ...atTill, act: press(`${operations} + button`, "[name=userPin]") },
  { name: "cash-control", path: "/cash-control", arrange: withOperations, act: showLastMonth },
  { name: "cash-control-drawer", path: "/cash-control", act: press(".tabs button:nth-child(2)") },
  { name: "cash-control-detail", path: "/cash-control", arrange: withOperations, act: press("tbody tr[tabindex]") },
];
