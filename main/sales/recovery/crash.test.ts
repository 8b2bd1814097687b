// A power cut can come at any moment of a sale. The process is really killed at each step between the first autosave
// and the acknowledgement. After the next start the cashier finishes the ticket, and the shop has sold it exactly once.
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import type { CartRecoveryRecordView } from "../../../shared/sales/cart-recovery.ts";
import { saleInputFromDraft } from "../../../shared/sales/cart-recovery-draft.ts";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { runProgram } from "../../../test/fixtures/run-program.ts";
import { draftOf } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

/**
 * Two bags at 1000 make 2000, which the three payments cover: 500, 300 and 1200. The cash received
 * is 2000, so a drawer that rose by more than 1200 would have counted the change as income.
 */
const draft = draftOf({ id: "rice", salePriceCents: 1000 }, 2, {
  customerId: "awa",
  payments: [
    { method: "CUSTOMER_CREDIT", amountCents: 500 },
    { method: "LOYALTY_POINTS", amountCents: 300 },
    { method: "CASH", amountCents: 1200, receivedAmountCents: 2000 },
  ],
});

/**
 * Gives the address of a module as a quoted literal, resolved from this test, so that the imports
 * of the child program don't depend on where it runs.
 */
const source = (file: string) => JSON.stringify(new URL(file, import.meta.url));
/**
 * The child makes one whole sale and counts its steps: the fault points of the record store,
 * except before_mkdir, and each row inserted in three tables. At step KILL_AT it kills itself with
 * SIGKILL, which leaves no time for a catch or a cleanup. The triggers are temporary, so they
 * exist for this connection only and don't stay in the database. They fire inside the insert,
 * before it can be committed. The ticket is saved first without payments and then with them, so a
 * kill can also fall between the two.
 */
const program = `
  import { saleInputFromDraft } from ${source("../../../shared/sales/cart-recovery-draft.ts")};
  import { getDatabaseClient } from ${source("../../database/client.ts")};
  import { saveCartRecoveryDraft } from ${source("./drafts.ts")};
  import { defaultStore } from ${source("./record-store.ts")};
  import { submitRecoveredSale } from ${source("./submission.ts")};
  import { acknowledgeCompletedCartRecovery } from ${source("./ticket-end.ts")};

  let steps = 0;
  const step = () => void (++steps === Number(process.env.KILL_AT) && process.kill(process.pid, "SIGKILL"));
  defaultStore.faultInjector = (name) => name !== "before_mkdir" && step();
  const { connection } = getDatabaseClient();
  connection.function("step", step);
  for (const table of ["Sale", "StockMovement", "CustomerLoyaltyMovement"]) {
    connection.exec("CREATE TEMP TRIGGER step" + table + " AFTER INSERT ON " + table + " BEGIN SELECT step(); END");
  }

  const token = process.env.TOKEN;
  const draft = ${JSON.stringify(draft)};
  const named = ({ draftId, revision }) => ({ draftId, expectedRevision: revision });
  const scanned = await saveCartRecoveryDraft(token, { draft: { ...draft, payments: [] } });
  const paid = await saveCartRecoveryDraft(token, { ...named(scanned), draft });
  const sale = saleInputFromDraft(draft, process.env.SALE_KEY);
  const { recovery } = await submitRecoveredSale(token, { ...named(paid), sale });
  await acknowledgeCompletedCartRecovery(token, named(recovery));
  console.log(steps);`;

/**
 * Each request has to name the revision of the latest reply, so this is applied to the newest
 * record every time. The child program has its own copy.
 */
const named = ({ draftId, revision }: CartRecoveryRecordView) => ({ draftId, expectedRevision: revision });

