/*
 * Runs the technical logger against real files in a temporary folder that is made before each test
 * and deleted after it. The clock stands still and standard error goes into an array, so lines,
 * archive names and complaints can be compared exactly. A call to the logger only queues its line,
 * so the tests await a write before they read the file back. Two tests leave the logger aside and
 * check how a record or a failure is turned into text.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { canMakeLinks, spyOnFiles } from "../../test/fixtures/file-system.ts";
import { safeJsonLine, serializeError } from "./log-entry.ts";
import { TechnicalLogger, type TechnicalLoggerOptions } from "./technical-log.ts";

const time = new Date("2024-01-15T10:20:30.123Z");
const entry = { category: "lifecycle", event: "test.written", message: "A test wrote." };
let folder: string;
let complaints: string[];

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), "orvela-log-"));
  complaints = [];
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The options of a test are spread last, so they win over the fixed clock, folder and complaint
 * list.
 */
const openLog = (options: TechnicalLoggerOptions = {}) =>
  new TechnicalLogger({
    logDirectory: folder,
    now: () => time,
    appVersion: "1.2.3",
    stderr: (text) => void complaints.push(text),
    ...options,
  });
/**
 * Each entry ends with a newline, so the last piece of the split is empty and is cut off before
 * parsing.
 */
const written = (name = "orvela-pos.jsonl") =>
  readFileSync(path.join(folder, name), "utf8")
    .split("\n")
    .slice(0, -1)
    .map((line) => JSON.parse(line));
const archives = () => readdirSync(folder).filter((name) => name !== "orvela-pos.jsonl");

test("entries are written in the order of the calls, each as it was at its call", async () => {
  const log = openLog();
  const data = { count: 1 };
  void log.info({ ...entry, data });
  // The first entry is still queued here. It must show count 1, because its line was built during
  // the call.
  data.count = 2;
  // Applies to lines built from now on: the first entry stays "development", the second becomes
  // "packaged".
  log.configureRuntimeMetadata({ isPackaged: true });
  void log.warn({ ...entry, correlationId: "abc", error: new TypeError("no"), source: "renderer" });
  const view = log.createContext({ correlationId: "abc", data: { from: "context", kept: true } });
  await view.debug({ ...entry, data: { from: "input" } });
  const [first, second, third] = written();
  expect(JSON.stringify(first)).toBe(
    '{"timestamp":"2024-01-15T10:20:30.123Z","level":"info","source":"main","category":"lifecycle",' +
      '"event":"test.written","message":"A test wrote.","appVersion":"1.2.3","environment":"development",' +
      '"data":{"count":1}}',
  );
  expect(second).toMatchObject({ level: "warn", source: "renderer", environment: "packaged", correlationId: "abc" });
  expect(second.error).toMatchObject({ name: "TypeError", message: "no", stack: expect.stringContaining("TypeError") });
  expect(third).toMatchObject({ level: "debug", correlationId: "abc", data: { from: "input", kept: true } });
});

test("nothing that a caller passes makes the call fail", async () => {
  const log = openLog();
  // Listing the keys of this object throws, as does reading the message of the next one.
  const hostile = new Proxy(
    {},
    {
      ownKeys: () => {
        throw new Error("no keys");
      },
    },
  );
  const nameless = Object.defineProperty(new Error("x"), "message", {
    get: () => {
      throw new Error("no message");
    },
  });
  await log.info({ ...entry, data: hostile });
  await log.info({ ...entry, error: nameless });
  await log.info({ ...entry, error: Object.create(null) });
  await log.info({ ...entry, message: undefined as never });
  // Unreadable data costs an entry only its data, so the event survives. The two broken errors and
  // the missing message replace the whole entry.
  expect(written().map(({ event }) => event)).toEqual([
    "test.written",
    ...Array(3).fill("logger.serialization_failed"),
  ]);
});

test("an entry above the limit keeps its head only", () => {
  const head = { timestamp: time.toISOString(), level: "info" as const, source: "main", category: "c", event: "e" };
  // In UTF-8 the message takes 1200 bytes, which with 2000 of data breaks the limit of 2000. Cut
  // to 512 characters it takes 1024, and the entry fits once data and error are gone.
  const record = { ...head, message: "é".repeat(600), data: "x".repeat(2000), error: {} };
  expect(JSON.parse(safeJsonLine(record, 2000))).toEqual({ ...head, message: "é".repeat(512), truncated: true });
  // JSON has no form for a BigInt, so the entry is replaced although its size is within the limit.
  expect(JSON.parse(safeJsonLine({ ...record, data: 1n }, 9000)).event).toBe("logger.serialization_failed");
});

test("failures as they are written", () => {
  const cause = Object.assign(new Error("disk"), { code: "ENOSPC" });
  const failure = Object.assign(new Error("token=abc", { cause }), { code: "E_SAVE" });
  // The stack differs from machine to machine and would defeat the exact comparison.
  delete failure.stack;
  expect(serializeError(failure)).toEqual({
    name: "Error",
    code: "E_SAVE",
    message: "token=[REDACTED]",
    cause: { code: "ENOSPC" },
  });
  expect(serializeError("ana@loja.pt")).toEqual({ name: "NonError", message: "[REDACTED_EMAIL]" });
  expect(serializeError(null)).toBeUndefined();
});

