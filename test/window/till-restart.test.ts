// The till in the real window, with its process killed in the middle of a ticket and again after the sale.

import { beforeAll, expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { eventually } from "../eventually.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { insertProduct } from "../fixtures/products.ts";
import { savedTickets } from "../fixtures/till.ts";
import { giveRootCredentials, pin } from "../fixtures/users.ts";
import { openTestShop } from "../shop.ts";
import { startDisplay } from "./display.ts";
import { drive, expectText, field } from "./page.ts";
import { type RunningApplication, startAtTill } from "./running-application.ts";
import { completedSale, pay, resumeRecoveredTicket, scanAll, scannerIs, startNewSale, takeCash } from "./till.ts";

beforeAll(startDisplay);

// The long timeout leaves room for three starts of the real application.
test("a killed till finds its ticket again, and then its completed sale", { timeout: 180_000 }, async () => {
  const shop = await openTestShop();
  const { username } = giveRootCredentials();
  const rice = insertProduct({ name: "Riz", sku: "RIZ", salePriceCents: 1000, stockQuantity: 10 });
  await openCashDay(shop);
  // The shop is closed before the application opens the same data directory.
  await shop.close();

  let till: RunningApplication;
  async function start() {
    till = await startAtTill(shop.dataDirectory, { username, pin });
    drive(till.page);
  }
  // SIGKILL gives the process no chance to save on its way out. Waiting for its end keeps the next
  // start from meeting the old process.
  async function kill() {
    till.kill("SIGKILL");
    await till.ended;
  }
  await start();
  // Registered after the first start, when there is a process to end. It kills whichever one is
  // current by then.
  onTestFinished(kill);

  await scanAll("RIZ", "RIZ");
  // The kill must not come before both articles are on disk.
  await eventually(() => savedTickets(shop.dataDirectory).some((text) => /"quantity":\s*2/.test(text)));
  await kill();

  await start();
  await resumeRecoveredTicket();
  await takeCash(50);
  await pay();
  await completedSale().waitFor();
  await kill();

  await start();
  // The price is in cents, so two at 10 francs make 20, and 50 less 20 is 30.
  await expectText(field("À rendre au client"), "30");
  await startNewSale();
  await scannerIs("prêt");
  await kill();

  onTestFinished((await openTestShop()).close);
  const db = getDatabaseClient();
  // One sale despite three kills, and a stock of 10 less 2.
  expect([db.count("Sale"), db.get("Product", { id: rice.id }).stockQuantity]).toEqual([1, 8]);
});
