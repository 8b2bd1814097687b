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
import { startAtTill } from "./running-application.ts";

beforeAll(startDisplay);

test("a killed till finds its ticket again, and then its completed sale", { timeout: 180_000 }, async () => {
  const shop = await openTestShop();
  const { username } = giveRootCredentials();
  const rice = insertProduct({ name: "Riz", sku: "RIZ", salePriceCents: 1000, stockQuantity: 10 });
  await openCashDay(shop);
  await shop.close();

  let till = await startAtTill(shop.dataDirectory, { username, pin });
  const press = (name: string | RegExp) => till.page.getByRole("button", { name }).last().click();
  async function kill() {
    const windowClosed = till.page.waitForEvent("close");
    till.kill("SIGKILL");
    await Promise.all([till.ended, windowClosed]);
  }
  async function restart() {
    await kill();
    till = await startAtTill(shop.dataDirectory, { username, pin });
  }
  onTestFinished(() => till.kill("SIGKILL"));

  await till.page.getByText("Scanner prêt").waitFor();
  await till.page.keyboard.type("RIZ\nRIZ\n");
  await eventually(() => savedTickets(shop.dataDirectory).some((text) => /"quantity":\s*2/.test(text)));
  await restart();

  await press("Reprendre le panier");
  await press("Cash");
  await till.page.getByLabel("Montant reçu", { exact: true }).fill("50");
  await press("Confirmer le montant reçu");
  await press(/^Payer/);
  await till.page.getByRole("dialog", { name: "Vente réussie" }).waitFor();
  await restart();

  expect(await till.page.getByLabel("À rendre au client").innerText()).toContain("30");
  await press("Nouvelle vente");
  await till.page.getByText("Scanner prêt").waitFor();
  await kill();

  onTestFinished((await openTestShop()).close);
  const db = getDatabaseClient();
  expect([db.count("Sale"), db.get("Product", { id: rice.id }).stockQuantity]).toEqual([1, 8]);
});
