/*
 * Exercises manual openings, the hardware test and the control list through shop requests, and
 * calls the network kick directly once. One shop and one user serve the whole run. Before a test
 * starts, the printers are reset and a new cash day is opened, so the list of the current session
 * starts empty. PIN failures belong to the user and outlive a test, which makes the order of the
 * refusal and locking tests matter.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { normalizePeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { auditedAs, auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { startNetworkDrawer } from "../../../test/fixtures/network-drawer.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../../test/fixtures/printers.ts";
import { addUserWith, openSession, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sendNetworkDrawerKick } from "./network-drawer.ts";
import type { openCashDrawer } from "./open-drawer.ts";

let shop: TestShop;
let token: string;
let userId: string;
let cashSessionId: string;
beforeAll(async () => {
  shop = await openTestShop();
  userId = addUserWith("Moussa", ["cash_drawer.open", "cash_drawer.read"]).id;
  token = openSession(userId);
});
// Two tests leave the day closed and others leave a different driver behind, so both are set anew
// here. The new day's id goes into `cashSessionId`, which the tests compare with recorded events.
beforeEach(async () => {
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse", { cashDrawer: { driver: "PRINTER_DRIVER" } });
  await closeCashDay(shop);
  cashSessionId = (await openCashDay(shop)).id;
});
afterAll(() => shop.close());

/**
 * The overrides are spread last, so they win over a valid request with the correct PIN.
 */
const open = (input: Partial<Parameters<typeof openCashDrawer>[1]> = {}) =>
  shop.request("cashDrawer:open", { token, input: { reason: "CASH_CHECK", userPin: pin, ...input } });
/**
 * Takes the pending request, not its result, so a test can await the same opening again for the
 * full event without opening the drawer twice.
 */
const outcomeOf = async (opening: ReturnType<typeof open>) => {
  const { hardwareStatus, hardwareMessage } = await opening;
  return `${hardwareStatus} ${hardwareMessage}`;
};
const current = () => shop.request("cashDrawer:listCurrentSession", { token });

test("a network drawer gets its pulse, and one that is switched off is recorded as a failure", async () => {
  const drawer = await startNetworkDrawer();
  const address = `127.0.0.1:${drawer.settings.networkPort}`;
  configurePeripherals(null, { cashDrawer: drawer.settings });
  expect(await outcomeOf(open())).toBe(`SENT Commande ESC/POS envoyée à ${address}.`);
  // Pin 5 becomes connector 1. Times are halved and rounded up: 3 ms gives 1.5, sent as 2, and 510
  // ms gives 255, the largest value one byte holds.
  configurePeripherals(null, { cashDrawer: { ...drawer.settings, pin: 5, pulseOnMs: 3, pulseOffMs: 510 } });
  await open();
  // The kick resolves once our side has written the bytes, which may be before the drawer has read
  // them, hence the polling.
  await expect
    .poll(() => drawer.commands)
    .toEqual([
      [27, 112, 0, 60, 120],
      [27, 112, 1, 2, 255],
    ]);
  // The settings still hold the port that has just been closed, so the next connection is refused.
  // The failure is recorded as an event too, and the list shows the newest first.
  await drawer.stop();
  expect(await outcomeOf(open())).toBe(`FAILED Échec ouverture tiroir : connect ECONNREFUSED ${address}`);
  expect((await current()).events.map(({ hardwareStatus }) => hardwareStatus)).toEqual(["FAILED", "SENT", "SENT"]);
});

test("a network drawer that has not answered after 2.5 s is given up", async () => {
  const drawer = await startNetworkDrawer();
  onTestFinished(drawer.stop);
  // The fake clock must be in place before the kick sets its timer. Nothing is awaited between the
  // kick and the jump of 2500 ms, so the connection gets no chance to complete first. Real timers
  // then return before the rejection is awaited.
  vi.useFakeTimers();
  const kick = sendNetworkDrawerKick(normalizePeripheralConfig({ cashDrawer: drawer.settings }).cashDrawer);
  vi.advanceTimersByTime(2500).useRealTimers();
  await expect(kick).rejects.toThrow("Délai de connexion au tiroir dépassé.");
});

// The last column counts print jobs: one when the driver passes on the opening, none when the
// drawer is disabled, the printer is missing or the network address is absent. A missing address
// throws inside the promise, which turns it into a recorded failure.
test.each([
  ["DISABLED", "Caisse", "NOT_CONFIGURED Tiroir non configuré.", 0],
  ["PRINTER_DRIVER", null, "SENT Travail d’ouverture transmis au pilote Bureau.", 1],
  ["PRINTER_DRIVER", "X", "FAILED Échec ouverture tiroir : L’imprimante système « X » est introuvable.", 0],
  [
    "NETWORK_ESC_POS",
    null,
    "FAILED Échec ouverture tiroir : L’adresse réseau de l’imprimante ESC/POS est obligatoire.",
    0,
  ],
] as const)("%s with the receipt printer %s is recorded with its outcome", async (driver, printer, outcome, jobs) => {
  configurePeripherals(printer, { cashDrawer: { driver } });
  const opening = open({ reason: "OTHER", note: " Pièce coincée " });
  expect(await outcomeOf(opening)).toBe(outcome);
  expect(printedBy(shop.desktop)).toHaveLength(jobs);
  const event = await opening;
  expect(event).toMatchObject({ cashSessionId, note: "Pièce coincée", openedByName: "Moussa", approvedByName: null });
  expect(auditRowsOf(event.id)).toMatchObject([
    { action: "cash_drawer.opened", metadata: { hardwareStatus: event.hardwareStatus } },
  ]);
});

