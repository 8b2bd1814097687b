// A coupon as a PNG file, to be sent to a customer. Lengths are in units of two pixels, and y is a text's baseline.
import { code128BarcodeLayout } from "../../../../shared/printing/code128.ts";
import { withoutAccents } from "../../../../shared/searchable.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { TranslatedError } from "../../../shell/errors.ts";
import { saveFile } from "../../../shell/save-file.ts";
import type { CouponViewData } from "./coupon.ts";

type Context = CanvasRenderingContext2D;

/**
 * The canvas gets 1880 by 1120 pixels, while the drawing code below works in 940 by 560 units.
 */
const size = { width: 940, height: 560, pixelsPerUnit: 2 };

const family = '"Inter Variable", Inter, "Segoe UI", Arial, sans-serif';
const fonts = {
  label: `900 14px ${family}`,
  name: `900 34px ${family}`,
  offer: `800 18px ${family}`,
  campaign: `800 15px ${family}`,
  condition: `500 16px ${family}`,
  code: '800 28px Consolas, Monaco, "Courier New", monospace',
};

/**
 * Rejects when the canvas or the image cannot be had, with a translated message, and in that case
 * no file is saved.
 */
export async function downloadPromotionCouponImage(data: CouponViewData, t: Translate): Promise<void> {
  // A canvas does not wait for a font: it would measure with another one, and break the lines elsewhere.
  await Promise.all(Object.values(fonts).map((font) => document.fonts.load(font)));
  const canvas = document.createElement("canvas");
  // The size is set before the scale, because resizing a canvas clears it and resets its context.
  canvas.width = size.width * size.pixelsPerUnit;
  canvas.height = size.height * size.pixelsPerUnit;
  const context = canvas.getContext("2d");
  if (!context) throw new TranslatedError(t("promotions.coupon.canvasUnavailable"));
  context.scale(size.pixelsPerUnit, size.pixelsPerUnit);
  // The card comes first, as its background covers the whole canvas and would paint over the rest.
  drawCard(context);
  drawHead(context, data);
  drawCodePanel(context, data.code);
  drawConditions(context, data.conditions);

  // toBlob reports through a callback and gives null when no image could be made.
  const image = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png", 0.98));
  if (!image) throw new TranslatedError(t("promotions.coupon.imageUnavailable"));
  await saveFile(`coupon-${safeFileName(data.code)}.png`, image);
}

function drawCard(context: Context): void {
  context.fillStyle = "#f3f6fb";
  context.fillRect(0, 0, size.width, size.height);
  // A margin of 28 units on each side: 28 + 884 + 28 = 940 and 28 + 504 + 28 = 560.
  fillRoundRect(context, "#ffffff", [28, 28, 884, 504], 24);
  context.strokeStyle = "#dbe5f2";
  context.stroke();
}

function drawHead(context: Context, { couponLabel, promotionName, offerLabel, batchName }: CouponViewData): void {
  setPen(context, fonts.label, "#64748b");
  context.fillText(couponLabel.toUpperCase(), 60, 76);
  setPen(context, fonts.name, "#0f172a");
  const nameLines = drawTextLines(context, promotionName, { x: 60, y: 118, width: 570, lineHeight: 38, maxLines: 2 });
  setPen(context, fonts.offer, "#1d4ed8");
  // Moves down with the height of the name: the baseline is 167 below one line and 197 below two,
  // which still lies above the code panel at 206.
  drawTextLines(context, offerLabel, { x: 60, y: 137 + 30 * nameLines, width: 570, lineHeight: 24, maxLines: 1 });
  fillRoundRect(context, "#eff6ff", [640, 58, 240, 48], 14);
  setPen(context, fonts.campaign, "#1e3a8a", "center");
  // Here x is the middle of the badge, 640 + 240 / 2, and the width leaves 12 units free on either
  // side.
  drawTextLines(context, batchName, { x: 760, y: 87, width: 216, lineHeight: 18, maxLines: 1 });
}

