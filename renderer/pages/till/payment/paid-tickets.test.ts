// Customers who have paid change their minds: what the till then asks for or gives back is what the service records.
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { sumCents, sumOf } from "../../../../shared/pricing/amounts.ts";
import { openCashDay } from "../../../../test/fixtures/cash-day.ts";
import { insertCustomer, setCreditLimit } from "../../../../test/fixtures/customers.ts";
import { insertProduct, setPrice } from "../../../../test/fixtures/products.ts";
import { addPromotion } from "../../../../test/fixtures/promotion-form.ts";
import { configureMobileMoney } from "../../../../test/fixtures/till.ts";
import { openTestShop, type TestShop } from "../../../../test/shop.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import { validateSale } from "../checkout/checkout-actions.ts";
import { selectCustomer } from "../quick-actions/customer-actions.ts";
import { flushRecoveryDraft } from "../recovery/draft-writer.ts";
import { refreshServiceTariffs, resumeActiveRecovery } from "../recovery/recovery-actions.ts";
import { submitScannerValue } from "../scanner/scan-actions.ts";
import { activeRecovery } from "../store/state.ts";
import type { Till } from "../store/till.ts";
import { openTestTill, quoted, scan } from "../test-till.ts";
import { changeTicket, removeLine } from "../ticket/ticket-actions.ts";
import { totalsOf } from "../ticket/totals.ts";
import { balanceOf, canPay, checkoutRefusal } from "./gates.ts";
import type { TypedMethod } from "./methods.ts";
import {
  addPayment,
  enterExactAmount,
  selectMobileMoneyProvider,
  selectPaymentMethod,
  typeCustomerPhone,
  typePaymentAmount,
} from "./payment-actions.ts";
import { excessPayment } from "./payments.ts";

/**
 * One shop serves the whole file, so stock, prices and promotions that one test changes are still
 * there for the next. A test that alters them has to put them back.
 */
let shop: TestShop;
let rice: string;
let oil: string;
let delivery: string;
/**
 * The rich customer has a credit limit of 1,000,000 francs and as many points, enough for all the
 * tills that charge this account side by side. The poor one is given neither, so a payment on
 * account is refused as soon as the ticket passes to him.
 */
let customers: { rich: CustomerRecord; poor: CustomerRecord };
/**
 * Filled once with 20 coupon codes. Each till that hands one over pops its own: six tills in the
 * first table and five in the second, so 11 are used. A new way to pay adds to that count.
 */
const codes: string[] = [];
beforeAll(async () => {
  shop = await openTestShop();
  configureMobileMoney();
  await openCashDay(shop);
  const { token, request } = shop;
  // Prices are in cents while the tables below speak of francs: rice is 1000, oil 500 and delivery
  // 300. Rice and oil together make the 1500 that the payments are built on.
  rice = insertProduct({ name: "Riz", salePriceCents: 100_000, stockQuantity: 1000 }).id;
  oil = insertProduct({ name: "Huile", sku: "OIL", salePriceCents: 50_000, stockQuantity: 1000 }).id;
  delivery = insertProduct({ name: "Livraison", kind: "SERVICE", salePriceCents: 30_000 }).id;
  // The fixture only yields an id here. The record is read back through the service because
  // selectCustomer wants a whole CustomerRecord.
  const insert = (name: string, accounts: object) =>
    request("customers:getById", { token, customerId: insertCustomer({ name, ...accounts }).id });
  customers = {
    rich: await insert("Awa", { creditLimitCents: 100_000_000, loyaltyPoints: 1_000_000 }),
    poor: await insert("Paul", {}),
  };
  const coupon = { triggerType: "CODE", discountType: "FIXED_AMOUNT", discountValue: "200" } as const;
  const { id: promotionId } = await addPromotion(shop, coupon);
  const batch = { promotionId, name: "Marché", quantity: 20, expiresAt: "2099-01-01T00:00:00.000Z" };
  const { generatedCodes } = await request("promotion-codes:generate-batch", { token, batch });
  codes.push(...generatedCodes.map(({ code }) => code));
});
afterAll(() => shop.close());

/** Without francs, exactly what is due. */
function enterAmount(till: Till, francs?: number): void {
  // Not awaited on purpose. The entry already holds an amount without cents when this returns, and
  // addPayment, called right after, works out the cents itself.
  if (francs === undefined) void enterExactAmount(till);
  else typePaymentAmount(till, String(francs));
}
/**
 * The order matters: an amount is dropped when no panel is open, so the method has to be chosen
 * first. By the time the promise is handed back, the payment is either on the ticket or its panel
 * is closed and the till is busy with it.
 */
