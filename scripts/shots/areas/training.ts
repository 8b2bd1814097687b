/*
 * Lists the training screens to photograph, each with the shop state it needs and the clicks that
 * lead to the picture. An arrange step works through shop requests, while an act step works on the
 * open page. The sign-in screen stands apart because it is shown signed out; the others get their
 * "training" state when the exported list is built.
 */
import type { Page } from "playwright-core";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { forgetTickets } from "../../../test/fixtures/till.ts";
import { scanInto } from "../../../test/interface.ts";
import { press, type Screen } from "../screen.ts";

/**
 * Can be repeated: tickets are forgotten on each call, but a cash day is opened only when no
 * session is current.
 */
const openDay: Screen["arrange"] = async (shop) => {
  await forgetTickets(shop);
  if (!(await shop.request("cashSessions:current", { token: shop.token }))) await openCashDay(shop, 10_000);
};

/** The first mission is accomplished and the second is not yet. */
const beginMissions: Screen["arrange"] = async (shop) => {
  // The order matters within each round: start, open the day, evaluate. The first round opens the
  // cash day between start and evaluation; the second finds it open and is evaluated without any
  // sale.
  for (const scenarioId of ["open-cash-exact", "cash-sale-change"] as const) {
    await shop.request("training:startScenario", { token: shop.token, scenarioId });
    await openDay(shop);
    await shop.request("training:evaluateScenario", { token: shop.token, scenarioId });
  }
};

async function takeCash(page: Page) {
  await scanInto(page, "FORM-CAFE");
  // The exact text match keeps a key such as "50" from being taken for "5".
  await press("aside [aria-haspopup=dialog]:enabled", 'aside .key:text-is("5")')(page);
}

async function completeSale(page: Page) {
  await takeCash(page);
  await page.keyboard.press("Enter");
  // Waits for the button to be enabled, then for the modal, so that the picture is not taken too
  // early.
  await press("aside footer .button:enabled")(page);
  await page.locator(".modal").waitFor();
}

const settingsTab = (position: number) => press(`nav .tabs button:nth-child(${position})`);

const signedIn: readonly Screen[] = [
  { name: "training", path: "/training", arrange: beginMissions },
  { name: "training-till", path: "/sales", arrange: openDay, act: takeCash },
  { name: "training-till-completed", path: "/sales", arrange: openDay, act: completeSale },
  { name: "training-receipt", path: "/settings", act: settingsTab(2) },
  { name: "training-devices", path: "/settings", act: settingsTab(3) },
  { name: "training-backup", path: "/backup", act: press(".page-head .button") },
];

export const screens: readonly Screen[] = [
  { name: "training-sign-in", when: "training, signed out", act: press("section .button") },
  ...signedIn.map((screen) => ({ ...screen, when: "training" as const })),
];
