// The references that people read on receipts, orders and backups, in one place.
import { createHash, randomInt } from "node:crypto";
import { now } from "../runtime/clock.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { compactDate, compactDateTime, normalizeSegment, sequenceBlock } from "./reference-segments.ts";

type Code = string | null | undefined;

/** Sale numbers start again at 1 for each combination of store, register and business date. */
export interface SaleReferenceScope {
  storeCode: string;
  registerCode: string;
  businessDate: string;
}
export interface ReferenceOptions {
  storeCode?: Code;
  registerCode?: Code;
  /** The workstation's cloud id, which keeps the references of two tills with the same register code distinct. */
  deviceId?: Code;
}

/** A code of digits only is padded with zeros: store 7 is 007. */
function saleReferenceSegment(value: Code, minLength: number, fallback: string): string {
  const segment = normalizeSegment(value, 8, fallback);
  return /^\d+$/.test(segment) ? segment.padStart(minLength, "0") : segment;
}

export function saleReferenceDeviceSegment(deviceId: Code): string {
  const id = (deviceId ?? "").trim();
  // biome-ignore lint/suspicious/noControlCharactersInRegex: an id with a control character names no workstation
  if (!id || id.length > 200 || /[\u0000-\u001f\u007f]/.test(id)) return "";
  return `D${createHash("sha256").update(id).digest("hex").slice(0, 12).toUpperCase()}`;
}

export function saleReferenceScope(options: ReferenceOptions, date = now()): SaleReferenceScope {
  const { storeCode, registerCode, deviceId } = options;
  return {
    storeCode: saleReferenceSegment(storeCode, 3, "001"),
    registerCode: saleReferenceSegment(registerCode, 2, "01") + saleReferenceDeviceSegment(deviceId),
    businessDate: compactDate(date),
  };
}

export function saleReferenceV2(options: ReferenceOptions & { sequence: number }, date = now()): string {
  if (options.sequence > 999_999) throw new Error("Sale reference sequence exceeds SEQ6 capacity.");
  const { storeCode, registerCode, businessDate } = saleReferenceScope(options, date);
  return `TV-${storeCode}-${registerCode}-${businessDate}-${dailyNumber(options.sequence)}`;
}

export function returnReferenceV2(
  { storeCode, registerCode, deviceId, sequence }: ReferenceOptions & { sequence: number },
  date = now(),
): string {
  const store = normalizeSegment(storeCode, 8, "STORE");
  const register = normalizeSegment(registerCode, 8, "REGISTER") + saleReferenceDeviceSegment(deviceId);
  return `RT-${store}-${register}-${compactDate(date)}-${dailyNumber(sequence)}`;
}

/**
 * A training number has a letter in its middle, so that no four characters of it are found in a real one. Neither a
 * training receipt nor the end of its number then opens a sale of the real shop, and its barcode is as wide as a real one.
 */
function dailyNumber(sequence: number): string {
  const number = sequenceBlock(sequence, 1);
  return isTrainingMode() ? `${number.slice(1, 3)}F${number.slice(3)}` : number;
}

export const purchaseReference = (date = now()): string => `P-${compactDateTime(date)}-${randomInt(1000, 10_000)}`;
export const cashSessionReference = (date = now()): string => `Z-${compactDateTime(date)}-${randomInt(1000, 10_000)}`;
export const backupFileName = (date = now()): string => `orvela-pos-backup-${compactDateTime(date)}.db`;
