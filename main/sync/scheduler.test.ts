/*
 * Drives the cloud scheduler against a test cloud without waiting for real time. The global timer
 * functions are replaced so that the scheduler's next tick lands in `armed`, from where `tick()`
 * fires it by hand. Once the run has ended, `tick()` tells which cloud paths were called and how
 * soon the next tick is due, and the tests compare these two. The table at the end leaves the
 * timer aside and checks what the probe concludes from a given state.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TestCloud } from "../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../test/cloud/connected-shop.ts";
import { answering, changingReply, type Fault } from "../../test/cloud/faults.ts";
import type { CloudDevice } from "../../test/cloud/store.ts";
import { insertOutboxRow } from "../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../test/shop.ts";
import { now } from "../runtime/clock.ts";
import { ensureLocalSettings, updateLocalSettings } from "./connection/settings.ts";
import { askForNews } from "./news.ts";
import { probeScheduledCloudSync } from "./run/probe.ts";
import { syncNowFromScheduler } from "./run/sync-run.ts";
import {
  restartCloudSyncScheduler,
  stopCloudSyncScheduler,
  triggerCloudSyncSoon,
  waitForCloudSyncRun,
} from "./scheduler.ts";

let shop: TestShop;
let cloud: TestCloud;
let device: CloudDevice;
connectShopForEachTest(["syncSuppliers"], (ready) => {
  ({ shop, cloud, device } = ready);
});

// Only the scheduler's timer is a fake: requests need the real ones for their time-outs.
let armed: { fire(): void; delayMs: number } | null = null;
beforeEach(() => {
  // The real functions are kept before the stubs replace them: the stubs pass other timers on, and
  // would otherwise call themselves.
  const { setTimeout, clearTimeout } = globalThis;
  // Has no `hasRef`, unlike a real Node timer. That is how the stub of `clearTimeout` tells the
  // two apart.
  const schedulersTimer = { unref: () => schedulersTimer };
  vi.stubGlobal("setTimeout", (fire: () => void, delayMs: number, ...rest: []) => {
    // The scheduler's callback is recognised by its function name. If that name changes, its ticks
    // go to the real timer and `armed` stays null.
    if (fire.name !== "startTick") return setTimeout(fire, delayMs, ...rest);
    armed = { fire, delayMs };
    return schedulersTimer;
  });
  vi.stubGlobal("clearTimeout", (timer: NodeJS.Timeout) => {
    if (timer?.hasRef === undefined && timer) armed = null;
    else clearTimeout(timer);
  });
  // The tests expect exact delays, so chance has to give the same number each time.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
  armed = null;
  updateLocalSettings({ autoSyncEnabled: true });
});
afterEach(() => {
  // Stops while the stubs are still in place, because the real `clearTimeout` does not know the
  // fake timer.
  stopCloudSyncScheduler();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const addSupplier = () => shop.request("suppliers:create", { token: shop.token, supplier: { name: "Moulin" } });
const later = (minutes: number) => shop.setTime(new Date(Date.now() + minutes * 60_000));

/** Fires the armed tick, and tells what it asked the cloud and in how many seconds the next one comes. */
async function tick() {
  // `armed` is emptied before the tick fires, so a `next` of null means that the run armed no new
  // tick.
  const due = armed;
  armed = null;
  due?.fire();
  await waitForCloudSyncRun();
  return { asked: askedSince(), next: nextInSeconds() };
}
/**
 * Empties the list of calls, so each answer covers what came since the last one. A path called
 * several times is named once, at its first place: `/sync/head` becomes `head`.
 */
const askedSince = () => [...new Set(cloud.calls.splice(0).map(({ path }) => path.slice("/sync/".length)))].join(" ");
const nextInSeconds = () => armed && armed.delayMs / 1000;

test("an idle till asks once per heartbeat, and a change is sent at the next tick", async () => {
  await restartCloudSyncScheduler();
  expect(nextInSeconds()).toBe(1);
  expect([await tick(), await tick()]).toEqual([
    { asked: "head", next: 5 },
    { asked: "", next: 5 },
  ]);
  // Just past the heartbeat of 5 minutes. Firing ticks does not move the clock, which is why the
  // second tick above asked for nothing.
  later(5.1);
  expect([await tick(), await tick()]).toEqual([
    { asked: "head", next: 5 },
    { asked: "", next: 5 },
  ]);
  await addSupplier();
  expect([await tick(), await tick()]).toEqual([
    { asked: "events ack push", next: 5 },
    { asked: "", next: 5 },
  ]);
});

test("whoever needs the news now gets them between two heartbeats, unless the till asks for none by itself", async () => {
  await restartCloudSyncScheduler();
  await tick();
  await Promise.all([askForNews(), askForNews()]);
  expect([askedSince(), nextInSeconds()]).toEqual(["head", 5]);
  updateLocalSettings({ autoSyncEnabled: false });
  await askForNews();
  expect(askedSince()).toBe("");
});