function take(till: Till, method: TypedMethod, francs?: number): Promise<void> {
  selectPaymentMethod(till, method);
  enterAmount(till, francs);
  return addPayment(till);
}
/**
 * Choosing the provider opens a fresh entry with no amount and no phone, so it must come before
 * both are typed.
 */
function takeMobileMoney(till: Till, francs?: number): Promise<void> {
  selectMobileMoneyProvider(till, "mtn-momo");
  enterAmount(till, francs);
  typeCustomerPhone(till, "97001234");
  return addPayment(till);
}

/** Ways to pay 1500 francs. */
const payments: Readonly<Record<string, (till: Till) => Promise<void>>> = {
  "5000 in cash": (till) => take(till, "CASH", 5000),
  "mobile money": (till) => takeMobileMoney(till, 1500),
  credit: (till) => take(till, "CUSTOMER_CREDIT", 1500),
  points: (till) => take(till, "LOYALTY_POINTS", 1500),
  "1000 on credit and 1000 in cash": async (till) => {
    // Each payment is awaited before the next panel opens. The order also counts later: taking the
    // first payment back leaves the 1000 in cash here, which is 500 short of 1500.
    await take(till, "CUSTOMER_CREDIT", 1000);
    await take(till, "CASH", 1000);
  },
  "1000 in cash and mobile money": async (till) => {
    // Cash comes first here, so taking the first payment back leaves 500 of mobile money and 1000
    // to ask for.
    await take(till, "CASH", 1000);
    await takeMobileMoney(till, 500);
  },
};

/**
 * The result is awaited whatever it is, so a change may be immediate or a promise.
 */
type Change = (till: Till) => unknown;
const discount =
  (mode: "AMOUNT" | "PERCENT", text: string): Change =>
  (till) =>
    changeTicket(till, { discount: { mode, text } });

/** The till offers the ticket again with the new price. */
async function waitForPrice(till: Till): Promise<void> {
  // Rice and oil now cost 1200 + 500 = 1700, so 5000 in cash gives back 3300 and an exact 1500
  // falls 200 short. The old price returns when the test ends, since later tests count on 1000 for
  // a bag of rice.
  setPrice(rice, 120_000);
  await refreshServiceTariffs(till);
  await resumeActiveRecovery(till);
  onTestFinished(() => void setPrice(rice, 100_000));
}

