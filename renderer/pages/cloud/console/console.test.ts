/*
 * Checks `syncHealth`, which reduces a sync status and its queue counts to one state with an
 * optional remedy, and `configurationPayload`, which turns the typed form into what is saved. The
 * health tests start from a till at rest and override only what a case is about. Several cases
 * hold two problems at once and so fix which of them is reported first.
 */
import { expect, test } from "vitest";
import { noReplyMessages } from "../../../../shared/cloud/messages.ts";
import { normalizeModules } from "../../../../shared/cloud/modules.ts";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import type { CloudSyncStatus } from "../records.ts";
import { configurationPayload, formFromSettings } from "./connection-form.ts";
import { syncHealth } from "./sync-health.ts";

/**
 * Real French texts are needed because the last test looks for fragments of the messages.
 */
const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

/**
 * The nine synced entries show that finished work doesn't keep a till from being in sync.
 */
const noCounts = {
  pending: 0,
  syncing: 0,
  synced: 9,
  failed: 0,
  conflicts: 0,
  quarantined: 0,
  inboxPending: 0,
  inboxFailed: 0,
  inboxBlocked: 0,
};
/**
 * Together with `noCounts` this reads as "inSync". A change here shifts the starting point of each
 * health test.
 */
const atRest = {
  status: "READY",
  storeId: "store",
  hasDeviceToken: true,
  offlineSince: null,
  revisionLag: 0,
  autoSyncEnabled: true,
  lastSuccessfulSyncAt: "2026-03-01T08:00:00.000Z",
  keptModules: [] as CloudSyncStatus["keptModules"],
  accessUnderReview: [] as string[],
  missingRights: [] as string[],
  awaitedRecords: [] as string[],
};
/**
 * Used by two rows that differ only in `lastError`: the message for a run that timed out gives
 * "offline", and a revoked device gives "failed".
 */
const cutOff = { status: "ERROR", offlineSince: "2026-03-01T09:00:00.000Z" };
/**
 * One module is on by default, since a till without modules reads as "noModules" and would hide
 * the state under test. The cast accepts loosely typed overrides, so the type checker won't catch
 * a misspelt field in a row.
 */
const healthOf = (status: object, counts: object = {}, modules = { syncSuppliers: true }) =>
  syncHealth(
    { ...atRest, ...status, queueCounts: { ...noCounts, ...counts } } as CloudSyncStatus,
    normalizeModules(modules),
  );

// The order of precedence shows in the mixed rows: one conflict outranks four failed entries, so
// does one quarantined entry, and a disabled till reads as "disabled" despite its conflict.
test.each([
  [{}, {}, "inSync", undefined],
  [{ autoSyncEnabled: false }, {}, "manual", undefined],
  [{ lastSuccessfulSyncAt: null }, {}, "neverSynced", undefined],
  [{ storeId: null }, {}, "notConfigured", { name: "configuration" }],
  [{ status: "NOT_CONFIGURED" }, {}, "notConfigured", { name: "configuration" }],
  [{ revisionLag: 2 }, {}, "waiting", undefined],
  [{}, { inboxPending: 1 }, "waiting", undefined],
  [{ keptModules: ["sendAuditLogs"] }, {}, "partlyShared", undefined],
  [{ missingRights: ["sync:write:users"] }, {}, "recordsKept", undefined],
  [{ keptModules: ["sendSalesPayments"] }, { pending: 3 }, "salesKept", undefined],
  [{ status: "DISABLED" }, { conflicts: 1 }, "disabled", { name: "configuration" }],
  [{ ...cutOff, lastError: noReplyMessages.runTimedOut }, { failed: 4 }, "offline", { name: "logs" }],
  [{ ...cutOff, lastError: "Appareil révoqué." }, { failed: 4 }, "failed", { name: "logs" }],
  [{ status: "ERROR" }, { conflicts: 1, failed: 4 }, "conflicts", { name: "conflicts" }],
  [{ status: "ERROR" }, { quarantined: 1, failed: 4 }, "notSent", { name: "outbox", status: "QUARANTINED" }],
  [{ status: "ERROR" }, { inboxBlocked: 1 }, "notApplied", { name: "inbox" }],
  [{ status: "ERROR" }, { pending: 3 }, "failed", { name: "logs" }],
])("the status %j with the counts %j reads as %s", (status, counts, state, remedy) => {
  // `toEqual` treats an undefined key like a missing one, so rows without a remedy pass either
  // way.
  expect(healthOf(status, counts)).toEqual({ state, remedy });
});

test("names the users and roles that two tills have changed differently", () => {
  expect(healthOf({ accessUnderReview: ["awa"] })).toEqual({ state: "access", names: ["awa"] });
  // The blocked entries don't replace the "access" state; they only add the inbox as its remedy.
  const whileSalesWait = healthOf({ accessUnderReview: ["awa"], status: "ERROR" }, { inboxBlocked: 2 });
  expect(whileSalesWait).toEqual({ state: "access", names: ["awa"], remedy: { name: "inbox" } });
});

test("says which right another till may lack while received data waits for its records", () => {
  const awaitedRecords = ["Il manque un produit."];
  const health = { state: "recordsAwaited", messages: awaitedRecords, remedy: { name: "inbox" } };
  expect(healthOf({ status: "ERROR", awaitedRecords }, { inboxFailed: 2 })).toEqual(health);
});

test("a till that shares nothing is not called in sync", () => {
  expect(healthOf({}, {}, { syncSuppliers: false }).state).toBe("noModules");
});

test("a save holds only the fields that the user may change, and empty texts as null", () => {
  const form = { ...formFromSettings(null), enabled: true, apiUrl: "https://cloud.example.com" };
  // The typed address must be absent here, not null, since this user may not change the
  // connection. The interval goes from the text "5" to the number 5.
  expect(configurationPayload(form, { connect: false, schedule: true }, t)).toEqual({
    autoSyncEnabled: false,
    autoSyncIntervalMinutes: 5,
  });
  expect(configurationPayload(form, { connect: true, schedule: false }, t)).toEqual({
    enabled: true,
    apiUrl: "https://cloud.example.com",
    activationCode: null,
    organizationId: null,
    storeId: null,
    deviceId: null,
  });
});

test("an interval that can't be kept stops the save, and so does a code without an address", () => {
  const form = { ...formFromSettings(null), autoSyncIntervalMinutes: "75" };
  expect(() => configurationPayload(form, { connect: false, schedule: true }, t)).toThrow("de 1 à 60");
  // The same 75 passes without the right to the schedule, because the interval is then not read at
  // all.
  expect(configurationPayload(form, { connect: true, schedule: false }, t)).toMatchObject({ enabled: false });
  const code = { ...formFromSettings(null), activationCode: "ABC" };
  expect(() => configurationPayload(code, { connect: true, schedule: true }, t)).toThrow(
    "URL API Cloud est obligatoire",
  );
});