/** Does what the till offers for the ticket that it finds, and answers what that was. Without one, the goods are scanned again. */
async function finishTicket({ request, token }: TestShop): Promise<string> {
  const { active } = await request("recovery:getAvailable", { token });
  let record = active?.record ?? null;
  if (!record || record.state === "DRAFT") {
    // A draft may have been cut off before its payments were saved, so the full draft is sent
    // again. Without a record the spread adds nothing, and the save creates a new ticket.
    record = await request("recovery:saveDraft", { token, input: { ...(record && named(record)), draft } });
    const input = { ...named(record as CartRecoveryRecordView), sale: saleInputFromDraft(draft, randomUUID()) };
    record = (await request("recovery:submit", { token, input })).recovery;
  } else if (record.state === "SUBMITTING") {
    // A retry names only the ticket and its revision. No sale is passed, unlike in the submission
    // above.
    record = (await request("recovery:retry", { token, input: named(record) })).recovery;
  }
  await request("recovery:acknowledgeCompleted", { token, input: named(record) });
  // This is the status found at the start, not the one after finishing. A completed ticket skips
  // both branches and is only acknowledged.
  return active?.status ?? "NOTHING";
}

/**
 * Each ticket moves every figure by the same amount, so a sale that was lost, doubled or half
 * written shows up. After 3 tickets the stock is 994, the balance due 1500, the points 991 and the
 * cash 3600. The sequence must equal the number of sales, so a reference used up by a sale that
 * failed would show as well.
 */
async function expectSold({ request, token }: TestShop, tickets: number): Promise<void> {
  const db = getDatabaseClient();
  const { balanceDueCents, loyaltyPoints } = db.get("Customer", { id: "awa" });
  expect({
    sales: db.count("Sale"),
    lastSequence: db.many("SaleReferenceSequence").reduce((sum, day) => sum + day.lastSequence, 0),
    stock: db.get("Product", { id: "rice" }).stockQuantity,
    movements: db.count("StockMovement"),
    balanceDueCents,
    loyaltyPoints,
    cashCents: (await request("cashSessions:current", { token }))?.expectedCashCents,
    ticketOnTheTill: (await request("recovery:getAvailable", { token })).active,
  }).toEqual({
    sales: tickets,
    lastSequence: tickets,
    stock: 1000 - 2 * tickets,
    movements: tickets,
    balanceDueCents: 500 * tickets,
    loyaltyPoints: 1000 - 3 * tickets,
    cashCents: 1200 * tickets,
    ticketOnTheTill: null,
  });
}

test("wherever the process dies, the ticket is sold once and the books add up", { timeout: 300_000 }, async () => {
  let shop = await openTestShop();
  await openCashDay(shop);
  insertProduct({ id: "rice", salePriceCents: 1000, stockQuantity: 1000 });
  insertCustomer({ id: "awa", creditLimitCents: 1_000_000, loyaltyPoints: 1000 });

  // Holds one status per kill, in the order of the steps. The check at the end drops the repeats
  // next to each other, so NOTHING, NOTHING, READY counts as NOTHING, READY, and a return to an
  // earlier status would fail.
  const found: string[] = [];
  // The number of steps is written nowhere: the loop goes on until a run gets to its end without
  // being killed. A step added to the sale is thus covered without a change here.
  for (let step = 1, wasKilled = true; wasKilled; step++) {
    const environment = {
      ORVELA_POS_DATA_DIR: shop.dataDirectory,
      TOKEN: shop.token,
      SALE_KEY: randomUUID(),
      KILL_AT: String(step),
    };
    // The child works on the same data directory, so the shop is closed before it starts and
    // opened again once it has ended.
    await shop.close();
    wasKilled = (await runProgram(program, environment)) === "killed";
    shop = await openTestShop();
    if (wasKilled) found.push(await finishTicket(shop));
    // The data is kept from one round to the next, and each round sells one ticket, so the step is
    // also the number of tickets sold. This holds for the last round too, where the child finishes
    // the sale itself.
    await expectSold(shop, step);
  }
  await shop.close();

  // A later kill never finds the ticket in an earlier state.
  expect(found.filter((status, index) => status !== found[index - 1])).toEqual([
    "NOTHING",
    "READY",
    "RETRYABLE",
    "COMPLETED",
  ]);
});