/** What the till then shows for each way of paying: francs to give back, or to ask for (negative), or why Pay is off. */
test.each<[string, Change, (number | string)[]]>([
  ["changes nothing", () => {}, [3500, 0, 0, 0, 500, 0]],
  ["takes another bag of rice", (till) => scan(till, rice), [2500, -1000, -1000, -1000, -500, -1000]],
  ["leaves the oil", (till) => removeLine(till, oil), [4000, "tooHigh", "tooHigh", "tooHigh", "tooHigh", 500]],
  ["gets 20 % off", discount("PERCENT", "20"), [3800, "tooHigh", "tooHigh", "tooHigh", 800, 300]],
  ["gets 100 off", discount("AMOUNT", "100"), [3600, "tooHigh", "tooHigh", "tooHigh", 600, 100]],
  ["gets it for nothing", discount("PERCENT", "100"), Array(6).fill("nothingToPay")],
  [
    "hands over a coupon of 200",
    (till) => changeTicket(till, { promotionCode: codes.pop() ?? "" }),
    [3700, "tooHigh", "tooHigh", "tooHigh", 700, 200],
  ],
  [
    "takes the first payment back",
    (till) => changeTicket(till, { payments: till.get().ticket.payments.slice(1) }),
    [-1500, -1500, -1500, -1500, -500, -1000],
  ],
  [
    "lets a friend pay",
    (till) => selectCustomer(till, customers.poor),
    [3500, 0, "creditInsufficient", "loyaltyInsufficient", "creditInsufficient", 0],
  ],
  [
    "is taken off the ticket",
    (till) => selectCustomer(till, null),
    [3500, 0, "selectAccountCustomer", "selectAccountCustomer", "selectAccountCustomer", 0],
  ],
  ["waits until the rice costs 1200", waitForPrice, [3300, -200, -200, -200, 300, -200]],
  [
    "takes everything out, and then some oil",
    async (till) => {
      // With both lines gone the payments stay on the ticket and count for the oil that follows:
      // 5000 in cash against 500 gives back 4500. In the last column the 500 of mobile money
      // already covers the oil, so the 1000 in cash beside it is too high.
      removeLine(till, rice);
      removeLine(till, oil);
      await scan(till, oil);
    },
    [4500, "tooHigh", "tooHigh", "tooHigh", "tooHigh", "tooHigh"],
  ],
])("a customer who has paid %s", async (_, change, expected) => {
  // Plays one way of paying on a till of its own. The price is awaited before the payment and
  // again after the change, so the balance that is read belongs to the changed ticket.
  const paidTicket = async (pay: (till: Till) => Promise<void>) => {
    const till = await openTestTill(shop);
    await scan(till, rice);
    await scan(till, oil);
    selectCustomer(till, customers.rich);
    await quoted(till);
    await pay(till);
    await change(till);
    await quoted(till);
    const { remainingCents, changeCents } = balanceOf(till.get());
    // Packs the outcome into one value: the reason for refusal if there is one, else francs. With
    // 2000 received for 2500 it is -500, and with 5000 received for 1500 it is 3500. A settled
    // ticket takes the change branch and gives 0, not -0, which toEqual would tell apart.
    const shown = checkoutRefusal(till.get()) ?? (remainingCents > 0 ? -remainingCents : changeCents) / 100;
    // Comes after the reading, because it takes payments off the ticket or adds one until the sale
    // can be closed.
    await finish(till);
    return shown;
  };
  // The tills run at the same time, but the results keep the order of the keys in payments. The
  // expected columns depend on that order, so a new way to pay needs a new column in each row.
  const shown = await Promise.all(Object.values(payments).map(paidTicket));
  expect(shown).toEqual(expected);
});

/** Ways to pay exactly what is due, whatever that is. */
const exactPayments: Readonly<Record<string, (till: Till) => unknown>> = {
  // The promise is dropped so that Pay is pressed while the payment may still be waiting for its
  // price.
  cash: (till) => void take(till, "CASH"),
  credit: (till) => void take(till, "CUSTOMER_CREDIT"),
  points: (till) => void take(till, "LOYALTY_POINTS"),
  "mobile money": (till) => void takeMobileMoney(till),
  "500 in cash, the rest by mobile money": async (till) => {
    // This one is awaited, since the exact amount deducts what the ticket has received at its
    // press. For a total of 2500 the rest is then 2000.
    await take(till, "CASH", 500);
    void takeMobileMoney(till);
  },
};

/**
 * Lets the real service compute the price, then holds the answer back for 300 ms. What is passed
 * as meanwhile runs just before the answer arrives, and if it rejects, the price request fails
 * with its error.
 */
function answerPricesLate({ service: { promotions } }: Till, meanwhile: () => unknown = () => {}): void {
  // Taken before the spy replaces it. Looked up inside the mock, it would be the mock itself and
  // call itself without end.
  const { priceCart } = promotions;
  vi.spyOn(promotions, "priceCart").mockImplementation(async (payload) => {
    const pricing = await priceCart(payload);
    await new Promise((resolve) => setTimeout(resolve, 300));
    await meanwhile();
    return pricing;
  });
}

