// The cloud's journal holds a version in which an old workstation turned a service into a product.

import { randomUUID } from "node:crypto";
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { newestReceived } from "../../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { envelopeOf } from "../contract/envelope.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";
import { type CatalogRow, catalogAggregateType, catalogEventType } from "./catalog-versions.ts";

/**
 * Runs whole syncs between a shop and a test cloud to show when a service that was turned into a
 * product gets its kind back. Each case publishes a service, appends altered copies of its row to
 * the cloud's journal through `receive`, then reads the product, the newest inbox row and the log
 * entries. `shop` and `cloud` are filled by the callback below, so the helpers are functions that
 * read them when called, not when the module loads.
 */
let shop: TestShop;
let cloud: TestCloud;
connectShopForEachTest(["receiveProductsCatalog"], (ready) => ({ shop, cloud } = ready));

const db = getDatabaseClient;
const sync = () => shop.request("cloudApi:syncNow", { token: shop.token });
const chunk = () => ({ aggregateType: catalogAggregateType, aggregateId: `${cloud.store.id}:0` });
const cloudRows = () => cloud.store.newestOf(chunk())?.payload.rows as CatalogRow[];
/**
 * Log ids end in a digest, so entries are counted by the prefix that names the kind of repair.
 */
const logged = (prefix: string) => db().count("SyncLog", { id: is({ startsWith: prefix }) });

/**
 * The fresh idempotency key lets the same rows be sent twice as two separate versions, which the
 * undoing version needs: it repeats the service exactly as first published.
 */
async function receive(rows: object[]): Promise<void> {
  const payload = { ...envelopeOf(catalogEventType, cloud.store.id, rows) };
  cloud.store.append("other", { eventType: catalogEventType, ...chunk(), idempotencyKey: randomUUID(), payload });
  await sync();
}

/** Sends a new service, and returns its row as the cloud has it. */
async function publishService(): Promise<CatalogRow> {
  insertProduct({ kind: "SERVICE", name: "Coupe" });
  await sync();
  return cloudRows()[0] as CatalogRow;
}

describe("a till that applied the damaged version", () => {
  async function damage() {
    const service = await publishService();
    // Before kinds were fixed, the applier took this change.
    writeCloudData(() => db().update("Product", { id: service.id }, { kind: "PRODUCT" }));
    // The local row is already a product by now, so this version changes no kind here and gets
    // applied. The journal then holds the sound version and the damaged one, and the next
    // `receive` adds the third that a restoration requires.
    await receive([{ ...service, kind: "PRODUCT" }]);
    return service;
  }

  test("takes the version that undoes it", async () => {
    const service = await damage();
    await receive([service]);
    expect([db().get("Product", { id: service.id }).kind, logged("catalog-service-restoration:")]).toEqual([
      "SERVICE",
      1,
    ]);
  });

  const addMovement = (productId: string) => {
    // A quantity of 0 is enough, because the check asks whether a stock movement exists and not
    // what the movements add up to.
    const movement = { type: "IN", sourceType: "MANUAL", quantity: 0, reason: "Inventaire" } as const;
    db().insert("StockMovement", { storeId: storeId(), productId, createdById: db().get("User", {}).id, ...movement });
  };

  // Each case fails another condition: the first version equals no earlier one, the second product
  // has a movement, and the third no longer matches the damaged version when compared with the
  // local row.
  test.each<[string, (id: string) => unknown, object]>([
    ["the version changes more than the kind", () => {}, { name: "Coupe homme" }],
    ["the product has had stock", addMovement, {}],
    ["the product differs from the damaged version", (id) => db().update("Product", { id }, { name: "Autre" }), {}],
  ])("refuses it if %s", async (_, use, changes) => {
    const service = await damage();
    writeCloudData(() => use(service.id));
    await receive([{ ...service, ...changes }]);
    expect(newestReceived().lastError).toMatch(/^Le type d’un produit ou service existant/);
    expect(db().get("Product", { id: service.id }).kind).toBe("PRODUCT");
  });
});

describe("a till that refused the damaged version", () => {
  // Unlike in `damage`, the local product is still a service when the damaged version arrives, so
  // that version is refused.
  async function refuse(changes: object) {
    const service = await publishService();
    await receive([{ ...service, kind: "PRODUCT", ...changes }]);
    // As after its last retry.
    db().update("SyncInbox", { status: "FAILED" }, { status: "QUARANTINED" });
    return service;
  }

  test("publishes the service again, and then lets the later versions through", async () => {
    const service = await refuse({});
    // This one sync has to queue the correction, get it confirmed and release the refused version,
    // since both log entries are expected right after it.
    expect(await sync()).toMatchObject({ success: true });
    expect(cloudRows()).toEqual([service]);
    expect([logged("inbox-catalog-kind-correction:"), logged("inbox-catalog-history-recovery:")]).toEqual([1, 1]);

    await receive([{ ...service, name: "Coupe homme" }]);
    expect(db().get("Product", { id: service.id })).toMatchObject({ kind: "SERVICE", name: "Coupe homme" });
  });

  // In the first case the name still differs once the kind is put back, so no correction is
  // queued. In the second the local price of 1 no longer matches the confirmed version, so the
  // refused one is never proven.
  test.each<[string, object, object]>([
    ["the version changes more than the kind", { name: "Coupe homme" }, {}],
    ["the local catalog differs from the confirmed version", {}, { salePriceCents: 1 }],
  ])("corrects nothing if %s", async (_, received, local) => {
    const { id } = await refuse(received);
    writeCloudData(() => db().update("Product", { id }, local));
    await sync();
    expect([logged("inbox-catalog-kind-correction:"), newestReceived().status]).toEqual([0, "QUARANTINED"]);
  });
});

test.each([
  ["without a kind", {}, "APPLIED"],
  ["as a section of goods", { kind: "PRODUCT" }, "QUARANTINED"],
])("a service in a section that an earlier version carried %s", async (_, kind, status) => {
  const service = await publishService();
  const { createdAt, updatedAt } = service;
  await receive([{ entity: "CATEGORY", id: "hair", name: "Coiffure", active: true, createdAt, updatedAt, ...kind }]);
  // This version carries the service without its section, so what is known about the section's
  // kind must come from the version received before.
  await receive([{ ...service, categoryId: "hair" }]);
  expect(newestReceived().status).toBe(status);
});