test("failures slow the ticks down to the heartbeat, until somebody asks or the cloud takes something again", async () => {
  await restartCloudSyncScheduler();
  cloud.isOffline = true;
  const delays = [];
  // The delay doubles from 30 seconds. After 240 it would be 480, but it is capped at the 300 of
  // the heartbeat, so the fifth and sixth failures give the same.
  for (let count = 0; count < 6; count++) delays.push((await tick()).next);
  // The cloud is still offline. Being asked starts the delay over at 30, and the second request in
  // a row does not double it to 60.
  await askForNews();
  await askForNews();
  expect([...delays, nextInSeconds()]).toEqual([30, 60, 120, 240, 300, 300, 30]);
  // Throws away the calls made while offline, so that the next tick reports its own alone.
  askedSince();
  cloud.isOffline = false;
  expect(await tick()).toEqual({ asked: "head", next: 5 });

  // A conflict left in the queue does not slow the ticks down as long as the cloud takes the new
  // supplier.
  insertOutboxRow({ status: "CONFLICT" });
  await addSupplier();
  expect((await tick()).next).toBe(5);
  // The payload is not valid JSON, so this row cannot be sent, and the delay is back at the first
  // step for failures.
  insertOutboxRow({ payloadJson: "{" });
  expect((await tick()).next).toBe(30);
});

test("a stopped scheduler starts no run and arms no tick until it is restarted with automatic sync on", async () => {
  await restartCloudSyncScheduler();
  // The stop arrives in the middle of the tick's own request. The run still ends, but must not arm
  // another tick.
  cloud.failNext("/sync/head", () => {
    stopCloudSyncScheduler();
    return null;
  });
  expect(await tick()).toEqual({ asked: "head", next: null });
  await triggerCloudSyncSoon();
  expect(nextInSeconds()).toBeNull();
  await restartCloudSyncScheduler();
  expect(nextInSeconds()).toBe(1);
  updateLocalSettings({ autoSyncEnabled: false });
  await restartCloudSyncScheduler();
  expect(nextInSeconds()).toBeNull();
});

/**
 * Returns a function because the table is built before a test has its `cloud`. The fault is set
 * when the case is arranged.
 */
const head = (fault: Fault) => () => cloud.failNext("/sync/head", fault);

const inMinutes = (minutes: number) => new Date(now().getTime() + minutes * 60_000);

/**
 * The first run may only read, so the supplier's change stays on the till. The rights come back
 * after that run, and the probe has to notice that the change can leave now.
 */
async function keepAndAllow() {
  device.capabilities = ["sync:read"];
  await addSupplier();
  await syncNowFromScheduler();
  device.capabilities = ["*"];
}

// Each case gives its name, its arrangement, the expected reason and whether the run must look for
// local changes. 361 minutes is one more than six hours. A retry in 30 minutes is left alone, but
// one 525,600 minutes (365 days) ahead can only stem from a wrong clock and counts as due. A head
// revision has to be text: "2" is news, the number 1 is a failed check.
test.each<[string, () => unknown, string, boolean]>([
  ["a local change", addSupplier, "LOCAL_CHANGES", true],
  ["six hours without a full pass", () => later(361), "LOCAL_CHANGES", true],
  ["an expired claim", () => insertOutboxRow({ status: "SYNCING" }), "LOCAL_QUEUE", false],
  ["a retry that is not due", () => insertOutboxRow({ status: "FAILED", nextRetryAt: inMinutes(30) }), "IDLE", false],
  [
    "a retry from while the clock was a year ahead",
    () => insertOutboxRow({ status: "FAILED", nextRetryAt: inMinutes(525_600) }),
    "LOCAL_QUEUE",
    false,
  ],
  [
    "a claim from then",
    () => insertOutboxRow({ status: "SYNCING", leaseExpiresAt: inMinutes(525_600) }),
    "LOCAL_QUEUE",
    false,
  ],
  ["a newer head", head(changingReply(() => ({ headRevision: "2" }))), "REMOTE_CHANGES", false],
  ["a head that is no revision", head(changingReply(() => ({ headRevision: 1 }))), "REMOTE_CHECK_FAILED", false],
  ["a cloud without a head", head(answering(404)), "LEGACY_SERVER", true],
  ["a capability that was given back", keepAndAllow, "LOCAL_CHANGES", true],
])("the probe finds %s", async (_, arrange, reason, materializeSnapshots) => {
  await arrange();
  expect(await probeScheduledCloudSync(ensureLocalSettings(), true)).toMatchObject({ reason, materializeSnapshots });
});
