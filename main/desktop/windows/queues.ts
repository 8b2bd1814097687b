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
const ClosePrinter = winspool.func("int ClosePrinter(void *)");
const SetJobW = winspool.func("int SetJobW(void *, uint32, uint32, void *, uint32)");

const PRINTER_ENUM_LOCAL = 0x2;
const PRINTER_ENUM_CONNECTIONS = 0x4;
const PRINTER_ATTRIBUTE_WORK_OFFLINE = 0x400;
const ERROR_INSUFFICIENT_BUFFER = 122;
const RPC_S_SERVER_UNAVAILABLE = 1722;
const JOB_CONTROL_DELETE = 5;

export function listPrinters(): DesktopPrinter[] {
  const kinds = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
  const neededBytes: [number] = [0];
  const count: [number] = [0];
  let records = Buffer.alloc(0);
  // A loop, because a printer may be added between learning the size and asking again.
  while (!EnumPrintersW(kinds, null, 2, records, records.length, neededBytes, count)) {
    const error = GetLastError();
    // The print service is not running.
    if (error === RPC_S_SERVER_UNAVAILABLE) return [];
    if (error !== ERROR_INSUFFICIENT_BUFFER) throw callFailed("La liste des imprimantes est indisponible");
    records = Buffer.alloc(neededBytes[0]);
  }
  const defaultName = defaultPrinter();
  return Array.from({ length: count[0] }, (_, index) => {
    const record = koffi.decode(records, index * koffi.sizeof(PRINTER_INFO_2), PRINTER_INFO_2);
    // An unplugged printer shows in its attributes only.
    const offline = record.attributes & PRINTER_ATTRIBUTE_WORK_OFFLINE ? printerStatusBits.offline : 0;
    return {
      name: record.name,
      displayName: record.name,
      description: record.comment ?? "",
      status: record.status | offline,
      isDefault: record.name === defaultName,
    };
  });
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
