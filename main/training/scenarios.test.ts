/*
 * Sends the training channels' requests to test shops and checks both the replies and what the
 * progress file holds afterwards. The first test uses a production shop, and the others share one
 * training shop that is opened once. Before each of these the progress is removed and a new cash
 * day is opened, while sales and returns stay in the database from one test to the next. A test
 * therefore starts its mission at a later clock time than the earlier records, so that they don't
 * count for it.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import type { TrainingScenarioId } from "../../shared/training/scenarios.ts";
import { closeCashDay, openCashDay } from "../../test/fixtures/cash-day.ts";
import { addManager, cancelReturn, returnGoods } from "../../test/fixtures/returns.ts";
import { sell } from "../../test/fixtures/sales.ts";
import { openTestShop, openTrainingShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { getTrainingProgressPath } from "../runtime/profile.ts";
import { trainingProducts, vipCustomerId } from "./dataset.ts";

/**
 * The production test fills this first and closes its shop again, then the suite puts the training
 * shop here. The helpers below read it when they are called, so they use whichever shop is open.
 */
let shop: TestShop;
const file = getTrainingProgressPath();

const dashboard = () => shop.request("training:getDashboard", { token: shop.token });
const evaluate = (scenarioId: TrainingScenarioId) =>
  shop.request("training:evaluateScenario", { token: shop.token, scenarioId });

test("production refuses before it looks at the session", async () => {
  shop = await openTestShop();
  // The empty token and the missing scenarioId would be reasons to refuse too. Getting this error
  // instead shows that the profile is checked before both.
  for (const name of ["getDashboard", "startScenario", "evaluateScenario", "resetProgress"] as const) {
    await expect(shop.requestUnchecked(`training:${name}`, { token: "" })).rejects.toThrow("TRAINING_MODE_REQUIRED");
  }
  await shop.close();
});

