/*
 * Exercises the record file format and the file store against a real directory. Before each test
 * the directory is wiped and a new store writes generation 1 of one ticket, which the helpers then
 * address by revision. The tests damage files, queue competing changes or make a chosen file step
 * throw, then compare what the store returns with what is left on disk. The cases that need
 * symbolic links run only where the system allows them.
 */
import "../../../test/setup.ts";
import { createHash } from "node:crypto";
import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, expect, test } from "vitest";
import { canMakeLinks } from "../../../test/fixtures/file-system.ts";
import { draftOf } from "../../../test/fixtures/sales.ts";
import { getRecoveryDirectory } from "../../runtime/profile.ts";
import {
  type CartRecoveryRecord,
  createEmptyRecoveryRecord,
  serializeRecord,
  suspendedRecoveryExpiresAt,
} from "./record.ts";
import { CartRecoveryFileStore } from "./record-store.ts";
import type { FileStep } from "./recovery-directory.ts";

let store: CartRecoveryFileStore;
let record: CartRecoveryRecord;
const inRoot = (...names: string[]) => path.join(getRecoveryDirectory(), ...names);
/**
 * Takes text as well as a number, so that a test can build a name such as "01".
 */
const generation = (revision: number | string) => inRoot(`${record.draftId}.${revision}.json`);
/**
 * The ticket's id is random, so it is cut from the names to make the lists comparable.
 */
const entries = () =>
  readdirSync(inRoot())
    .map((name) => name.replace(`${record.draftId}.`, ""))
    .sort();
/**
 * The blank at the start and the line break at the end of the note are there to be trimmed.
 */
const draft = draftOf({ id: "rice", salePriceCents: 1000 }, 2, { note: " Café ☕ pour Inês\n" });
/**
 * Even an empty change writes a new generation, one revision higher.
 */
const touch = (revision: number) => store.update(record.draftId, revision, () => ({}));

beforeEach(async () => {
  rmSync(inRoot(), { recursive: true, force: true });
  store = new CartRecoveryFileStore();
  const owner = { storeId: "store", userId: "user" };
  record = await store.create(createEmptyRecoveryRecord(owner, { registerId: "till", cashSessionId: "day" }, draft));
});