// The number is the new total in francs, such as 1500 less 20 % = 1200. Whatever the way of
// paying, the recorded amounts must add up to it.
test.each<[string, Change, number]>([
  ["takes another bag of rice", (till) => scan(till, rice), 2500],
  ["leaves the oil", (till) => removeLine(till, oil), 1000],
  ["gets 20 % off", discount("PERCENT", "20"), 1200],
  ["gets 100 off", discount("AMOUNT", "100"), 1400],
  ["hands over a coupon of 200", (till) => changeTicket(till, { promotionCode: codes.pop() ?? "" }), 1300],
  ["has it delivered for 300", (till) => scan(till, delivery), 1800],
])("a customer who %s and pays exactly is asked for no more and gets nothing back", async (_, change, francs) => {
  // Prices are slowed only once the first quote is in, so the till still knows the old total of
  // 1500 when the ticket changes. A payment that used that total would be recorded with the wrong
  // amount.
  async function paySlowTill(pay: (till: Till) => unknown) {
    const till = await openTestTill(shop);
    await scan(till, rice);
    await scan(till, oil);
    selectCustomer(till, customers.rich);
    await quoted(till);
    answerPricesLate(till);
    await change(till);
    // Nobody waits for the price.
    await pay(till);
    // Pay comes while the payment may not be on the ticket yet, so the sale only comes out right
    // if validateSale waits for it.
    await validateSale(till);
    const sale = activeRecovery(till.get())?.sale;
    const { payments } = await till.service.sales.get({ token: till.token, id: sale?.id ?? "" });
    // Payments without change carry none, which counts as 0 in the sum.
    const changeCents = sumCents(payments.map((payment) => payment.changeAmountCents ?? 0));
    return [sumOf(payments, "amountCents"), changeCents];
  }
  const paid = await Promise.all(Object.values(exactPayments).map(paySlowTill));
  // The same pair is expected for each way of paying: the total in cents and no change, so
  // [120000, 0] for 20 % off.
  expect(paid).toEqual(paid.map(() => [francs * 100, 0]));
});

// The press takes its place in the queue of scans. The oil scanned before it counts, the oil
// scanned after it does not: 1000 + 500 are received, and the second oil leaves 500 due.
test("the exact amount is what is due for all that was scanned by its press, less all that was received", async () => {
  const till = await openTestTill(shop);
  await scan(till, rice);
  await quoted(till);
  submitScannerValue(till, "OIL");
  const taken = take(till, "CASH");
  submitScannerValue(till, "OIL");
  await taken;
  // Polled, because the second oil may still be on its way when the payment is done.
  await expect.poll(() => balanceOf(till.get())).toMatchObject({ receivedCents: 150_000, remainingCents: 50_000 });
  await take(till, "CASH", 1000);
  await scan(till, rice);
  // The total is now 3000 for two rice and two oil, and 1500 + 1000 were received, so the exact
  // amount is the missing 500.
  await take(till, "CASH");
  expect(balanceOf(till.get())).toEqual({ receivedCents: 300_000, remainingCents: 0, changeCents: 0 });
});

// Both interruptions strike just before the late price arrives, when the panel is already closed
// and Pay has been pressed.
test.each<[string, (till: Till) => unknown]>([
  ["is locked", (till) => till.set({ isLocked: true })],
  ["learns of no price", () => Promise.reject(new Error("INTERNAL_ERROR: Erreur interne."))],
])("a payment that waits for its price is back in its panel when the till %s", async (_, interrupt) => {
  const till = await openTestTill(shop);
  await scan(till, rice);
  await quoted(till);
  await scan(till, oil);
  answerPricesLate(till, () => interrupt(till));
  await Promise.all([takeMobileMoney(till), validateSale(till)]);
  const { ticket, entry, busy } = till.get();
  // Nothing may be half done: no payment on the ticket, the till no longer busy, and no sale begun
  // by the Pay that was waiting.
  expect([ticket.payments, busy, activeRecovery(till.get())]).toEqual([[], null, null]);
  // The cashier need not choose the provider or type the phone again. The amount is left out of
  // this check.
  expect(entry).toMatchObject({ providerId: "mtn-momo", phone: "97001234" });
});

test("an article that is scanned after Pay, while the price is on its way, is not sold with the others", async () => {
  const till = await openTestTill(shop);
  await scan(till, rice);
  answerPricesLate(till);
  // 2000 covers the rice and also the oil that comes later, so the second Pay can go through
  // without another payment.
  void take(till, "CASH", 2000);
  // Pay is called first and the scan second, within the same step, so the oil arrives while Pay
  // waits for the price.
  await Promise.all([validateSale(till), scan(till, oil)]);
  expect([activeRecovery(till.get()), totalsOf(till.get()).totalCents]).toEqual([null, 150_000]);
  await validateSale(till);
  expect(activeRecovery(till.get())?.sale?.totalCents).toBe(150_000);
});

test("a saved ticket that has been sold by now is shown as sold, not resumed", async () => {
  const till = await openTestTill(shop);
  await scan(till, rice);
  await quoted(till);
  await take(till, "CASH", 1000);
  await flushRecoveryDraft(till);
  // A second till with the token of the first finds the draft that was just written. It still
  // shows DRAFT after the first till sells the ticket, until it resumes and learns of the sale.
  const reopened = await openTestTill(shop, till.token);
  expect(activeRecovery(reopened.get())?.record.state).toBe("DRAFT");
  await validateSale(till);
  await resumeActiveRecovery(reopened);
  expect([activeRecovery(reopened.get())?.record.state, reopened.get().ticket.lines]).toEqual(["COMPLETED", []]);
});