describe("in the training profile", () => {
  // The shop's clock stands at this value between ticks. A sale made right after a start therefore
  // has the same time as the start and must still count.
  let time = Date.now();
  const tick = () => shop.setTime(new Date(++time));

  /** What was recorded before this call is older than the start. */
  function start(scenarioId: TrainingScenarioId) {
    tick();
    return shop.request("training:startScenario", { token: shop.token, scenarioId });
  }
  const passed = async (scenarioId: TrainingScenarioId) =>
    (await evaluate(scenarioId)).criteria.filter(({ passed }) => passed).map(({ code }) => code);

  beforeAll(async () => {
    shop = await openTrainingShop();
  });
  afterAll(() => shop.close());
  beforeEach(async () => {
    // Usually there is no file yet, hence force. One test puts a folder in its place, hence
    // recursive.
    rmSync(file, { recursive: true, force: true });
    tick();
    await closeCashDay(shop);
    await openCashDay(shop, 10_000);
  });

  const line = (product: keyof typeof trainingProducts, quantity = 1) => ({
    productId: trainingProducts[product].id,
    quantity,
  });
  const cash = (amountCents: number) => ({ method: "CASH" as const, amountCents });
  const sellCoffeeWithChange = (till: Pick<TestShop, "request" | "token"> = shop) =>
    sell(till, [line("coffee")], { payments: [cash(500)] });

  test("refusals and the empty dashboard write nothing", async () => {
    const { token } = shop;
    await expect(shop.requestUnchecked("training:startScenario", { token: "x".repeat(64) })).rejects.toThrow(
      "AUTH_REQUIRED",
    );
    await expect(shop.requestUnchecked("training:startScenario", { token, scenarioId: "x" })).rejects.toThrow(
      "VALIDATION_ERROR",
    );
    await expect(evaluate("mixed-payment")).rejects.toThrow("TRAINING_SCENARIO_NOT_STARTED");
    expect(await dashboard()).toMatchObject({
      activeScenarioId: null,
      completedCount: 0,
      totalCount: 6,
      scenarios: Array(6).fill({ state: "NOT_STARTED", attempts: 0 }),
    });
    // Reading the dashboard builds an empty entry in memory only, and a refused request ends
    // before anything is saved.
    expect(existsSync(file)).toBe(false);
  });

  test("a mission stays completed until it is started again, and only the active one stops being active", async () => {
    await start("cash-sale-change");
    // The second start takes over the active mark, but the first mission keeps its start time and
    // can still be evaluated. Completing it must then leave the other one active.
    await start("customer-credit");
    const sale = await sellCoffeeWithChange();
    const { evaluatedAt } = await evaluate("cash-sale-change");
    expect(await dashboard()).toMatchObject({ activeScenarioId: "customer-credit", completedCount: 1 });

    // Without this tick both evaluations would have the same time, and the check of completedAt
    // below couldn't tell which of them had set it.
    tick();
    await shop.request("sales:cancel", { token: shop.token, saleId: sale.id, reason: "Erreur" });
    const { completed, criteria } = await evaluate("cash-sale-change");
    expect(completed).toBe(false);
    // The failed evaluation replaces the criteria but keeps the earlier completion time.
    expect((await dashboard()).scenarios[1]).toMatchObject({
      state: "COMPLETED",
      completedAt: evaluatedAt,
      lastCriteria: criteria,
    });

    const again = await start("cash-sale-change");
    expect(again.scenarios[1]).toMatchObject({ state: "IN_PROGRESS", attempts: 2, lastCriteria: [] });
    await sellCoffeeWithChange();
    await evaluate("cash-sale-change");
    expect(await dashboard()).toMatchObject({ activeScenarioId: null, completedCount: 1 });
  });

  test("a reset keeps the entries of other keys", async () => {
    // The file is written with a key that the schema doesn't know. Reading drops it, so the text
    // expected at the end holds just the other entry, without the unknown key and without the
    // mission started here.
    const others = { version: 1, users: { other: { activeScenarioId: "mixed-payment", scenarios: {} } } };
    writeFileSync(file, JSON.stringify({ unknown: true, ...others }));
    await start("mixed-payment");
    expect(await shop.request("training:resetProgress", { token: shop.token })).toMatchObject({
      activeScenarioId: null,
    });
    expect(readFileSync(file, "utf8")).toBe(`${JSON.stringify(others, null, 2)}\n`);
  });

  test("unusable progress is set aside, but a file that can't be read stays", async () => {
    // The first text is JSON cut off in the middle, the second is valid JSON with a version that
    // the schema refuses. The tick gives each copy a name of its own, since the name ends in the
    // time in milliseconds.
    for (const content of ['{"version":1,"us', '{"version":2,"users":{}}']) {
      tick();
      writeFileSync(file, content);
      expect((await dashboard()).completedCount).toBe(0);
      expect(readFileSync(`${file}.corrupt-${time}`, "utf8")).toBe(content);
    }
    // A folder at this path exists but can't be read as a file, so reading throws before the
    // content is judged and nothing is renamed.
    mkdirSync(file);
    await expect(start("mixed-payment")).rejects.toThrow("INTERNAL_ERROR");
    // These are the two copies and the folder. A temporary file left behind would be counted as
    // well, because its name contains the same words.
    expect(readdirSync(path.dirname(file)).filter((name) => name.includes("training-progress"))).toHaveLength(3);
  });

  test("the coffee counts only when it is sold alone, after the start, and whichever account sold it", async () => {
    await sellCoffeeWithChange();
    await start("cash-sale-change");
    await sell(shop, [line("coffee"), line("water")]);
    await sell(shop, [line("coffee", 2)]);
    expect(await passed("cash-sale-change")).toEqual([]);
    await sell(shop, [line("coffee")]);
    expect(await passed("cash-sale-change")).toEqual(["coffeeSold"]);
    await sellCoffeeWithChange({ ...shop, token: shop.signInWith(["sales.create", "payments.cash"]) });
    // This later sale meets just the first criterion, as the same sale did above. The result must
    // still come from the better sale before it.
    await sell(shop, [line("coffee")]);
    expect(await passed("cash-sale-change")).toEqual(["coffeeSold", "cashReceivedFive", "changeTwo"]);
  });

  test("the mixed payment needs both parts, the second in points or by card", async () => {
    const split = (cashCents: number) =>
      sell(shop, [line("sandwich")], {
        customerId: vipCustomerId,
        payments: [cash(cashCents), { method: "LOYALTY_POINTS", amountCents: 750 - cashCents }],
      });
    await start("mixed-payment");
    await sell(shop, [line("sandwich")]);
    expect(await passed("mixed-payment")).toEqual([]);
    // The sandwich costs 750 cents: this sale takes 350 in cash and 400 in points, the next one
    // 250 and 500. Only the second division meets the criteria for the parts.
    await split(350);
    expect(await passed("mixed-payment")).toEqual(["sandwichSold"]);
    const sale = await split(250);
    // Turns the 500 cents in points into a card payment directly in the database, so that the same
    // division is checked with a card.
    getDatabaseClient().update("Payment", { saleId: sale.id, method: "LOYALTY_POINTS" }, { method: "CARD" });
    expect(await passed("mixed-payment")).toEqual(["sandwichSold", "cashPart", "cardPart"]);
  });

  test("the credit must be that of the named customer", async () => {
    await start("customer-credit");
    await sell(shop, [line("water")], { customerId: vipCustomerId });
    await sell(shop, [line("water")], {
      customerId: "training-customer-low-credit",
      payments: [cash(150), { method: "CUSTOMER_CREDIT", amountCents: 50 }],
    });
    expect(await passed("customer-credit")).toEqual([]);
  });

  test("the return must be one bottle of the past sale, restocked, and may also be its last bottle", async () => {
    const manager = addManager();
    const past = await shop.request("sales:get", { token: shop.token, id: "training-historical-sale" });
    await start("partial-return");
    await returnGoods(shop, await sell(shop, [line("water", 2)]), [1]);
    // Both bottles come back at once, so the receipt and the restocking count but the quantity
    // doesn't. The return before it belongs to another sale and adds nothing.
    const whole = await returnGoods(shop, past, [2], manager);
    expect(await passed("partial-return")).toEqual(["trainingReceiptUsed", "itemRestocked"]);
    // Frees the two bottles for further returns and takes the restocking out of the result. The
    // next return leaves its bottle out of stock, so that criterion must now be absent.
    await cancelReturn(shop, whole.returnId, manager);
    const items = past.items.map(({ id }) => ({ saleItemId: id, quantity: 1, restock: false }));
    await returnGoods(shop, past, [1], { ...manager, items });
    expect(await passed("partial-return")).toEqual(["trainingReceiptUsed", "oneItemReturned"]);

    await start("partial-return");
    // One of the two bottles went back before this start, so this is the last one. It must count
    // as a full success although the sale is then returned completely.
    await returnGoods(shop, past, [1], manager);
    expect(await passed("partial-return")).toEqual(["trainingReceiptUsed", "oneItemReturned", "itemRestocked"]);
  });

  test("a closing without a difference and an opening with one pass only in part", async () => {
    await start("open-cash-exact");
    await start("close-with-difference");
    // The cash day was opened before both starts, so it counts for neither mission.
    expect([await passed("open-cash-exact"), await passed("close-with-difference")]).toEqual([[], []]);
    await closeCashDay(shop);
    // A note of blanks must not pass as a note, so the closing itself remains the one criterion
    // met.
    getDatabaseClient().update("CashSession", {}, { closingNote: "  " });
    await openCashDay(shop, 1);
    expect(await passed("close-with-difference")).toEqual(["cashSessionClosed"]);
    expect(await passed("open-cash-exact")).toEqual(["cashSessionOpened"]);
  });
});
