// The shop of the till's end-to-end tests, and the ways to use its screen.

import { afterAll, beforeAll, beforeEach, expect } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import type { Row } from "../../schema/tables.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { configureMobileMoney, forgetTickets } from "../fixtures/till.ts";
import { openSession } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  dialog,
  field,
  fillIn,
  openSignedInPage,
  page,
  rows,
  type SignedInPageOptions,
  scan,
  waitForText,
} from "./page.ts";

export let shop: TestShop;

/** A shop in F CFA without taxes. Each test finds the cash day open and no ticket left over. */
export function setUpTillShop(): void {
  beforeAll(async () => {
    shop = await openTestShop();
    getDatabaseClient().update("CompanySettings", {}, { currency: "XOF", posProductTilesEnabled: true });
    getDatabaseClient().update("Store", {}, { currency: "XOF" });
    configureMobileMoney();
    addProduct("Riz", 1000);
    addProduct("Huile", 500);
  });
  afterAll(() => shop.close());
  beforeEach(async () => {
    configurePeripherals(null);
    // Signing in on the page has ended the previous session of this user.
    shop.token = openSession();
    await forgetTickets(shop);
    if (!(await shop.request("cashSessions:current", { token: shop.token }))) await openCashDay(shop);
  });
}

/** Its SKU is its name in capitals. */
export const addProduct = (name: string, francs: number, fields: Partial<Row<"Product">> = {}) =>
  insertProduct({ name, sku: name.toUpperCase(), salePriceCents: francs * 100, stockQuantity: 1000, ...fields });

export async function openTill(options: SignedInPageOptions = {}): Promise<void> {
  await openSignedInPage(shop, { path: "/sales", touch: false, ...options });
  await waitForText(/^SESSION /);
}

export const scanField = () => page.getByPlaceholder("Scanner un code-barres");
export const scannerIs = (status: string) => waitForText(`Scanner ${status}`, page.getByRole("status"));
/** No hand is as fast as a test: a moment after a scan or a dialog, the scan field takes the focus once more. */
export const waitForScanFocus = () => page.evaluate("new Promise((done) => setTimeout(done, 100))");
export const completedSale = () => dialog("Vente réussie");
export const recoveredTicket = () => dialog("Panier non terminé retrouvé");
export const tool = (name: string | RegExp) => button(name, page.getByRole("toolbar"));

export async function scanAll(...codes: string[]): Promise<void> {
  await scannerIs("prêt");
  for (const code of codes) await scan(code);
}

/** Each line as "2 Riz". */
export const expectTicket = (...lines: string[]) =>
  expect
    .poll(() =>
      rows().evaluateAll((all) =>
        all.map((row) => `${row.children[4]?.textContent} ${row.querySelector("b")?.textContent}`),
      ),
    )
    .toEqual(lines);

/** Waits for the amount of this name, such as "Total", to show these francs. */
export const expectAmount = (name: string, francs: number) =>
  expect.poll(async () => (await field(name).innerText()).replaceAll(/[^\d,]/g, "")).toBe(String(francs));

export async function takeCash(francs: number): Promise<void> {
  await button("Cash").click();
  await field("Montant reçu").fill(String(francs));
  await button("Confirmer le montant reçu").click();
}

export const pay = () => button(/^Payer/).click();

export const resumeRecoveredTicket = () => button("Reprendre le panier").click();

export async function startNewSale(): Promise<void> {
  await button("Nouvelle vente", completedSale().locator("footer")).click();
  await completedSale().waitFor({ state: "detached" });
}

/** Takes this amount from the credit or the points of the customer with this name. */
export async function chargeCustomer(method: string, customer: string, amount: number): Promise<void> {
  await button(method).click();
  await button("Choisir un client").click();
  await field("Recherche clients").fill(customer);
  await button(new RegExp(customer)).click();
  await field("Montant du versement").fill(String(amount));
  await button("Confirmer le versement").click();
}

export const cashOperations = () => dialog("Opérations caisse");

export async function fillCashOperation(kind: string, francs: number, reason: string): Promise<void> {
  await button("Opérations caisse").click();
  await cashOperations().getByTitle(kind, { exact: true }).click();
  await fillIn({ Montant: francs, Raison: reason }, cashOperations());
}

export const countSales = () => getDatabaseClient().count("Sale");

/** The newest sale with its payments, in cents. */
export function lastSale() {
  const db = getDatabaseClient();
  const [sale] = db.many("Sale", {}).toSorted((a, b) => b.id.localeCompare(a.id));
  const payments = db.many("Payment", { saleId: sale?.id ?? "" }).toSorted((a, b) => a.id.localeCompare(b.id));
  return { ...sale, payments };
}