function drawCodePanel(context: Context, code: string): void {
  fillRoundRect(context, "#f8fbff", [60, 206, 820, 176], 18);
  // Save and restore keep the dashes and the thicker line from reaching later strokes.
  context.save();
  context.setLineDash([8, 7]);
  context.lineWidth = 2;
  context.strokeStyle = "#93c5fd";
  context.stroke();
  context.restore();

  const area = { x: 108, y: 234, width: 724, height: 82 };
  const { width, rects } = code128BarcodeLayout(code, { height: area.height, moduleWidth: 1.2 });
  // Enlarges the bars by 1.6 at most and shrinks them when they are too wide. A layout 300 wide
  // becomes 480 and starts at 230; one 905 wide is scaled by 0.8 and fills the area from 108.
  const scale = Math.min(1.6, area.width / width);
  const left = area.x + (area.width - width * scale) / 2;
  context.fillStyle = "#020617";
  // Only the horizontal measures are scaled, and a bar is at least one unit wide.
  for (const bar of rects) context.fillRect(left + bar.x * scale, area.y, Math.max(1, bar.width * scale), bar.height);

  setPen(context, fonts.code, "#0f172a", "center");
  context.fillText(code, 470, 342);
}

/** As many as the card has room for. */
function drawConditions(context: Context, conditions: readonly string[]): void {
  let y = 426;
  for (const condition of conditions) {
    // One-line conditions advance by 25, so five fit, at 426 to 526, and the sixth would start at
    // 551. Later ones are dropped without a sign, which makes the order of the conditions matter.
    if (y > 528) return;
    setPen(context, fonts.condition, "#2563eb");
    context.fillText("-", 74, y);
    context.fillStyle = "#475569";
    const lines = drawTextLines(context, condition, { x: 94, y, width: 786, lineHeight: 21, maxLines: 2 });
    // A blank condition draws no text but still has its dash, so it takes up one line.
    y += 21 * Math.max(1, lines) + 4;
  }
}

/**
 * Has to be called before drawTextLines, which measures with the current font. The default
 * alignment also undoes an earlier "center".
 */
function setPen(context: Context, font: string, colour: string, align: CanvasTextAlign = "left"): void {
  context.font = font;
  context.fillStyle = colour;
  context.textAlign = align;
}

/** Leaves the rectangle as the current path, so that it can be given a border. */
function fillRoundRect(
  context: Context,
  colour: string,
  bounds: [x: number, y: number, width: number, height: number],
  radius: number,
): void {
  // Without a new path, the fill would also cover the shapes drawn before.
  context.beginPath();
  context.roundRect(...bounds, radius);
  context.fillStyle = colour;
  context.fill();
}

/**
 * The x is the anchor of the text, its left edge or its middle depending on the pen, and y is the
 * baseline of the first line.
 */
interface TextBox {
  x: number;
  y: number;
  width: number;
  lineHeight: number;
  maxLines: number;
}

/** Returns the number of lines drawn. */
function drawTextLines(context: Context, text: string, { x, y, width, lineHeight, maxLines }: TextBox): number {
  const lines = wrapText(text, (line) => context.measureText(line).width <= width, maxLines);
  for (const [index, line] of lines.entries()) context.fillText(line, x, y + index * lineHeight);
  return lines.length;
}

/** Breaks only between words. Where words are left over, the last line ends in "...". */
export function wrapText(text: string, fits: (line: string) => boolean, maxLines: number): string[] {
  const lines: string[] = [];
  // Empty pieces from spaces at either end are dropped, so a blank text gives no lines.
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const joined = `${lines.at(-1)} ${word}`;
    // The length check guards the first word, for which there is no line to join. A word too long
    // for a line still gets one to itself. maxLines must be at least 1.
    if (lines.length > 0 && fits(joined)) lines[lines.length - 1] = joined;
    else if (lines.length < maxLines) lines.push(word);
    else return lines.with(-1, `${lines.at(-1)}...`);
  }
  return lines;
}

export function safeFileName(code: string): string {
  // No match gives null, not an empty list, and the fallback name takes over.
  const words = withoutAccents(code).match(/[a-z0-9]+/gi);
  return (words?.join("-") ?? "coupon").toLowerCase();
}
