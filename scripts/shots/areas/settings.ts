/*
 * Pictures the sections of the settings and the backup page. Sections are reached by the position
 * of their tab, so a new tab in between shifts the numbers in the list. Some acts change a field
 * and press the last button of the action bar, and the reload after each act clears what is only
 * on the page.
 */
import type { Page } from "playwright-core";
import { resetPrinters } from "../../../test/fixtures/printers.ts";
import type { TestShop } from "../../../test/shop.ts";
import { press, type Screen } from "../screen.ts";

const tab = (position: number) => `nav .tabs button:nth-child(${position})`;
const inSection = (name: string, act: Screen["act"]): Screen => ({ name: `settings-${name}`, path: "/settings", act });

async function changeCurrency(page: Page) {
  await page.locator("[name=currency]").selectOption("GNF");
  await press(".action-bar .button:last-child")(page);
}

async function openReceipt(page: Page) {
  await press(tab(2))(page);
  // The receipt is a document of its own inside a frame, and its footer comes last. Waiting for it
  // keeps a half-empty preview out of the picture.
  await page.frameLocator("iframe").locator("footer").waitFor();
}

async function setUpNetworkDrawer(page: Page) {
  await press(tab(3))(page);
  await page.locator("[name=driver]").selectOption("NETWORK_ESC_POS");
  await press(".action-bar .button:last-child")(page);
}

export async function prepare(shop: TestShop, token: string): Promise<void> {
  // Starts from the known set of printers of the test desktop.
  resetPrinters(shop.desktop);
  // The backup page needs at least one row, because the restore screen presses a button in its
  // table.
  await shop.request("backup:create", { token });
}

export const screens: readonly Screen[] = [
  { name: "settings", path: "/settings" },
  inSection("currency", changeCurrency),
  inSection("receipt", openReceipt),
  inSection("receipt-messages", press(tab(2), "[name=thankYouMessage]")),
  inSection("devices", press(tab(3))),
  inSection("drawer", setUpNetworkDrawer),
  inSection("pos", press(tab(4))),
  inSection("payments", press(tab(5))),
  inSection("network", press(tab(5), "li [aria-expanded]", ".card:has(li [aria-expanded]) > div .button")),
  inSection("interface", press(tab(6))),
  inSection("backup", press(tab(7))),
  inSection("updates", press(tab(9))),
  inSection("advanced", press(tab(10))),
  { name: "backup", path: "/backup" },
  { name: "backup-restore", path: "/backup", act: press("tbody .button") },
];
