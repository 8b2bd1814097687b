// The spooler's queues, one for each printer.
import koffi from "koffi";
import { printerStatusBits } from "../../../shared/printing/printer-status.ts";
import type { DesktopPrinter } from "../desktop.ts";
import { callFailed, GetLastError, type Handle, members, readText } from "./native.ts";

export const winspool = koffi.load("winspool.drv");

const PRINTER_INFO_2 = koffi.struct({
  ...members("str16", "server", "name", "share", "port", "driver", "comment", "location"),
  settings: "void *",
  ...members("str16", "separator", "processor", "dataType", "parameters"),
  security: "void *",
  ...members("uint32", "attributes", "priority", "defaultPriority", "from", "until", "status", "jobs", "speed"),
});
const EnumPrintersW = winspool.func(
  "int EnumPrintersW(uint32, str16, uint32, void *, uint32, _Out_ uint32 *, _Out_ uint32 *)",
);
const GetDefaultPrinterW = winspool.func("int GetDefaultPrinterW(void *, _Inout_ uint32 *)");
const OpenPrinterW = winspool.func("int OpenPrinterW(str16, _Out_ void **, void *)");
const GetPrinterW = winspool.func("int GetPrinterW(void *, uint32, void *, uint32, _Out_ uint32 *)");
const ClosePrinter = winspool.func("int ClosePrinter(void *)");
const SetJobW = winspool.func("int SetJobW(void *, uint32, uint32, void *, uint32)");

const detailLevel = 2;
const PRINTER_ENUM_LOCAL = 0x2;
const PRINTER_ENUM_CONNECTIONS = 0x4;
const PRINTER_ATTRIBUTE_WORK_OFFLINE = 0x400;
const ERROR_INSUFFICIENT_BUFFER = 122;
const RPC_S_SERVER_UNAVAILABLE = 1722;
const JOB_CONTROL_DELETE = 5;

export function listPrinters(): DesktopPrinter[] {
  const kinds = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
  const count: [number] = [0];
  const records = readRecords((...buffer) => EnumPrintersW(kinds, null, detailLevel, ...buffer, count));
  if (!records) {
    // The print service is not running.
    if (GetLastError() === RPC_S_SERVER_UNAVAILABLE) return [];
    throw callFailed("La liste des imprimantes est indisponible");
  }
  const defaultName = defaultPrinter();
  return Array.from({ length: count[0] }, (_, index) => {
    const record = koffi.decode(records, index * koffi.sizeof(PRINTER_INFO_2), PRINTER_INFO_2);
    return {
      name: record.name,
      displayName: record.name,
      description: record.comment ?? "",
      status: statusOf(record),
      isDefault: record.name === defaultName,
    };
  });
}

/** 0 if the spooler does not tell. The whole list would also wait for every shared printer that is out of reach. */
export function printerStatus(printer: string): number {
  const record = withQueue(printer, (queue) => readRecords((...buffer) => GetPrinterW(queue, detailLevel, ...buffer)));
  return record ? statusOf(koffi.decode(record, PRINTER_INFO_2)) : 0;
}

/** An unplugged printer shows in its attributes only. */
const statusOf = ({ status, attributes }: { status: number; attributes: number }): number =>
  attributes & PRINTER_ATTRIBUTE_WORK_OFFLINE ? status | printerStatusBits.offline : status;

/** Calls until the buffer is large enough: the records may grow between two calls. Null after any other failure. */
function readRecords(fill: (buffer: Buffer, sizeBytes: number, neededBytes: [number]) => number): Buffer | null {
  const neededBytes: [number] = [0];
  let records = Buffer.alloc(0);
  while (!fill(records, records.length, neededBytes)) {
    if (GetLastError() !== ERROR_INSUFFICIENT_BUFFER) return null;
    records = Buffer.alloc(neededBytes[0]);
  }
  return records;
}

function defaultPrinter(): string | null {
  const name = Buffer.alloc(2048);
  return GetDefaultPrinterW(name, [name.length / 2]) ? readText(name) : null;
}

/** False if the job has already left the queue. */
export const deleteJob = (printer: string, job: number): boolean =>
  Boolean(withQueue(printer, (queue) => SetJobW(queue, job, 0, null, JOB_CONTROL_DELETE)));

/** Null if there is no such printer. */
export function withQueue<T>(printer: string, use: (queue: Handle) => T): T | null {
  const queue: [Handle] = [0n];
  if (!OpenPrinterW(printer, queue, null)) return null;
  try {
    return use(queue[0]);
  } finally {
    ClosePrinter(queue[0]);
  }
}
