/*
 * Runs the export through the shop's request interface, with real files in its logs folder and a
 * simulated save dialog. The tests share one shop and build on each other: the archive and the
 * foreign file written by the first are still there in the last, which removes the archive and
 * then checks exactly what remains in the folder.
 */
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { canMakeLinks } from "../../test/fixtures/file-system.ts";
import { newDataDirectory } from "../../test/setup.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { technicalLogger } from "../runtime/technical-log.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

const inLogs = (name: string) => path.join(shop.dataDirectory, "logs", name);
const archive = "orvela-pos-20250101-101010-123-1-0a1b2c3d.jsonl";
/**
 * Has to lie outside the shop's data directory, because the export refuses destinations inside it.
 */
const elsewhere = newDataDirectory();
/**
 * Sets the answer of the save dialog before asking for the export; null stands for a user who
 * cancels.
 */
const exportTo = (file: string | null) => {
  shop.desktop.saveFile = file;
  return shop.request("logging:export", { token: shop.token });
};

test("saves every log file, redacted, where the user says", async () => {
  // Covers a line that is not JSON, both line endings, an empty line and a value to redact.
  writeFileSync(inLogs(archive), 'not JSON, token=abc\r\n\n{"message":"ana@example.com"}\n');
  // `utimesSync` takes seconds, not milliseconds. The age puts the archive before the current log
  // file in the export.
  const anHourAgo = Date.now() / 1000 - 3600;
  utimesSync(inLogs(archive), anHourAgo, anHourAgo);
  // Its name is not that of a log file, so it must be left out: the file count below is 2, not 3.
  writeFileSync(inLogs("foreign.jsonl"), "secret");
  // Deliberately not awaited. The entry reaches the export only if the export flushes the logger
  // before it reads the files.
  void technicalLogger.info({ category: "test", event: "test.last", message: "Written just before." });
  shop.setTime(new Date("2026-01-15T10:20:30.123Z"));
  const destination = path.join(elsewhere, "support.jsonl");
  // The successful export has to replace this file completely, so that the manifest becomes its
  // first line.
  writeFileSync(destination, "an older export");

  expect(await exportTo(null)).toEqual({ cancelled: true, fileName: null, fileCount: 0, exportedAt: null });
  expect(await exportTo(destination)).toEqual({
    cancelled: false,
    fileName: "support.jsonl",
    fileCount: 2,
    exportedAt: "2026-01-15T10:20:30.123Z",
  });
  shop.setTime(null);
  // The first question belongs to the cancelled export. The suggested name carries the set time
  // with its colons and dot turned into hyphens.
  expect(shop.desktop.saveQuestions[0]).toEqual({
    title: "Exporter les logs support Orvela POS",
    defaultPath: path.normalize("/home/till/Documents/orvela-pos-support-logs-2026-01-15T10-20-30-123Z.jsonl"),
    fileType: { name: "Orvela POS JSON Lines", extension: "jsonl" },
  });

  const lines = readFileSync(destination, "utf8")
    .trimEnd()
    .split("\n")
    .map((line) => JSON.parse(line));
  expect(lines[0]).toMatchObject({
    kind: "manifest",
    formatVersion: 1,
    fileCount: 2,
    exportedAt: "2026-01-15T10:20:30.123Z",
  });
  expect(lines.slice(1, 5)).toEqual([
    { kind: "file", fileName: archive },
    { kind: "unparsed", message: "not JSON, token=[REDACTED]" },
    { message: "[REDACTED_EMAIL]" },
    { kind: "file", fileName: "orvela-pos.jsonl" },
  ]);
  expect(lines.at(-1)).toMatchObject({ event: "test.last", timestamp: expect.stringMatching(/^\d{4}-\d\d-\d\dT/) });
  // One record for two requests: the cancelled export leaves no trace in the audit log.
  expect(getDatabaseClient().count("AuditLog", { action: "technical.logs.exported" })).toBe(1);
});

test("tells that the chosen disk is full", async () => {
  const full = Object.assign(new Error("write"), { code: "ENOSPC" });
  // Rejects once only, so later exports flush normally again.
  vi.spyOn(technicalLogger, "flush").mockRejectedValueOnce(full);
  await expect(exportTo(path.join(elsewhere, "full.jsonl"))).rejects.toThrow("LOG_EXPORT_FAILED: Le disque choisi est");
});

test("refuses a place among the shop's data and a link that would bring a foreign file", async () => {
  const refusal = "LOG_EXPORT_FAILED: L’export des logs a échoué.";
  for (const place of ["logs/export.jsonl", "data/orvela-pos.db", "training-profile/logs/orvela-pos.jsonl"]) {
    await expect(exportTo(path.join(shop.dataDirectory, place))).rejects.toThrow(refusal);
  }
  // Frees the archive's name for the link. Under a name that is not a log file's, the link would
  // be skipped instead of refused.
  rmSync(inLogs(archive));
  if (canMakeLinks) {
    symlinkSync("/etc/hostname", inLogs(archive));
    const destination = path.join(elsewhere, "other.jsonl");
    await expect(exportTo(destination)).rejects.toThrow(refusal);
    expect(existsSync(destination)).toBe(false);
    rmSync(inLogs(archive));
  }
  // The folder does not exist, so the temporary file cannot be created there.
  await expect(exportTo(path.join(elsewhere, "missing/other.jsonl"))).rejects.toThrow(refusal);
  // The refused exports have left neither a result nor a temporary file among the logs.
  expect(readdirSync(path.join(shop.dataDirectory, "logs")).sort()).toEqual(["foreign.jsonl", "orvela-pos.jsonl"]);
  const token = shop.signInWith(["sales.read"]);
  await expect(shop.request("logging:export", { token })).rejects.toThrow("FORBIDDEN: ");
});
