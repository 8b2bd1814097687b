/*
 * Exercises how ids from the cloud and from other devices are turned into local ids, against the
 * database of one test shop. The shop and its products are set up once, while sync rows and
 * translations are cleared before each test, so a test builds the mappings it needs itself. The
 * checks go from claiming a local store, through resolving single ids, to aliases, where a
 * received catalog snapshot serves as the proof. Refusals are matched on a fragment of their
 * French message, so rewording one of those breaks its test.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import {
  cloudStoreId,
  eventWith,
  type JournalEvent,
  joinStore,
  receive,
  rowsOf,
  sendAliases,
} from "../../../test/fixtures/sync-events.ts";
import { clearSyncTables } from "../../../test/fixtures/sync-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { type DatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { validSyncPayload } from "../contract/payload-shape.ts";
import { canResolveDomainSyncDependency, type DependencyScope, resolveSyncDependencyId } from "./dependencies.ts";
import { cloudEntityId, mappedLocalId, rememberCloudEntityId } from "./entity-map.ts";
import { resolveLocalCloudStore } from "./local-store.ts";
import { hasAppliedReferenceAlias } from "./received-aliases.ts";

let shop: TestShop;
let db: DatabaseClient;

beforeAll(async () => {
  shop = await openTestShop();
  db = getDatabaseClient();
  insertProduct({ id: "rice", sku: "RICE" });
  // The SKUs matter as much as the ids: the snapshot in the alias tests carries SHIRT and BLUE
  // under cloud ids, and these rows are what it has to meet.
  insertProduct({ id: "shirt", sku: "SHIRT" }, [{ id: "blue", sku: "BLUE" }]);
});
beforeEach(() => {
  clearSyncTables();
  // A leftover translation would change results: the probe test expects no row for "rice", and
  // `cloudEntityId` picks the earliest one it finds.
  db.delete("CloudEntityMap", {});
});
afterAll(() => shop.close());

test("a cloud store claims the only active store or the preferred one, and keeps it", () => {
  // A second active store makes the choice ambiguous, so a claim without a preferred store has to
  // fail.
  const annex = db.insert("Store", { code: "ANNEX", name: "Annexe" });
  // A blank id is refused before the database is queried.
  expect(() => resolveLocalCloudStore(" ")).toThrow("absent");
  expect(() => resolveLocalCloudStore(cloudStoreId)).toThrow("magasin local actif unique");
  expect(resolveLocalCloudStore(cloudStoreId, storeId())).toMatchObject({
    id: storeId(),
    cloudExternalId: cloudStoreId,
  });
  // No preference is needed now, because the bound store is found before the search for a single
  // active one.
  expect(resolveLocalCloudStore(cloudStoreId).id).toBe(storeId());
  expect(() => resolveLocalCloudStore(cloudStoreId, annex.id)).toThrow("ambigu ou différent");
  // Nothing is bound to "another", so this reaches the claim, which refuses a store that already
  // carries a cloud id.
  expect(() => resolveLocalCloudStore("another", storeId())).toThrow("déjà rattaché");
});

describe("dependencies", () => {
  test("a local id resolves to itself, and gets its self row unless it is only probed", () => {
    joinStore("till");
    expect(canResolveDomainSyncDependency({ cloudStoreId, entityType: "Product", cloudId: "rice" })).toBe(true);
    expect(canResolveDomainSyncDependency({ cloudStoreId, entityType: "Role", cloudId: "rice" })).toBe(false);
    // Must run before the resolve below, which writes the self row; here it shows that probing
    // wrote nothing.
    expect(mappedLocalId("Product", "rice")).toBeNull();
    expect(resolveSyncDependencyId("Product", "rice", { storeId: storeId() })).toBe("rice");
    expect(mappedLocalId("Product", "rice")).toBe("rice");
    // An id with neither a translation nor a row gives null, whereas "gone" below has a
    // translation to a missing row and throws.
    expect(resolveSyncDependencyId("Product", "unknown", { storeId: storeId() })).toBeNull();
  });

  test.each<[string, string, Partial<DependencyScope>, string]>([
    ["Product", "shirt", {}, "désigne deux entités locales différentes"],
    ["Product", "gone", {}, "ne désigne plus une entité locale existante"],
    ["ProductVariant", "blue", { storeId: "other" }, "appartient à un autre magasin"],
    ["ProductVariant", "blue", { productId: null }, "parent attendu (productId)"],
    ["Product", "rice", { saleId: "sale" }, "parent attendu (saleId)"],
  ])("%s %s with %o is refused", (entityType, cloudId, scope, message) => {
    // "shirt" is now ambiguous: it is a local product id and also a cloud id that translates to
    // "rice".
    rememberCloudEntityId("Product", "shirt", "rice");
    rememberCloudEntityId("Product", "gone", "deleted");
    expect(() => resolveSyncDependencyId(entityType, cloudId, { storeId: storeId(), ...scope })).toThrow(message);
  });

  test("a row is published under its earliest translation", () => {
    rememberCloudEntityId("Product", "remote-rice", "rice");
    // This call is also a write: with no translation yet, it stores the self row shirt/shirt. The
    // later "remote-shirt" is therefore second and does not win, while "rice" goes out as
    // "remote-rice".
    expect(cloudEntityId("Product", "shirt")).toBe("shirt");
    rememberCloudEntityId("Product", "remote-shirt", "shirt");
    expect(["rice", "shirt"].map((id) => cloudEntityId("Product", id))).toEqual(["remote-rice", "shirt"]);
  });
});

describe("aliases", () => {
  let proof: JournalEvent;
  beforeEach(async () => {
    joinStore("till");
    proof = eventWith(
      "CATALOG_SNAPSHOT_V1",
      { entity: "PRODUCT", id: "cloud-shirt", name: "Chemise", salePriceCents: 1, sku: "SHIRT", kind: "PRODUCT" },
      { entity: "VARIANT", id: "cloud-blue", name: "Bleue", productId: "cloud-shirt", sku: "BLUE" },
    );
    await receive([proof]);
  });

  // A function, since `proof` is only assigned in `beforeEach` and is replaced for each test.
  const origin = () => ({ sourceEventId: proof.remoteId, sourceRevision: "1", sourceEventType: proof.changeType });
  function aliasEvent(changes: object = {}, sourceDeviceId = "third"): JournalEvent {
    const event = eventWith("REFERENCE_ALIASES_V1");
    const rows = [{ id: "their-shirt", entityType: "Product", cloudId: "cloud-shirt", ...origin(), ...changes }];
    // The device id goes on both the event and its payload, because `readAliases` refuses an event
    // where the two differ.
    return {
      ...event,
      sourceDeviceId,
      payloadJson: JSON.stringify({ ...JSON.parse(event.payloadJson), sourceDeviceId, rows }),
    };
  }

  test("only proven translations are sent, and only once", () => {
    // This mapping is a candidate, as its two ids differ, but no applied snapshot holds a record
    // called "unproven".
    rememberCloudEntityId("Product", "unproven", "rice");
    const [event, ...others] = sendAliases();
    expect(event && rowsOf(event)).toEqual([
      { id: "shirt", entityType: "Product", cloudId: "cloud-shirt", ...origin() },
      { id: "blue", entityType: "ProductVariant", cloudId: "cloud-blue", ...origin() },
    ]);
    expect(validSyncPayload("REFERENCE_ALIASES_V1", JSON.parse(event?.payloadJson ?? ""))).toBe(true);
    expect([...others, ...sendAliases()]).toEqual([]);
  });

  test("a received alias counts for its sender alone, and is proven while its proof is kept", async () => {
    // An alias repeated in a second event is accepted: its current target equals the proven one,
    // and `addMapping` keeps the existing row.
    await receive([aliasEvent(), aliasEvent()]);
    const dependency = { cloudStoreId, entityType: "Product", cloudId: "their-shirt", sourceDeviceId: "third" };
    expect(canResolveDomainSyncDependency(dependency)).toBe(true);
    expect(canResolveDomainSyncDependency({ ...dependency, sourceDeviceId: "fourth" })).toBe(false);
    expect(hasAppliedReferenceAlias(dependency)).toBe(true);
    // Removes the proof but not the stored translation, so the answer turns false because the
    // alias is proven again on every call.
    db.delete("SyncInbox", { remoteId: proof.remoteId });
    expect(hasAppliedReferenceAlias(dependency)).toBe(false);
  });

  test("a received alias whose proof will never come is passed over", async () => {
    // With no inbox row for the proof, the alias is skipped before its target is worked out, so
    // `receive` succeeds and no translation is added.
    await receive([aliasEvent({ sourceEventId: "pruned" })]);
    const dependency = { cloudStoreId, entityType: "Product", cloudId: "their-shirt", sourceDeviceId: "third" };
    expect(canResolveDomainSyncDependency(dependency)).toBe(false);
  });

  // Each case departs from a valid alias in one respect, so it gets as far as the check it is
  // meant for. For instance, "cloud-shirt" equals its own cloud id, "cloud-blue" is a variant in
  // the proof and not a product, and "rice" is already another local product than the proven
  // "shirt".
  test.each<[object, string, string]>([
    [{ sourceRevision: "01" }, "third", "format des correspondances"],
    [{ id: "cloud-shirt" }, "third", "redondante ou ambiguë"],
    [{}, "elsewhere", "ne correspond pas à un référentiel reçu"],
    [{ entityType: "User" }, "third", "ne correspond pas à un référentiel reçu"],
    [{ cloudId: "cloud-blue" }, "third", "ne prouve pas une identité unique"],
    [{ id: "rice" }, "third", "désigne déjà une autre entité locale"],
  ])("an alias with %o from the device %s is refused", async (changes, deviceId, message) => {
    await expect(receive([aliasEvent(changes, deviceId)])).rejects.toThrow(message);
  });
});
