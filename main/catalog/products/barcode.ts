import { randomInt } from "node:crypto";
import { now } from "../../runtime/clock.ts";

/** Twelve digits for goods that came without a barcode; the last one is their check digit. */
export function internalBarcode(): string {
  const body = `${now().getTime()}${randomInt(100, 1000)}`.slice(-11);
  return body + checkDigit(body);
}

function checkDigit(body: string): number {
  let sum = 0;
  for (let index = 0; index < body.length; index++) sum += Number(body[index]) * (index % 2 === 0 ? 3 : 1);
  return (10 - (sum % 10)) % 10;
}
