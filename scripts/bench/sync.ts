// What synchronisation costs a till with a long history. The cloud is that of the tests.
import { randomUUID } from "node:crypto";
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { is, sql } from "../../main/database/layer/index.ts";
import { setDesktop } from "../../main/desktop/desktop.ts";
import { FakeDesktop } from "../../main/desktop/fake-desktop.ts";
import { priceCart } from "../../main/pricing/quotes/quote.ts";
import { createSale } from "../../main/sales/checkout/create-sale.ts";
import { ensureLocalSettings } from "../../main/sync/connection/settings.ts";
import { distrustMarks } from "../../main/sync/outgoing/marks.ts";
import { enqueueEnabledModuleSnapshots } from "../../main/sync/outgoing/materialize.ts";
import { probeScheduledCloudSync } from "../../main/sync/run/probe.ts";
import { syncNowFromScheduler } from "../../main/sync/run/sync-run.ts";
import { moduleKeys } from "../../shared/cloud/modules.ts";
import { startTestCloud, type TestCloud } from "../../test/cloud/cloud.ts";
import { connectTill } from "../../test/cloud/connect.ts";
import { measureStall, median, type Report } from "../measure.ts";

export const size = { products: 20_000, customers: 20_000, sales: 100_000, days: 365 };

/**
 * The function itself and not its result, so the client is asked for at each use and not while the
 * module loads.
 */
const db = getDatabaseClient;

/**
 * Each stage starts from the state that the previous one left: the first pass fills the queue, one
 * run works on it, the rest is settled by hand, and only then are a sale, an idle tick and a full
 * pass measured. Moving a row changes what it measures.
 */
export async function measure(report: Report): Promise<void> {
  async function reportStall(what: string, work: () => unknown): Promise<void> {
    const { totalMs, stallMs } = await measureStall(work);
    report(what, `${(totalMs / 1000).toFixed(2)} s, longest pause ${stallMs.toFixed(0)} ms`);
  }
  setDesktop(new FakeDesktop());
  const cloud = await startTestCloud();
  try {
    // The three modules named here stay off; all others are switched on for the till.
    const modules = moduleKeys.filter((key) => !["cloudBackup", "syncProductImages", "syncStoreLogo"].includes(key));
    await connectTill(cloud, modules);
    await reportStall("The very first pass, which queues everything", () => enqueueEnabledModuleSnapshots());
    // The label is built before the run starts, so it counts the queue before anything is sent.
    await reportStall(`A run with ${db().count("SyncOutbox")} events waiting`, syncNowFromScheduler);
    takeBacklogAsExchanged();
    // Not measured: it handles what is left, so that the runs after a sale have only that sale to
    // deal with.
    await runToSuccess();

    await measureRunAfterSale(report);
    await reportStall("An idle tick", () => probeScheduledCloudSync(ensureLocalSettings(), false));
    distrustMarks();
    await reportStall("A full pass", runToSuccess);
    // Half of the 10,000 are sales and half are stock movements, 5,000 each at most.
    sendAsAnotherTill(cloud, 10_000);
    await reportStall("Pulling and applying 10,000 sales and stock movements", runToSuccess);
    // A single changed row, so that the next pass over the catalog finds work. That pass only
    // queues; the run after it does the sending.
    db().update("Product", { id: db().get("Product", {}).id }, { name: "Nouveau nom" });
    await reportStall("Queuing the catalog after one changed product", () => enqueueEnabledModuleSnapshots());
    await reportStall("A run that sends 50 chunks, with the cloud's own work", syncNowFromScheduler);
  } finally {
    await cloud.stop();
    setDesktop(null);
  }
}

/**
 * A failed run can be a quick one, so it throws here instead of passing for a good time.
 */
async function runToSuccess(): Promise<void> {
  const { success, message } = await syncNowFromScheduler();
  if (!success) throw new Error(message);
}