test("a file holds the trimmed record and the digest of its members in character order", () => {
  const text = readFileSync(generation(1), "utf8");
  const { checksum, ...members } = JSON.parse(text);
  // Collects the member names at every depth. As the second argument of JSON.stringify, the sorted
  // list fixes the order of members in nested objects too.
  const keys = [...text.matchAll(/"(\w+)":/g)].map((match) => match[1] ?? "").sort();

  expect(text).toMatch(/^\{"schemaVersion":1,"draftId":".+"quarantineReason":null,"checksum":"\w+"\}\n$/);
  expect(members.draft.note).toBe("Café ☕ pour Inês");
  expect(checksum).toBe(createHash("sha256").update(JSON.stringify(members, keys)).digest("hex"));
});

const frozenSale = { clientRequestId: "key", items: [{ productId: "rice", quantity: 1 }], payments: draft.payments };
const submitted = { clientRequestId: "key", requestHash: "0".repeat(64), frozenSale };
const paidWith = (payment: object) => ({ draft: { ...draft, payments: [{ amountCents: 1, ...payment }] } });
// Each row lays its changes over a sound DRAFT record, and its title has to occur in the error.
// The quote that opens the third title is needed: without it, the text would also match the
// SUBMITTING/COMPLETED message.
test.each<[string, object]>([
  ["SUBMITTING/COMPLETED recovery metadata is incomplete.", { state: "SUBMITTING" }],
  ["Editable recovery contains submission metadata.", submitted],
  ['"COMPLETED recovery metadata is incomplete.', { state: "COMPLETED", ...submitted }],
  ["Non-completed recovery contains a sale result.", { saleTotalCents: 0 }],
  ["Quarantine reason is inconsistent.", { state: "QUARANTINED" }],
  ["Frozen sale key is inconsistent.", { state: "SUBMITTING", ...submitted, clientRequestId: "other" }],
  ["Unknown legacy Mobile Money provider.", paidWith({ method: "MOBILE_MONEY", reference: "Wave" })],
  ["method", paidWith({ method: "CARD" })],
  ["reference", paidWith({ method: "CASH", reference: "M-Pesa" })],
  ["items", { draft: { ...draft, items: [] } }],
  ["value", { draft: { ...draft, globalDiscount: { ...draft.globalDiscount, value: "12.345" } } }],
])("an unsound record is not written: %s", (issue, changes) => {
  expect(() => serializeRecord({ ...record, ...changes })).toThrow(issue);
});

test("older records stay valid: a provider known by its name, a suspension without an end", () => {
  expect(
    serializeRecord({ ...record, ...(paidWith({ method: "MOBILE_MONEY", reference: "M-Pesa" }) as object) }),
  ).toContain("M-Pesa");
  // Payments have to be empty, because a suspended ticket with money on it has no expiry. The
  // record stores no end, so it gets one day from its last update.
  const unpaid = { ...draft, payments: [] };
  const suspended = { ...record, draft: unpaid, state: "SUSPENDED", updatedAt: "2025-03-01T09:15:00.000Z" } as const;
  expect(suspendedRecoveryExpiresAt(suspended)).toBe("2025-03-02T09:15:00.000Z");
});

test("changes run in call order, a stale one fails alone, and two generations stay", async () => {
  // All three are queued at once. The first lifts the ticket to revision 2, the second still
  // expects 1 and fails, and the third finds the 2 it expects.
  const outcomes = await Promise.allSettled([touch(1), touch(1), touch(2)]);

  expect(outcomes).toMatchObject([
    { value: { revision: 2 } },
    { reason: { code: "RECOVERY_REVISION_CONFLICT" } },
    { value: { revision: 3 } },
  ]);
  // Writing revision 3 removed everything below 2.
  expect(entries()).toEqual(["2.json", "3.json", "quarantine"]);
  // One ticket is counted, though both of its files move.
  expect(await store.archiveAll("DATABASE_RESTORED")).toBe(1);
  expect(readdirSync(inRoot("quarantine")).join()).toMatch(/^([\dT-]+Z-DATABASE_RESTORED-[\w-]{36}\.recovery,?){2}$/);
});

test("what cannot be trusted goes into quarantine, and the previous generation takes over", async () => {
  await touch(1);
  const sound = readFileSync(generation(2), "utf8");
  // Still valid JSON, but the checksum was made for a quantity of 2.
  writeFileSync(generation(2), sound.replace('"quantity":2', '"quantity":9'));
  // The name says revision 3 and the content says 2.
  writeFileSync(generation(3), sound);
  writeFileSync(generation(4), "");
  // Blanks after the JSON do not harm it, so only the size, just over 256 KiB, speaks against this
  // file.
  writeFileSync(generation(5), serializeRecord({ ...record, revision: 5 }).padEnd(256 * 1024 + 1));
  // Sound in itself and with the highest revision, so it would win if the link to it were
  // followed.
  writeFileSync(inRoot("..", "outside.json"), serializeRecord({ ...record, revision: 6 }));
  if (canMakeLinks) symlinkSync(inRoot("..", "outside.json"), generation(6));
  copyFileSync(generation(1), generation("01"));
  mkdirSync(inRoot("folder"));

  expect(await store.readAll()).toEqual({ records: [record], correlationId: expect.any(String) });
  // Generations 2 to 5, the "01" copy and the folder make six; the link is the seventh.
  expect(readdirSync(inRoot("quarantine"))).toHaveLength(canMakeLinks ? 7 : 6);
  // The bad entries are gone by now, so the second load has nothing to report.
  expect(await store.readAll()).toEqual({ records: [record], correlationId: null });
});

test.each<FileStep>(["before_mkdir", "during_temp_write", "before_rename"])(
  "a write that fails at %s leaves the previous generation and no temporary file",
  async (failing) => {
    // The plain error thrown here has to reach the caller as an AppError with the persistence
    // code.
    store.faultInjector = (step) => {
      if (step === failing) throw new Error("ENOSPC");
    };
    await expect(touch(1)).rejects.toMatchObject({ code: "RECOVERY_PERSISTENCE_REQUIRED" });
    expect(entries()).toEqual(["1.json", "quarantine"]);
  },
);

test("a removal that is cut short leaves the newest generation, never an older one", async () => {
  await touch(1);
  let deletions = 0;
  // Set after the update, so only the deletions of the removal count. The first goes through and
  // the second fails.
  store.faultInjector = (step) => {
    if (step === "before_delete" && ++deletions === 2) throw new Error("power cut");
  };
  await expect(store.remove(record.draftId, 2)).rejects.toThrow("power cut");
  // The older file went first. In the other order, the next load would bring back revision 1 as
  // the current ticket.
  expect(entries()).toEqual(["2.json", "quarantine"]);
});

test.runIf(canMakeLinks)("a link in place of the quarantine stops every operation", async () => {
  rmSync(inRoot("quarantine"), { recursive: true });
  // The link leads to the parent of the recovery directory. A plain read is enough to show the
  // refusal, since each operation begins with a load.
  symlinkSync(inRoot(".."), inRoot("quarantine"));
  await expect(store.readAll()).rejects.toThrow("La quarantaine de reprise locale est invalide.");
});
