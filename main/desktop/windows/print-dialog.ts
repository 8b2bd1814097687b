// The print dialog of Windows. Unlike the browser's, it tells whether the user printed and can propose a printer.
import koffi from "koffi";
import type { Setup } from "./driver-settings.ts";
import { type Handle, kernel32, members, readText } from "./native.ts";

const comdlg32 = koffi.load("comdlg32.dll");
const user32 = koffi.load("user32.dll");

const PRINTDLG = koffi.struct({
  size: "uint32",
  ...members("void *", "owner", "settings", "names", "device"),
  flags: "uint32",
  ...members("uint16", "fromPage", "toPage", "minPage", "maxPage", "copies"),
  ...members("void *", "instance", "data", "printHook", "setupHook"),
  ...members("void *", "printTemplateName", "setupTemplateName", "printTemplate", "setupTemplate"),
});
const PrintDlgW = comdlg32.func("PrintDlgW", "int", [koffi.inout(koffi.pointer(PRINTDLG))]);
const CommDlgExtendedError = comdlg32.func("uint32 CommDlgExtendedError()");
const CreateWindowExW = user32.func(
  "void *CreateWindowExW(uint32, str16, str16, uint32, int, int, int, int, void *, void *, void *, void *)",
);
const DestroyWindow = user32.func("int DestroyWindow(void *)");
const GetSystemMetrics = user32.func("int GetSystemMetrics(int)");
const GlobalAlloc = kernel32.func("void *GlobalAlloc(uint32, size_t)");
const GlobalSize = kernel32.func("size_t GlobalSize(void *)");
const GlobalLock = kernel32.func("void *GlobalLock(void *)");
const GlobalUnlock = kernel32.func("int GlobalUnlock(void *)");
const GlobalFree = kernel32.func("void *GlobalFree(void *)");
const RtlMoveMemory = kernel32.func("void RtlMoveMemory(void *, const void *, size_t)");

const PD_NOSELECTION = 0x4;
const PD_NOPAGENUMS = 0x8;
const PD_USEDEVMODECOPIESANDCOLLATE = 0x40000;
const PD_HIDEPRINTTOFILE = 0x100000;
const GMEM_MOVEABLE = 0x2;
const WS_EX_TOPMOST = 0x8;
const WS_POPUP = 0x80000000;
const [SM_CXSCREEN, SM_CYSCREEN] = [0, 1];

/** Blocks until the user has answered. Null if they cancel. Without a proposal it shows the default printer. */
export function showPrintDialog(proposed: Setup | null): Setup | null {
  const dialog = {
    size: koffi.sizeof(PRINTDLG),
    owner: createOwner(),
    settings: proposed && toGlobalMemory(proposed.settings),
    names: proposed && toGlobalMemory(deviceNames(proposed.printer)),
    flags: PD_NOSELECTION | PD_NOPAGENUMS | PD_USEDEVMODECOPIESANDCOLLATE | PD_HIDEPRINTTOFILE,
    copies: 1,
  };
  try {
    if (PrintDlgW(dialog) && dialog.names && dialog.settings) {
      return { printer: printerOf(fromGlobalMemory(dialog.names)), settings: fromGlobalMemory(dialog.settings) };
    }
    const error = CommDlgExtendedError();
    if (error) throw new Error(`La fenêtre d’impression n’a pas pu s’ouvrir (erreur Windows ${error}).`);
    return null;
  } finally {
    for (const memory of [dialog.settings, dialog.names]) if (memory) GlobalFree(memory);
    DestroyWindow(dialog.owner);
  }
}

/**
 * An invisible window that keeps the dialog in front of the till. The till's own window can't be the owner: the dialog
 * disables its owner, which would stay disabled if this process were ended.
 */
function createOwner(): Handle {
  const corner = [SM_CXSCREEN, SM_CYSCREEN].map((side) => Math.round(GetSystemMetrics(side) / 4));
  return CreateWindowExW(WS_EX_TOPMOST, "STATIC", "Orvela POS", WS_POPUP, ...corner, 0, 0, null, null, null, null);
}

/** DEVNAMES: where the names of driver, printer and port begin, in characters; flags; then the names. */
function deviceNames(printer: string): Buffer {
  const [driverAt, printerAt, portAt] = [4, 5, 6 + printer.length];
  const head = Buffer.from(Uint16Array.of(driverAt, printerAt, portAt, 0).buffer);
  return Buffer.concat([head, Buffer.from(`\0${printer}\0\0`, "utf16le")]);
}

const printerOf = (names: Buffer): string => readText(names.subarray(2 * names.readUInt16LE(2)));

function toGlobalMemory(bytes: Uint8Array): Handle {
  const memory = GlobalAlloc(GMEM_MOVEABLE, bytes.length);
  RtlMoveMemory(GlobalLock(memory), bytes, bytes.length);
  GlobalUnlock(memory);
  return memory;
}

function fromGlobalMemory(memory: Handle): Buffer {
  const bytes = Buffer.alloc(Number(GlobalSize(memory)));
  RtlMoveMemory(bytes, GlobalLock(memory), bytes.length);
  GlobalUnlock(memory);
  return bytes;
}
