/*
 * Feeds page error reports to a reporter whose logger is an array and whose clock is a variable,
 * so limits of time are tested without waiting.
 */
import { expect, test } from "vitest";
import type { LogInput } from "../runtime/technical-log.ts";
import { createRendererErrorReporter, type RendererErrorReport } from "./interface-errors.ts";

const logged: LogInput[] = [];
let time = 0;
const reporter = createRendererErrorReporter({
  logger: { error: async (input) => void logged.push(input) },
  now: () => time,
});
const report: RendererErrorReport = { event: "window.error", message: "  x is undefined " };

test("writes what the page reports", async () => {
  const given = { ...report, stack: "at Till", route: "/till", module: "cart", other: "dropped" };
  expect(await reporter.report(7, given)).toEqual({ ok: true });
  expect(logged[0]).toMatchObject({
    source: "renderer",
    category: "renderer",
    event: "window.error",
    message: "x is undefined",
    error: { message: "x is undefined", stack: "at Till" },
    data: { page: 7, route: "/till", module: "cart" },
  });
});

// Each case spoils one field of a valid report. The message of spaces is refused because trimming
// leaves nothing.
test.each([{ event: "other" }, { message: "   " }, { message: "x".repeat(2001) }, { stack: "x".repeat(8001) }])(
  "refuses %j",
  async (wrong) => {
    await expect(reporter.report(7, { ...report, ...wrong } as never)).rejects.toThrow("Rapport renderer invalide.");
  },
);

test("writes twenty reports a minute of each page", async () => {
  // Earlier tests have logged and used up part of page 7's allowance, so both are reset.
  logged.length = 0;
  reporter.clear();
  for (let count = 0; count < 20; count++) await reporter.report(7, report);
  // The minute began at 0, so it still runs at 59,999 ms and is over at 60,000.
  time = 59_999;
  await expect(reporter.report(7, report)).rejects.toThrow("Trop de rapports renderer.");
  await reporter.report(8, report);
  time = 60_000;
  await reporter.report(7, report);
  // Twenty, one of page 8 and one after the minute; the refused report isn't written.
  expect(logged).toHaveLength(22);
});
