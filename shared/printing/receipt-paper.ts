/*
 * Turns the configured receipt width into the millimetres of a roll and into a CSS length. The CSS
 * function asks for the roll first and handles the other widths only when there is none.
 */
import type { PeripheralConfig } from "../settings/peripheral-config.ts";
import type { ReceiptConfig } from "../settings/receipt-config.ts";

export type ReceiptWidth = ReceiptConfig["appearance"]["width"];
export type Receipt58Profile = PeripheralConfig["printer"]["receipt58Profile"];

export interface RollGeometry {
  paperWidthMm: number;
  /** What the receipt takes of it. */
  layoutWidthMm: number;
}

/** Null for sheets. */
export function receiptRollGeometry(width: ReceiptWidth, profile: Receipt58Profile = "STANDARD"): RollGeometry | null {
  // NARROW_48MM leaves the paper at 58 mm and narrows only the layout to 48.
  if (width === "58MM") return { paperWidthMm: 58, layoutWidthMm: profile === "NARROW_48MM" ? 48 : 58 };
  return width === "80MM" ? { paperWidthMm: 80, layoutWidthMm: 80 } : null;
}

/** The width of a receipt's content, as a CSS length. */
export function receiptLayoutWidthCss(width: ReceiptWidth, profile: Receipt58Profile = "STANDARD"): string {
  const roll = receiptRollGeometry(width, profile);
  if (roll) return `${roll.layoutWidthMm}mm`;
  // The last case shrinks with a container narrower than 80 mm.
  return width === "A4_COMPACT" ? "148mm" : "min(80mm, 100%)";
}
