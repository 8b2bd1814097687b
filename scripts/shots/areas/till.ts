/*
 * Pictures the till from the opening of the day to the finished sale. An act is a chain of small
 * steps, nearly always beginning with `ticket`, which scans the same basket; `paid` and `customer`
 * are longer chains that several pictures reuse. Before each picture the arrange function forgets
 * earlier tickets, so that every act starts from an empty one. Steps find buttons by their
 * translated text, so they work in any language.
 */
import type { Page } from "playwright-core";
import { getDatabaseClient } from "../../../main/database/client.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { type LabelKey, translate } from "../../../shared/translations/index.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { forgetTickets } from "../../../test/fixtures/till.ts";
import { scanInto } from "../../../test/interface.ts";
import type { Screen } from "../screen.ts";

type Step = (page: Page) => Promise<unknown>;

/**
 * The quantities are numbers of scans, 27 in all. The order matters as well, because editLine goes
 * by the position of a row.
 */
const basket = {
  "Riz parfumé 25 kg": 12,
  "Huile végétale 1 L": 2,
  "Lait en poudre 400 g": 3,
  "Savon de ménage 300 g": 4,
  "Eau minérale 1,5 L": 6,
};

export async function prepare(): Promise<void> {
  getDatabaseClient().update(
    "CompanySettings",
    {},
    { posProductTilesEnabled: true, paymentQuickAmountsCents: "[50000,100000,200000,500000,1000000]" },
  );
  // In cents: the customer may owe up to 150,000.
  const accounts = { creditLimitCents: 15_000_000, loyaltyPoints: 340 };
  insertCustomer({ name: "Mireille Zinsou-Dossou", salutation: "MRS", phone: "01 96 40 12 77", ...accounts });
}

/**
 * The language comes from the page itself, so the text is the one that its buttons show at that
 * moment.
 */
const textOf = async (page: Page, key: LabelKey) => translate(await page.locator("html").getAttribute("lang"), key);

const press =
  (key: LabelKey): Step =>
  async (page) =>
    page
      .getByRole("button", { name: await textOf(page, key), exact: true })
      .last()
      .click();
const click =
  (selector: string): Step =>
  (page) =>
    page.locator(selector).first().click();
/**
 * Fills the field that has the focus, so the step before must leave the cursor in one.
 */
const type =
  (text: string): Step =>
  (page) =>
    page.locator("input:focus").fill(text);
/**
 * Runs the steps strictly one after the other, as each needs what the last one brought up. The
 * result is itself a step, so chains can be nested.
 */
const steps =
  (...all: Step[]) =>
  async (page: Page) => {
    for (const step of all) await step(page);
  };

const closedDay: Screen["arrange"] = async (shop) => {
  await forgetTickets(shop);
  await closeCashDay(shop);
};
const openDay: Screen["arrange"] = async (shop) => {
  // Tickets go first, so that nothing from the picture before is left in the basket.
  await forgetTickets(shop);
  if (!(await shop.request("cashSessions:current", { token: shop.token }))) await openCashDay(shop, 2_500_000);
};

const ticket: Step = async (page) => {
  for (const [name, quantity] of Object.entries(basket)) {
    // The soap has exactly the 4 pieces that are scanned, so the ticket uses up its stock; the
    // rice goes from 40 to 28. Setting the stock each time gives every picture the same start.
    const stockQuantity = name.startsWith("Savon") ? 4 : 40;
    const { sku } = getDatabaseClient().updateOne(
      "Product",
      { name },
      { active: true, stockQuantity, lowStockThreshold: 5 },
    );
    for (let scanned = 0; scanned < quantity; scanned++) await scanInto(page, sku ?? "");
  }
  await page.locator("tbody small", { hasText: " · -" }).last().waitFor();
};
/**
 * The fourth row is the soap, as long as the ticket keeps the order of the basket.
 */