/** Pushing the history 50 events at a time would take far longer than all that is measured. */
function takeBacklogAsExchanged(): void {
  // The events enter the inbox as already applied, under their own ids as remote ids. This must
  // come before the update below, since the SELECT finds them by the status that the update takes
  // away.
  db().run(sql`
    INSERT INTO SyncInbox (id, changeType, aggregateType, aggregateId, payloadJson, status, remoteId, idempotencyKey)
    SELECT id, eventType, aggregateType, aggregateId, payloadJson, 'APPLIED', id, idempotencyKey FROM SyncOutbox
    WHERE status = 'PENDING'`);
  db().update("SyncOutbox", { status: "PENDING" }, { status: "SYNCED" });
}

/**
 * At most 150 products, three to a sale, give 50 sales and as many runs. The splice takes the
 * products out of the array, which both ends the loop and keeps a product from being sold twice.
 */
async function measureRunAfterSale(report: Report): Promise<void> {
  const { token } = authenticateUserSession(db().get("User", { isRootSuperAdmin: true }).id, "PIN_LOGIN_SUCCESS");
  const products = db().many(
    "Product",
    { active: true, hasVariants: false, stockQuantity: is({ gte: 20 }) },
    { take: 150 },
  );
  const [ownMs, totalMs]: [number[], number[]] = [[], []];
  while (products.length >= 3) {
    const items = products.splice(0, 3).map(({ id }) => ({ productId: id, quantity: 1 }));
    const payments = [{ method: "CASH" as const, amountCents: priceCart(token, { items }).totalCents }];
    createSale(token, { clientRequestId: randomUUID(), items, payments });
    const run = await measureWithNetwork(runToSuccess);
    totalMs.push(run.totalMs);
    // A run of 40 ms with 25 ms inside fetch counts as 15 ms of our own. This holds for requests
    // made one after the other; two that overlap would both be subtracted in full.
    ownMs.push(run.totalMs - run.networkMs);
  }
  report("A run after a sale of three products, without network", `${median(ownMs).toFixed(1)} ms`);
  report("The same with its five requests on loopback", `${median(totalMs).toFixed(1)} ms`);
}

/**
 * Replaces the global fetch with one that adds up its own time, and puts the original back even
 * when the work fails. fetch settles once the headers of the response are there, so reading the
 * body counts as our own time.
 */
async function measureWithNetwork(work: () => Promise<void>): Promise<{ totalMs: number; networkMs: number }> {
  const { fetch } = globalThis;
  let networkMs = 0;
  globalThis.fetch = (...request) => {
    const startMs = performance.now();
    return fetch(...request).finally(() => {
      networkMs += performance.now() - startMs;
    });
  };
  try {
    // The order of the properties matters: they are evaluated from left to right, so networkMs is
    // read after the awaited work has added to it. The other way round it would be 0.
    return { totalMs: (await measureStall(work)).totalMs, networkMs };
  } finally {
    globalThis.fetch = fetch;
  }
}

/** Copies of this till's sales and movements, half and half, under new ids. */
function sendAsAnotherTill({ store }: TestCloud, count: number): void {
  for (const eventType of ["SALE_AGGREGATE_V1", "STOCK_MOVEMENT_APPENDED_V1"]) {
    for (const row of db().many("SyncOutbox", { eventType }, { take: count / 2 })) {
      // The ids that belong to this payload itself, found in its raw text under the keys "id" and
      // "clientRequestId". The pattern expects JSON without spaces around the colon.
      const own = new Set([...row.payloadJson.matchAll(/"(?:id|clientRequestId)":"([^"]+)"/g)].map(([, id]) => id));
      // The reviver compares values and not keys, so references inside the payload follow the
      // renamed ids: with "id":"a1", a "saleId":"a1" also becomes "a1-copy". An id that occurs
      // only under another key, such as a productId, stays and still points to a row of this till.
      const payload = JSON.parse(row.payloadJson, (_, value) => (own.has(value) ? `${value}-copy` : value));
      // A new idempotency key, so that the copy does not share that of the event it was made from.
      store.append("other", { ...row, aggregateId: `${row.aggregateId}-copy`, idempotencyKey: randomUUID(), payload });
    }
  }
}