// The order of the checks shows here: note, cash day, then PIN. The last opening has the right PIN
// but fails on the closed day before the PIN is compared, so the failure counted for "0000" is
// still there when this test ends.
test("a refused opening neither moves the drawer nor leaves a record", async () => {
  await expect(open({ reason: "OTHER", note: " " })).rejects.toThrow("CASH_DRAWER_NOTE_REQUIRED");
  await expect(open({ userPin: " " })).rejects.toThrow("CASH_DRAWER_PIN_REQUIRED");
  await expect(open({ userPin: "0000" })).rejects.toThrow("CASH_DRAWER_PIN_INVALID");
  expect((await current()).events).toEqual([]);
  await closeCashDay(shop);
  await expect(open()).rejects.toThrow("CASH_SESSION_REQUIRED");
  expect(await current()).toEqual({ cashSession: null, events: [] });
  expect(shop.desktop.printPages).toEqual([]);
});

test("wrong PINs are audited, and five lock the PIN", async () => {
  // A correct PIN clears the failures left by the test before; otherwise fewer than five wrong
  // ones would lock it.
  await open();
  // The seven guesses overlap, so they can pass the first lock check together. The lock is read
  // again after the comparison: five are counted as wrong, and the other two find the PIN locked.
  // Sorting makes the assertion independent of which guess finishes first.
  const attempts = await Promise.allSettled(Array.from({ length: 7 }, () => open({ userPin: "0000" })));
  const refusals = attempts.map((attempt) => attempt.status === "rejected" && attempt.reason.message.split(":")[0]);
  expect(refusals.sort()).toEqual([...Array(5).fill("CASH_DRAWER_PIN_INVALID"), ...Array(2).fill("PIN_LOCKED")]);
  await expect(open()).rejects.toThrow("PIN_LOCKED");
  expect(auditedAs("cash_drawer.pin_refused").at(-1)).toMatchObject({ failedPinAttempts: 5 });
  // The lock refuses even the correct PIN, so it is lifted in the database for the tests that
  // follow.
  getDatabaseClient().update("User", { id: userId }, { failedPinAttempts: 0, pinLockedUntil: null });
});

test("the hardware test needs the PIN but no cash day, and is only audited", async () => {
  await closeCashDay(shop);
  // Earlier tests have stored events, so the count is compared with this one and not with zero.
  const events = getDatabaseClient().count("CashDrawerEvent");
  await expect(shop.request("cashDrawer:test", { token, userPin: "" })).rejects.toThrow("CASH_DRAWER_PIN_REQUIRED");
  const message = "Travail d’ouverture transmis au pilote Caisse.";
  expect(await shop.request("cashDrawer:test", { token, userPin: pin })).toEqual({ status: "SENT", message });
  expect(auditedAs("cash_drawer.hardware_tested")).toEqual([
    { driver: "PRINTER_DRIVER", hardwareStatus: "SENT", hardwareMessage: message },
  ]);
  expect(getDatabaseClient().count("CashDrawerEvent")).toBe(events);
});

test("the training profile sends nothing", async () => {
  process.argv.push("--orvela-pos-training");
  // The argument has to stay until the opening has settled, and is removed even on failure so that
  // later tests reach the drawer again.
  const outcome = await outcomeOf(open()).finally(() => process.argv.pop());
  expect(outcome).toBe("SIMULATED Ouverture du tiroir simulée en mode formation.");
  expect(shop.desktop.printPages).toEqual([]);
});

test("the control list filters, pages, and counts all that matches", async () => {
  await open({ note: "a" });
  await open({ note: "b", reason: "OTHER" });
  // Without a configured driver, the third opening is recorded as not configured. That gives the
  // filters a different status, and the search a hardware message to find.
  configurePeripherals(null);
  await open({ note: "c" });
  const list = (filters: object) => shop.request("cashDrawer:list", { token: shop.token, cashSessionId, ...filters });
  const notes = async (filters: object) => (await list(filters)).items.map(({ note }) => note).join("");
  expect(await notes({ reason: "CASH_CHECK", hardwareStatus: "ALL", userId })).toBe("ca");
  expect(await notes({ hardwareStatus: "SENT" })).toBe("ba");
  expect(await notes({ search: "non configuré" })).toBe("c");
  expect(await notes({ from: "2999-01-01T00:00:00Z" })).toBe("");
  // Without a cash day or a period, a worker thread searches.
  expect(await notes({ cashSessionId: undefined, search: "moussa", pageSize: 3 })).toBe("cba");
  // With the newest first, page 1 holds c and b, and page 2 holds a. The total and the summary
  // still cover the three matches.
  expect(await list({ search: "moussa", page: 2, pageSize: 2 })).toMatchObject({
    items: [{ note: "a" }],
    total: 3,
    summary: { count: 3, notConfiguredCount: 1, sentCount: 2, failedCount: 0, simulatedCount: 0, otherReasonCount: 1 },
  });
  // A trigger key makes an event automatic. Its stored reason remains CASH_CHECK, yet that filter
  // now leaves it out and AUTOMATIC finds it.
  getDatabaseClient().update("CashDrawerEvent", { note: "a" }, { triggerKey: "SALE:a" });
  expect(await notes({ reason: "CASH_CHECK" })).toBe("c");
  expect((await list({ reason: "AUTOMATIC" })).items).toMatchObject([{ note: "a", isAutomatic: true }]);
  await expect(shop.request("cashDrawer:list", { token })).rejects.toThrow("FORBIDDEN");
});
