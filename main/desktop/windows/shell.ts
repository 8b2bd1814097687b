// What Windows keeps for the signed-in user: secrets, folders, drives and the programs that open addresses.
import koffi from "koffi";
import { callFailed, kernel32, readText } from "./native.ts";

const crypt32 = koffi.load("crypt32.dll");
const ole32 = koffi.load("ole32.dll");
const shell32 = koffi.load("shell32.dll");

const DataBlob = koffi.pointer(koffi.struct({ size: "uint32", bytes: "void *" }));
const cryptParameters = [DataBlob, "void *", "void *", "void *", "void *", "uint32", koffi.out(DataBlob)];
const CryptProtectData = crypt32.func("CryptProtectData", "int", cryptParameters);
const CryptUnprotectData = crypt32.func("CryptUnprotectData", "int", cryptParameters);
const LocalFree = kernel32.func("void *LocalFree(void *)");
const GetLogicalDrives = kernel32.func("uint32 GetLogicalDrives()");
const SHGetFolderPathW = shell32.func("int32 SHGetFolderPathW(void *, int, void *, uint32, void *)");
const CoInitializeEx = ole32.func("int32 CoInitializeEx(void *, uint32)");
const ShellExecuteW = shell32.func("intptr_t ShellExecuteW(void *, str16, str16, str16, str16, int)");

const COINIT_APARTMENTTHREADED = 0x2;
const COINIT_DISABLE_OLE1DDE = 0x4;
const CRYPTPROTECT_UI_FORBIDDEN = 1;
const CSIDL_PERSONAL = 5;
const MAX_PATH = 260;
const SW_SHOWNORMAL = 1;

export const protect = (secret: string): Uint8Array => crypt(CryptProtectData, Buffer.from(secret));
export const reveal = (protectedSecret: Uint8Array): string => crypt(CryptUnprotectData, protectedSecret).toString();

/** False for an account without a profile of its own, which has no key. */
export function canProtect(): boolean {
  try {
    return reveal(protect("probe")) === "probe";
  } catch {
    return false;
  }
}

function crypt(call: typeof CryptProtectData, bytes: Uint8Array): Buffer {
  const result = { size: 0, bytes: null };
  if (!call({ size: bytes.length, bytes }, null, null, null, null, CRYPTPROTECT_UI_FORBIDDEN, result)) {
    throw callFailed("Le stockage protégé a refusé le secret");
  }
  try {
    return Buffer.from(koffi.decode(result.bytes, "uint8", result.size));
  } finally {
    LocalFree(result.bytes);
  }
}

/** Asked of the system, because the folder is often moved out of the home folder. */
export function documentsFolder(): string | null {
  const folder = Buffer.alloc(MAX_PATH * 2);
  return SHGetFolderPathW(null, CSIDL_PERSONAL, null, 0, folder) === 0 ? readText(folder) : null;
}

/** Touches no drive, so a disconnected network drive can't hold it up. */
export function drives(): string[] {
  const present = GetLogicalDrives();
  return [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].filter((_, bit) => present & (1 << bit)).map((letter) => `${letter}:\\`);
}

/** Blocks. Not through `cmd /c start`, where an "&" in the address would begin a command. */
export function openAddress(address: string): void {
  // The shell may pass the address to an extension that needs COM.
  CoInitializeEx(null, COINIT_APARTMENTTHREADED | COINIT_DISABLE_OLE1DDE);
  ShellExecuteW(null, "open", new URL(address).href, null, null, SW_SHOWNORMAL);
}