test("a full file becomes an archive; a long line goes into an empty file all the same", async () => {
  // A plain entry takes about 190 bytes, so two never share a file of 300. The long line enters
  // the empty file, and each later entry archives what it finds there: two archives, one current
  // entry.
  const log = openLog({ maxFileBytes: 300 });
  await log.info({ ...entry, message: "a".repeat(400) });
  await log.info(entry);
  await log.info(entry);
  expect(archives()).toHaveLength(2);
  expect(archives()[0]).toMatch(/^orvela-pos-20240115-102030-123-1-[0-9a-f]{8}\.jsonl$/);
  expect(written()).toHaveLength(1);
});

test("old archives go, then the oldest above seven; what only looks like an archive stays", async () => {
  const archive = (index: number) => `orvela-pos-20240101-000000-000-${index}.jsonl`;
  for (let index = 1; index <= 10; index++) {
    const file = path.join(folder, archive(index));
    writeFileSync(file, "");
    // Files 1 and 2 are 15 days old, past the limit of 14. Files 3 to 10 are 8 days down to 1 day
    // old, which is one file too many, so 3 goes as well.
    const ageDays = index <= 2 ? 15 : 11 - index;
    const modified = new Date(time.getTime() - ageDays * 86_400_000);
    utimesSync(file, modified, modified);
  }
  // A link, or a folder where links can't be made, has an archive's name but is no regular file.
  // It is neither deleted nor counted among the seven.
  if (canMakeLinks) symlinkSync("/nowhere", path.join(folder, archive(11)));
  else mkdirSync(path.join(folder, archive(11)));
  mkdirSync(path.join(folder, archive(12)));
  await openLog().info(entry);
  expect(archives().sort()).toEqual([4, 5, 6, 7, 8, 9, 10, 11, 12].map(archive).sort());
});

test("when the disk refuses, standard error says so and the next entry tries again", async () => {
  let refuses = true;
  const { appendFile, rename, ...io } = await import("node:fs/promises");
  const sync = await import("node:fs");
  // Looks at the flag on each call, so the disk can fail and recover while the same logger stays
  // open.
  const refuse =
    <Args extends unknown[]>(operation: (...args: Args) => Promise<void>) =>
    (...args: Args) =>
      refuses ? Promise.reject(new Error("disk of ana@loja.pt is full")) : operation(...args);
  const log = openLog({
    maxFileBytes: 300,
    io: { ...sync, ...io, appendFile: refuse(appendFile), rename: refuse(rename) } as never,
  });
  await log.info(entry);
  expect(complaints).toEqual(["[orvela-pos-logger] logger.write_failed: disk of [REDACTED_EMAIL] is full\n"]);
  refuses = false;
  await log.info(entry);
  refuses = true;
  // The second entry has filled the file, so this one needs a rotation. The rename fails and the
  // entry is dropped; the next one archives the file and is written.
  await log.info(entry);
  expect(complaints[1]).toContain("logger.rotation_failed");
  refuses = false;
  await log.info({ ...entry, event: "test.after" });
  expect(archives()).toHaveLength(1);
  expect(written()).toMatchObject([{ event: "test.after" }]);
});

test.each(["info", "fatalSync"] as const)(
  "%s loses no entry when a virus scanner holds the full file",
  async (write) => {
    const log = openLog({ maxFileBytes: 300 });
    await log.info(entry);
    // Both ways of writing end in renameSync. The first attempt fails as on a locked file, and the
    // second must go through.
    const rename = spyOnFiles("renameSync").mockImplementationOnce(() => {
      throw Object.assign(new Error("The file is in use"), { code: "EBUSY" });
    });
    await log[write]({ ...entry, event: "test.after" });
    expect(rename).toHaveBeenCalledTimes(2);
    expect(written()).toMatchObject([{ event: "test.after" }]);
  },
);

test("entries beyond the queue are dropped", async () => {
  const log = openLog({ maxQueuedEntries: 2 });
  // The three calls are made before any write can finish, so the third finds two entries pending.
  await Promise.all([log.info(entry), log.info(entry), log.info(entry)]);
  expect(written()).toHaveLength(2);
  expect(complaints).toEqual(["[orvela-pos-logger] logger.queue_full: Technical log queue is full.\n"]);
});

test("a last fatal entry does not wait for the queue", async () => {
  const log = openLog();
  // The write is chained to a promise and can't start before the current code ends, so the fatal
  // entry reaches the file first.
  void log.info(entry);
  log.fatalSync({ ...entry, event: "test.last" });
  expect(written().map(({ event }) => event)).toEqual(["test.last"]);
  await log.flush();
  expect(written().map(({ event }) => event)).toEqual(["test.last", "test.written"]);
});
