/*
 * Pins how a printer's status number becomes an ordered list of diagnostics with their tones.
 */
import { expect, test } from "vitest";
import { getPrinterStatusDiagnostics } from "./printer-status.ts";

// 0x100c sets 0x4, 0x8 and 0x1000. Both 0x4 and 0x1000 read as unavailable, which appears once, at
// its first place.
test.each([
  [0, "noAlerts:neutral"],
  [0x410, "paperOut:warn busy:neutral"],
  [0x1000001, "paused:warn powerSave:neutral"],
  [0x100c, "unavailable:warn paperJam:warn"],
  [0x1008, "paperJam:warn unavailable:warn"],
  [0x180000, "intervention:warn"],
  [0x800000, "unknown:neutral"],
  [0x2000000, "unknown:neutral"],
  [0x80000010, "paperOut:warn"],
  [0x100000010, "unknown:neutral"],
  [-1, "unknown:neutral"],
  [1.5, "unknown:neutral"],
])("status %d reads %s", (status, expected) => {
  const diagnostics = getPrinterStatusDiagnostics(status).map(({ key, tone }) => `${key}:${tone}`);
  expect(diagnostics.join(" ")).toBe(expected);
});
