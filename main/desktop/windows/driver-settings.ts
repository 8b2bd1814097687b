// A driver's settings (DEVMODEW): a public part with the paper, and a private one with cutter, drawer and darkness.
import type { NamedPaper, PaperRequest } from "./paper.ts";
import { winspool, withQueue } from "./queues.ts";

/** A printer with the settings for one job. */
export interface Setup {
  printer: string;
  settings: Uint8Array;
}

const DocumentPropertiesW = winspool.func("int32 DocumentPropertiesW(void *, void *, str16, void *, void *, uint32)");
const DeviceCapabilitiesW = winspool.func("int DeviceCapabilitiesW(str16, str16, uint16, void *, void *)");

const DM_OUT_BUFFER = 2;
const DM_IN_BUFFER = 8;
const DC_PAPERS = 2;
const DC_PAPERSIZE = 3;
const DMORIENT_PORTRAIT = 1;
const offsets = { givenFields: 72, orientation: 76, paperNumber: 78, length: 80, width: 82 };
const fieldBits = { orientation: 0x1, paperNumber: 0x2, length: 0x4, width: 0x8, formName: 0x10000 };
const micronsPerUnit = 100;

/** The user's own settings of the printer, with the changes that the driver accepts. Null if it does not answer. */
export function readSettings(printer: string, changes: Uint8Array | null = null): Setup | null {
  return withQueue(printer, (queue) => {
    const size = DocumentPropertiesW(null, queue, printer, null, null, 0);
    if (size <= 0) return null;
    const settings = new Uint8Array(size);
    const mode = changes ? DM_IN_BUFFER | DM_OUT_BUFFER : DM_OUT_BUFFER;
    return DocumentPropertiesW(null, queue, printer, settings, changes, mode) < 0 ? null : { printer, settings };
  });
}

/** Asks the driver for another paper. It may keep the old one, or take a third, without saying so. */
export function withPaper(setup: Setup, { number, microns }: PaperRequest): Setup {
  const asked = Buffer.from(setup.settings);
  const sizeBits = fieldBits.length | fieldBits.width;
  const kept = asked.readInt32LE(offsets.givenFields) & ~(fieldBits.paperNumber | sizeBits | fieldBits.formName);
  const given = fieldBits.orientation | (number ? fieldBits.paperNumber : 0) | (microns ? sizeBits : 0);
  asked.writeInt32LE(kept | given, offsets.givenFields);
  asked.writeInt16LE(DMORIENT_PORTRAIT, offsets.orientation);
  asked.writeUInt16LE(number ?? 0, offsets.paperNumber);
  if (microns) {
    asked.writeInt16LE(Math.round(microns.width / micronsPerUnit), offsets.width);
    asked.writeInt16LE(Math.round(microns.height / micronsPerUnit), offsets.length);
  }
  return readSettings(setup.printer, asked) ?? setup;
}

export function namedPapers(printer: string): NamedPaper[] {
  const countOf = (capability: number) => Math.max(0, DeviceCapabilitiesW(printer, null, capability, null, null));
  const numbers = new Uint16Array(countOf(DC_PAPERS));
  const sides = new Int32Array(countOf(DC_PAPERSIZE) * 2);
  DeviceCapabilitiesW(printer, null, DC_PAPERS, numbers, null);
  DeviceCapabilitiesW(printer, null, DC_PAPERSIZE, sides, null);
  const microns = (index: number) => (sides[index] ?? 0) * micronsPerUnit;
  return [...numbers].map((number, index) => ({ number, width: microns(2 * index), height: microns(2 * index + 1) }));
}
