// A printer's status is a field of bits, as Windows defines them. Other systems translate theirs into the same bits.
import type { Translate } from "../translations/index.ts";

export const printerStatusBits = {
  paused: 0x1,
  error: 0x2,
  pendingDeletion: 0x4,
  paperJam: 0x8,
  paperOut: 0x10,
  manualFeed: 0x20,
  paperProblem: 0x40,
  offline: 0x80,
  printing: 0x400,
  outputFull: 0x800,
  notAvailable: 0x1000,
  tonerLow: 0x20000,
  noToner: 0x40000,
  pagePunt: 0x80000,
  userIntervention: 0x100000,
  outOfMemory: 0x200000,
  doorOpen: 0x400000,
  serverUnknown: 0x800000,
  powerSave: 0x1000000,
} as const;
const bits = printerStatusBits;

// Transferring, busy, printing, waiting, processing, initialising and warming up.
const busyMask = 0x1e700;

const statusFlags = [
  [bits.paused, "paused"],
  [bits.error, "error"],
  [bits.pendingDeletion, "unavailable"],
  [bits.paperJam, "paperJam"],
  [bits.paperOut, "paperOut"],
  [bits.manualFeed, "manualFeed"],
  [bits.paperProblem, "paperProblem"],
  [bits.offline, "offline"],
  [bits.outputFull, "outputFull"],
  [bits.notAvailable, "unavailable"],
  [bits.tonerLow, "tonerLow"],
  [bits.noToner, "noToner"],
  [bits.pagePunt | bits.userIntervention, "intervention"],
  [bits.outOfMemory, "outOfMemory"],
  [bits.doorOpen, "doorOpen"],
  [bits.serverUnknown, "unknown"],
  [busyMask, "busy"],
  [bits.powerSave, "powerSave"],
] as const;

/** Its text is `settings.devices.printerStatus.<key>`. */
type PrinterStatusKey = (typeof statusFlags)[number][1] | "noAlerts";

export interface PrinterDiagnostic {
  key: PrinterStatusKey;
  tone: "warn" | "neutral";
}

const neutralKeys: readonly PrinterStatusKey[] = ["unknown", "busy", "powerSave", "noAlerts"];

/** What a screen says beside a printer. Never empty. */
export const getPrinterStatusDiagnostics = (status: number): PrinterDiagnostic[] =>
  statusKeys(status).map((key) => ({ key, tone: neutralKeys.includes(key) ? "neutral" : "warn" }));

/** All diagnostics on one line. */
export const printerStatusText = (status: number, t: Translate): string =>
  statusKeys(status)
    .map((key) => t(`settings.devices.printerStatus.${key}`))
    .join(" · ");

function statusKeys(status: number): PrinterStatusKey[] {
  if (!Number.isInteger(status) || status < 0 || status > 0xffffffff) return ["unknown"];
  if (status === 0) return ["noAlerts"];
  const keys = new Set(statusFlags.filter(([mask]) => status & mask).map(([, key]) => key));
  return keys.size > 0 ? [...keys] : ["unknown"];
}
