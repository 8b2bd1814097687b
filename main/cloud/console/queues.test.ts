/*
 * Drives the console's lists, retries and diagnostics export through the shop's requests, with
 * rows put straight into the sync tables. One test shop serves the whole file, and its sync tables
 * are cleared before each test, so exact counts and positions can be expected. Expected arrays are
 * matched with `toMatchObject`, which also fails on an additional row. Secrets and payloads are
 * planted in the rows to prove that they do not come out.
 */
import { afterAll, beforeEach, describe, expect, test } from "vitest";
import { auditedAs, auditRowsOf } from "../../../test/fixtures/audit.ts";
import { clearSyncTables, insertConflict, insertInboxRow, insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import { openTestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { updateLocalSettings } from "../../sync/connection/settings.ts";
import { createSyncLogOnce } from "../../sync/log/sync-log.ts";

const shop = await openTestShop();
const { token } = shop;
const db = getDatabaseClient();
afterAll(() => shop.close());
beforeEach(clearSyncTables);

describe("lists", () => {
  test("a page holds the newest rows of a status, as a retry shows them and without their payload", async () => {
    // The three failed rows share one instant, so only the id can order them. The last one
    // inserted is expected first.
    const createdAt = new Date(0);
    const failed = [1, 2, 3].map(() => insertOutboxRow({ status: "FAILED", createdAt, payloadJson: '"Awa"' }).id);
    insertOutboxRow();
    const page = await shop.request("cloudApi:listOutbox", { token, status: "FAILED", pageSize: 2 });
    expect(page).toMatchObject({
      total: 3,
      totalPages: 2,
      hasMore: true,
      items: [{ id: failed[2] }, { id: failed[1] }],
    });
    expect(JSON.stringify(page)).not.toContain("Awa");

    const sent = await shop.request("cloudApi:retryOutbox", { token, outboxId: String(failed[0]) });
    // The retried row keeps its creation date of 1970, so it comes second, behind the pending row
    // inserted with the defaults. It must look the same in the list as in the answer to the retry.
    expect((await shop.request("cloudApi:listOutbox", { token, status: "PENDING" })).items[1]).toMatchObject(sent);
    const received = await shop.request("cloudApi:retryInbox", {
      token,
      inboxId: insertInboxRow({ status: "FAILED" }).id,
    });
    expect(await shop.request("cloudApi:listInbox", { token })).toMatchObject({ hasMore: false, items: [received] });
  });

  test("the log is filtered by local days, level and text, and redacted when it is shown", async () => {
    // Without a zone these texts are read as local time. They lie on both sides of the two
    // midnights that bound 10 March.
    const times = ["2024-03-09T23:59:59.999", "2024-03-10T00:00", "2024-03-10T23:59:59.999", "2024-03-11T00:00"];
    for (const time of times) db.insert("SyncLog", { level: "INFO", message: time, createdAt: new Date(time) });
    // This row is created now, so the filter for a day in 2024 leaves it out. It is stored
    // unredacted, which makes the reading side do the work.
    createSyncLogOnce("proof:1", "ERROR", "pin=1234", { outboxId: "row_7", name: "Awa" });
    const list = async (filters: object) => (await shop.request("cloudApi:listLogs", { token, ...filters })).items;
    const day = await list({ dateFrom: "2024-03-10", dateTo: "2024-03-10" });
    expect(day.map(({ message }) => message)).toEqual([times[2], times[1]]);
    // In a LIKE pattern an underscore stands for any character and would match the other rows too.
    // Only `row_7` contains a real one, so the search must take it literally.
    for (const filters of [{ level: "ERROR" }, { search: "_" }]) {
      expect(await list(filters)).toMatchObject([{ message: "pin=[REDACTED]", metadataJson: '{"outboxId":"row_7"}' }]);
    }
    // In turn: a day that does not exist, a range in the wrong order and an unknown filter.
    for (const filters of [{ dateTo: "2024-02-30" }, { dateFrom: "2024-03-11", dateTo: "2024-03-10" }, { other: 1 }]) {
      await expect(list(filters)).rejects.toThrow("VALIDATION_ERROR");
    }
  });
});

describe("retries", () => {
  const failure = { retryCount: 12, failureClass: "NETWORK", lastError: "Coupure." };
  const retryInbox = ({ id }: { id: string }) => shop.request("cloudApi:retryInbox", { token, inboxId: id });

  test("the failure that a retry clears stays in both logs", async () => {
    const { id } = insertOutboxRow({ status: "QUARANTINED", ...failure });
    const retry = () => shop.request("cloudApi:retryOutbox", { token, outboxId: id });
    expect(await retry()).toMatchObject({ status: "PENDING", retryCount: 0, failureClass: null, lastError: null });
    // The first retry has made the row PENDING, which is not a state to retry from.
    await expect(retry()).rejects.toThrow("SYNC_RETRY_STATE_INVALID");
    const proof = { phase: "OUTBOX_RETRY_REQUESTED", status: "QUARANTINED", ...failure };
    // The proof holds the status and failure from before the retry, although the row itself no
    // longer has them.
    expect(db.many("SyncLog").map(({ metadataJson }) => JSON.parse(String(metadataJson)))).toMatchObject([proof]);
    expect(auditRowsOf(id)).toMatchObject([{ action: "cloud_api.outbox_retried", metadata: proof }]);
  });

  test("a received event waits again only if this workstation can and may apply it", async () => {
    const held = { status: "QUARANTINED", blockedAt: new Date(0), ...failure } as const;
    // The supplier module is still off, so the event is set aside with a reason instead of
    // waiting.
    expect(await retryInbox(insertInboxRow(held))).toMatchObject({
      status: "SKIPPED",
      lastError: "Module désactivé sur ce poste.",
    });
    updateLocalSettings({ modulesJson: '{"syncSuppliers":true}' });
    expect(await retryInbox(insertInboxRow(held))).toMatchObject({
      status: "PENDING",
      blockedAt: null,
      lastError: null,
    });
    // The module is on by now, so only the schema version can be the cause of this refusal.
    await expect(retryInbox(insertInboxRow({ ...held, schemaVersion: 2 }))).rejects.toThrow(
      "SYNC_PROTOCOL_UNSUPPORTED",
    );
    await expect(retryInbox(insertInboxRow({ status: "APPLIED" }))).rejects.toThrow("SYNC_RETRY_STATE_INVALID");
    await expect(retryInbox({ id: "none" })).rejects.toThrow("NOT_FOUND");
  });
});

test("an action needs its own permission beside the one to see the console", async () => {
  // Each session lacks what the other has: the first may see the console but not export, the
  // second holds the export right without access to the console.
  const reader = shop.signInWith(["settings.read", "cloud_api.read"]);
  const exporter = shop.signInWith(["logs.export"]);
  await expect(shop.request("cloudApi:retryOutbox", { token: reader, outboxId: "1" })).rejects.toThrow("FORBIDDEN");
  await expect(shop.request("cloudApi:exportAuditCsv", { token: reader })).rejects.toThrow("FORBIDDEN");
  await expect(shop.request("cloudApi:exportAuditCsv", { token: exporter })).rejects.toThrow("FORBIDDEN");
  await expect(shop.request("cloudApi:listLogs", { token: exporter })).rejects.toThrow("FORBIDDEN");
});

describe("the diagnostics export", () => {
  async function exportLines(filters: object = {}) {
    const file = await shop.request("cloudApi:exportAuditCsv", { token, ...filters });
    // `trim` removes the byte-order mark as well as the last line break, which would otherwise
    // yield an empty row. Cells are always quoted, and a doubled quote inside one is turned back
    // into a single quote.
    const [header = [], ...rows] = file.content
      .trim()
      .split("\r\n")
      .map((line) => [...line.matchAll(/"((?:""|[^"])*)"/g)].map(([, cell]) => String(cell).replaceAll('""', '"')));
    const [context, ...lines] = rows.map((cells) => Object.fromEntries(header.map((name, at) => [name, cells[at]])));
    return { file, context: JSON.parse(String(context?.metadata)), lines };
  }

  test("it tells what happened in the order of time, without payloads or secrets", async () => {
    // Three rows share this instant, so the names of their sources decide: INBOX, LOG, OUTBOX. The
    // conflict is dated 1970 and comes first.
    const createdAt = new Date("2024-05-01T10:00:00Z");
    updateLocalSettings({ apiUrl: "https://cloud.test/SECRET", encryptedDeviceToken: "SECRET", enabled: true });
    insertOutboxRow({ createdAt, status: "FAILED", payloadJson: "SECRET", lastError: "token=SECRET" });
    // A spreadsheet would run a cell that begins with an equals sign as a formula. The file is
    // expected to put an apostrophe before it.
    db.insert("SyncLog", { createdAt, level: "INFO", message: "=1+1", metadataJson: '{"errorCode":"E","a":"SECRET"}' });
    insertInboxRow({ createdAt, status: "APPLIED", failureClass: "REVIEW", idempotencyKey: "SECRET" });
    insertConflict({ detectedAt: new Date(0), remoteEventId: "event", localPayloadJson: "SECRET" });

    const { file, context, lines } = await exportLines();
    expect(file.content).toMatch(/^\uFEFF"source","recordId",/);
    expect(file.content).not.toContain("SECRET");
    expect(context).toMatchObject({ apiOrigin: "https://cloud.test", enabled: true, modules: { syncTaxes: false } });
    expect(lines).toMatchObject([
      { source: "CONFLICT", remoteId: "event", detectedAt: "1970-01-01T00:00:00.000Z" },
      { source: "INBOX", eventType: "SUPPLIERS_SNAPSHOT_V1" },
      { source: "LOG", message: "'=1+1", errorCode: "E" },
      { source: "OUTBOX", lastError: "token=[REDACTED]" },
    ]);
    // Four events and the row about the workstation make 5.
    expect(auditedAs("cloud_api.audit_exported")).toMatchObject([{ rowCount: 5 }]);

    // The conflict of 1970 lies before the start date, and an INFO entry is not an issue. The
    // applied inbox row stays because it is marked REVIEW.
    const issues = await exportLines({ issuesOnly: true, dateFrom: "2024-01-01" });
    expect(issues.lines.map(({ source }) => source)).toEqual(["INBOX", "OUTBOX"]);
    // The section totals follow the chosen source, while the queue counts still include the failed
    // outbox row.
    expect((await exportLines({ source: "LOG" })).context).toMatchObject({
      sectionTotals: { LOG: 1, INBOX: 0, OUTBOX: 0, CONFLICT: 0 },
      queueCounts: { failed: 1 },
    });
  });

  test("more than 50,000 rows are refused, not cut", async () => {
    // The 50,000 log entries alone are exactly at the limit, and the outbox row takes the total
    // one over it. With the log chosen, the export passes and reports one more row for the
    // workstation.
    db.run(sql`WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < 50000)
      INSERT INTO SyncLog (id, level, message) SELECT i, 'INFO', '' FROM n`);
    insertOutboxRow();
    await expect(shop.request("cloudApi:exportAuditCsv", { token })).rejects.toThrow("CLOUD_AUDIT_EXPORT_TOO_LARGE");
    expect((await shop.request("cloudApi:exportAuditCsv", { token, source: "LOG" })).rowCount).toBe(50_001);
  });
});