test("Pay is off when a refused ticket comes back and the customer's credit is gone", async () => {
  const { id } = insertCustomer({ creditLimitCents: 100_000 });
  const till = await openTestTill(shop);
  await scan(till, rice);
  // The till holds this record with a limit of 1000 francs, just enough for the rice. Lowering the
  // limit afterwards goes past the till, so only the refused sale and the resumed ticket bring it
  // to light.
  selectCustomer(till, await till.service.customers.getById({ token: till.token, customerId: id }));
  await quoted(till);
  await take(till, "CUSTOMER_CREDIT", 1000);
  setCreditLimit(id, 0);
  await validateSale(till);
  await resumeActiveRecovery(till);
  await expect.poll(() => checkoutRefusal(till.get())).toBe("creditInsufficient");
  expect(canPay(till.get())).toBe(false);
});

test("a promotion that has ended meanwhile is off the total before money is taken", async () => {
  const { id: promotionId } = await addPromotion(shop);
  const till = await openTestTill(shop);
  await scan(till, rice);
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(90_000);
  // The ticket itself does not change after this, so choosing a method is what has to make the
  // till ask for the price again. The pause also keeps the promotion out of the next test.
  await shop.request("promotions:pause", { token: shop.token, promotionId });
  selectPaymentMethod(till, "CASH");
  await expect.poll(() => totalsOf(till.get()).totalCents).toBe(100_000);
});

test("a sale keeps the note that stands on its ticket at the end, also when it is typed after the payments", async () => {
  const till = await openTestTill(shop);
  await scan(till, oil);
  await scan(till, rice);
  changeTicket(till, { note: "Livrer" });
  await quoted(till);
  await takeMobileMoney(till, 500);
  await take(till, "CASH", 1000);
  // Typed after both payments and with a space at its end. Both recorded payments must carry this
  // later note, trimmed, and not the one that stood when they were added.
  changeTicket(till, { note: "Livrer à 17 h " });
  await validateSale(till);
  const id = activeRecovery(till.get())?.sale?.id ?? "";
  const { payments } = await till.service.sales.get({ token: till.token, id });
  expect(payments.map(({ note }) => note)).toEqual(["Livrer à 17 h", "Livrer à 17 h"]);
});

/** Does what the till asks for, and expects the sale to be recorded with the change that it shows. */
async function finish(till: Till): Promise<void> {
  // The total is fixed here because only payments change from now on. For a free ticket there is
  // nothing to record, so it is enough that Pay is off.
  const { totalCents } = totalsOf(till.get());
  if (totalCents === 0) return expect(canPay(till.get())).toBe(false);
  // Each round takes one payment off, the excess one if there is one, else the first. In the rows
  // refused for the customer's account, the first is the one on credit or points. The refusal is
  // read anew each time, as the next payment may be refused too.
  for (let refused = checkoutRefusal(till.get()); refused; refused = checkoutRefusal(till.get())) {
    expect(canPay(till.get())).toBe(false);
    const wrong = excessPayment(till.get().ticket.payments, totalCents) ?? till.get().ticket.payments[0];
    changeTicket(till, { payments: till.get().ticket.payments.filter((payment) => payment !== wrong) });
  }
  const { remainingCents } = balanceOf(till.get());
  if (remainingCents > 0) await take(till, "CASH", remainingCents / 100);
  // Read again, because the cash just taken changes the balance.
  const { changeCents } = balanceOf(till.get());
  expect(canPay(till.get())).toBe(true);
  await validateSale(till);

  const sale = activeRecovery(till.get())?.sale;
  const recorded = await till.service.sales.get({ token: till.token, id: sale?.id ?? "" });
  expect(recorded.totalCents).toBe(totalCents);
  // The recorded amounts are what went towards the sale, with the change kept apart: 5000 in cash
  // for 1500 counts as 1500 here and as 3500 of change below.
  expect(sumOf(recorded.payments, "amountCents")).toBe(totalCents);
  expect(sumCents(recorded.payments.map((payment) => payment.changeAmountCents ?? 0))).toBe(changeCents);
}
