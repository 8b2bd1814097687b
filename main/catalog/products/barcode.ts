import { randomInt } from "node:crypto";
import { checkDigit } from "../../../shared/catalog/check-digit.ts";
import { now } from "../../runtime/clock.ts";

/** Twelve digits for goods that came without a barcode; the last one is their check digit. */
export function internalBarcode(): string {
  const body = `${now().getTime()}${randomInt(100, 1000)}`.slice(-11);
  return body + checkDigit(body);
}
