// A printer as a surface to draw on: its measures, and the pages of one job.
import koffi from "koffi";
import type { Setup } from "./driver-settings.ts";
import { callFailed, GetLastError, type Handle, members } from "./native.ts";
import type { PrintArea } from "./paper.ts";
import type { PlacedRaster } from "./raster.ts";

const gdi32 = koffi.load("gdi32.dll");

const DOCINFO = koffi.struct({ size: "int", ...members("str16", "title", "output", "dataType"), flags: "uint32" });
const CreateDCW = gdi32.func("void *CreateDCW(str16, str16, str16, void *)");
const DeleteDC = gdi32.func("int DeleteDC(void *)");
const GetDeviceCaps = gdi32.func("int GetDeviceCaps(void *, int)");
const StartDocW = gdi32.func("StartDocW", "int", ["void *", koffi.pointer(DOCINFO)]);
const StartPage = gdi32.func("int StartPage(void *)");
const EndPage = gdi32.func("int EndPage(void *)");
const EndDoc = gdi32.func("int EndDoc(void *)");
const AbortDoc = gdi32.func("int AbortDoc(void *)");
const StretchDIBits = gdi32.func(
  "int StretchDIBits(void *, int, int, int, int, int, int, int, int, void *, void *, uint32, uint32)",
);

const [HORZRES, VERTRES] = [8, 10];
const [LOGPIXELSX, LOGPIXELSY] = [88, 90];
const [PHYSICALWIDTH, PHYSICALHEIGHT] = [110, 111];
const [PHYSICALOFFSETX, PHYSICALOFFSETY] = [112, 113];
const [ERROR_PRINT_CANCELLED, ERROR_CANCELLED] = [63, 1223];
const SRCCOPY = 0xcc0020;

/** Null if the driver does not answer. */
export function measure(setup: Setup): PrintArea | null {
  const device = open(setup);
  if (!device) return null;
  const area = areaOf(device);
  DeleteDC(device);
  return area;
}

/** Returns the job's number once the spooler has all of it. */
export async function submit(
  setup: Setup,
  title: string,
  pdf: Uint8Array,
): Promise<{ job: number } | { reason: string }> {
  // Loaded here, so that listing the printers does not wait for it.
  const { rasterise } = await import("./raster.ts");
  const device = open(setup);
  if (!device) return { reason: "invalid printer settings: the driver does not answer" };
  try {
    const job = StartDocW(device, { size: koffi.sizeof(DOCINFO), title, output: null, dataType: null, flags: 0 });
    // Only here does "cancelled" mean that nothing came out: a printer may begin with the first page.
    if (job <= 0 && [ERROR_PRINT_CANCELLED, ERROR_CANCELLED].includes(GetLastError())) return { reason: "cancelled" };
    check(job);
    for (const page of rasterise(pdf, areaOf(device))) drawPage(device, page);
    check(EndDoc(device));
    return { job };
  } catch (error) {
    AbortDoc(device);
    return { reason: `L’imprimante « ${setup.printer} » refuse le travail : ${(error as Error).message}` };
  } finally {
    DeleteDC(device);
  }
}

const open = ({ printer, settings }: Setup): Handle | null => CreateDCW(null, printer, null, settings);

function areaOf(device: Handle): PrintArea {
  const value = (index: number): number => GetDeviceCaps(device, index);
  return {
    dotsPerInch: { width: value(LOGPIXELSX), height: value(LOGPIXELSY) },
    paper: { width: value(PHYSICALWIDTH), height: value(PHYSICALHEIGHT) },
    reach: { x: value(PHYSICALOFFSETX), y: value(PHYSICALOFFSETY), width: value(HORZRES), height: value(VERTRES) },
  };
}

function drawPage(device: Handle, { width, height, pixels, place }: PlacedRaster): void {
  // BITMAPINFOHEADER: its own size, the width, the height (negative: rows from the top), 1 plane of 32 bits.
  const header = new Int32Array([40, width, -height, 1 | (32 << 16), 0, 0, 0, 0, 0, 0]);
  const target = [place.x, place.y, place.width, place.height];
  check(StartPage(device));
  const rows = StretchDIBits(device, ...target, 0, 0, width, height, pixels, header, 0, SRCCOPY);
  // Some drivers answer with the height as it was given.
  check(rows === -height ? height : rows);
  check(EndPage(device));
}

function check(result: number): void {
  if (result <= 0) throw callFailed("le pilote a échoué");
}