const editLine = click("tbody tr:nth-child(4) button");
const searchCustomer = steps(press("sales.posUi.quick.client"), type("Mireille"));
const customer = steps(searchCustomer, click("button:has-text('Zinsou-Dossou')"));
const choose = (method: PaymentMethod) => press(`sales.paymentMethods.${method}`);
/**
 * Presses one key for each digit. The text must match exactly, so "0" does not find a key such as
 * "00".
 */
const keys = (digits: string) => steps(...[...digits].map((digit) => click(`aside .key:text-is("${digit}")`)));
const confirm = press("sales.posUi.mobileMoney.confirmReceived");
const mobileMoney = steps(choose("MOBILE_MONEY"), click("button:has-text('MTN MoMo')"), async (page) => {
  await page.locator("aside input[type=tel]").fill("97 00 12 34");
  await page.locator("aside input[inputmode=decimal]").fill("50000");
});
/**
 * Uses everything at once: a discount on a line, a customer, then 50,000 by mobile money and
 * 300,000 in cash. The sale is not finished here; the completed screen does that with F9.
 */
const paid = steps(
  ticket,
  steps(editLine, click(".modal form + form input"), type("100"), press("sales.posUi.lineEditor.applyDiscount")),
  customer,
  steps(mobileMoney, confirm, choose("CASH"), keys("300000"), confirm),
);
const suspension = steps(press("sales.posUi.quick.suspend"), click("#pos-suspend-cart-button"));
const changePrice: Step = async () => {
  const db = getDatabaseClient();
  const { id, salePriceCents } = db.get("Product", { name: "Huile végétale 1 L" });
  // Adds 5,000 cents, which is 50, so the price differs from the one at which the oil was scanned.
  db.updateOne("Product", { id }, { salePriceCents: salePriceCents + 5000 });
};
/**
 * The price changes while the ticket is left. The click on a product row makes sure that the other
 * page is really open before that happens.
 */
const leaveAndReturn = steps(
  (page) => page.evaluate("location.hash = '/products'"),
  click("tbody tr[tabindex]"),
  changePrice,
  (page) => page.evaluate("location.hash = '/sales'"),
);

/**
 * The keys become the names of the pictures, and all of these run on an open day.
 */
const acts: Record<string, Screen["act"]> = {
  "till-ticket": paid,
  "till-cash": steps(ticket, choose("CASH"), keys("300000")),
  "till-credit": steps(ticket, customer, choose("CUSTOMER_CREDIT"), keys("120000")),
  "till-providers": steps(ticket, choose("MOBILE_MONEY")),
  "till-mobile-money": steps(ticket, mobileMoney),
  "till-mobile-money-keypad": steps(ticket, mobileMoney, click("[data-keypad=phone]")),
  "till-completed": steps(
    paid,
    (page) => page.keyboard.press("F9"),
    (page) => page.locator(".modal").waitFor(),
  ),
  "till-tiles": steps(ticket, press("sales.productCatalog")),
  "till-services": steps(ticket, press("services.add"), (page) => page.locator(".modal .money").first().waitFor()),
  "till-line": steps(ticket, editLine),
  "till-discounts": steps(ticket, press("sales.posUi.quick.discounts"), type("1500")),
  "till-customer-search": steps(ticket, searchCustomer),
  "till-new-customer": steps(ticket, press("sales.posUi.quick.client"), press("sales.posUi.quick.newCustomer")),
  "till-suspension": steps(ticket, suspension, click(".modal label:last-of-type")),
  "till-suspended": steps(
    steps(ticket, press("sales.posUi.quick.note"), type("Repasse à 17 h"), suspension),
    steps(press("sales.posUi.suspension.confirm"), click("[role=toolbar] button:nth-child(6)")),
  ),
  "till-recovered": steps(ticket, leaveAndReturn),
};

export const screens: readonly Screen[] = [
  { name: "till-opening", path: "/sales", arrange: closedDay },
  ...Object.entries(acts).map(([name, act]) => ({ name, path: "/sales", arrange: openDay, act })),
  { name: "till-empty", path: "/sales", arrange: openDay },
];
