// Shelf labels as one document, with a page for each copy.
import { Html, html } from "../../shared/printing/html.ts";
import {
  codeLengthClass,
  type LabelContent,
  type LabelFormat,
  type LabelRenderItem,
  labelCompanyName,
  labelExtraSku,
  labelPriceText,
  labelScanCode,
  lengthClassScales,
  priceLengthClass,
} from "../../shared/printing/label.ts";
import { labelBarcode } from "../../shared/printing/label-barcode.ts";
import { type LabelKey, type Language, translate } from "../../shared/translations/index.ts";

/**
 * One print job's labels: the switches in `content`, the format and the settings hold for the
 * whole sheet, while the name, price, codes and number of copies belong to each item.
 */
export interface LabelSheet {
  items: readonly LabelRenderItem[];
  format: LabelFormat;
  content: LabelContent;
  settings: { companyName: string; displayLanguage: Language; currency: string };
  /**
   * Puts a stamp across every label of the sheet.
   */
  training: boolean;
}

/**
 * An item is rendered once and its markup repeated, so quantities of 2 and 1 give three articles,
 * with the copies of an item side by side. The quantity has to be a whole number that isn't
 * negative, or `Array` throws.
 */
export function productLabelHtml(sheet: LabelSheet): string {
  const labels = sheet.items.flatMap((item) => Array<Html>(item.quantity).fill(renderLabel(item, sheet)));
  // The stylesheet goes in as `Html`, because plain text is escaped here: a name such as `Thé
  // <vert>` is printed as written and opens no tag.
  return html`<!doctype html>
<html lang="${sheet.settings.displayLanguage}">
<head>
<meta charset="utf-8">
<title>${translate(sheet.settings.displayLanguage, "labels.sheet.title")}</title>
<style>${new Html(labelStyle(sheet.format))}</style>
</head>
<body>${labels}</body>
</html>
`.markup;
}

/**
 * Builds one label from top to bottom. A line that is switched off or has no value leaves false or
 * null in the template, which must come out as nothing.
 */
function renderLabel(item: LabelRenderItem, sheet: LabelSheet): Html {
  const { content, settings, training } = sheet;
  // The bars and the text below them share this one value. The text doesn't depend on the bars:
  // `CAFÉ-S` gets no bars but is still printed.
  const code = labelScanCode(item);
  // `showSku` rules this extra line only. A SKU that serves as the scan code, like `CH-L`, is
  // printed even when the switch is off.
  const sku = content.showSku && labelExtraSku(item);
  const t = (key: LabelKey) => translate(settings.displayLanguage, key);
  // The `bars` block stays even without a barcode: it takes the height that is left and so keeps
  // the footer at the bottom.
  return html`<article>
${training && html`<p class="stamp">${t("labels.sheet.training")}</p>`}
${content.showCompanyName && html`<p class="brand">${labelCompanyName(settings.companyName, settings.displayLanguage)}</p>`}
${copyRow(item, sheet)}
<div class="bars">${barcodeSvg(code)}</div>
<footer>
${code && html`<p class="code ${codeLengthClass(code)}">${code}</p>`}
${sku && html`<p class="sku">SKU ${sku}</p>`}
</footer>
</article>`;
}

/**
 * The name, variant and price. Null when none is shown, since even an empty block would add a gap
 * to the label's column.
 */
function copyRow(item: LabelRenderItem, { content, settings }: LabelSheet): Html | null {
  const variant = content.showVariant && item.variantName;
  const price = content.showPrice && labelPriceText(item.priceCents, settings.displayLanguage, settings.currency);
  if (!content.showProductName && !variant && !price) return null;
  // A variant takes the second line of the name, which is then cut after one line. The price is
  // scaled by the length of its formatted text, so language and currency count too.
  return html`<div>
${content.showProductName && html`<p class="name ${variant ? "one-line" : linesClass(item.productName)}">${item.productName}</p>`}
${variant && html`<p class="variant">${variant}</p>`}
${price && html`<p class="price ${priceLengthClass(price)}">${price}</p>`}
</div>`;
}

/** Only an accented capital needs lines that are further apart, and they take their room from the barcode. */
const linesClass = (name: string): string =>
  /\p{Lu}\p{M}/u.test(name.normalize("NFD")) ? "two-lines accented" : "two-lines";

/**
 * The widest that one module may get: a barcode of 100 modules stops at 40 mm, and shrinks below
 * that where the label is narrower.
 */
const widestModuleMm = 0.4;

/** As wide as there is room; the print job then fits its modules to the printer's dots. */
function barcodeSvg(code: string | null): Html | null {
  // A code that can't be drawn as bars ends here, as does a label without a code.
  const barcode = labelBarcode(code);
  if (!barcode) return null;
  // Positions and widths are counted in modules and the height is 1. The `viewBox` uses the same
  // units, and without a kept aspect ratio the bars stretch to the height of their block.
  const bars = barcode.bars.map(({ x, width }) => html`<rect x="${x}" width="${width}" height="1"/>`);
  return html`<svg class="label-barcode" aria-hidden="true" style="max-width: ${barcode.modules * widestModuleMm}mm"
viewBox="0 0 ${barcode.modules} 1" preserveAspectRatio="none" shape-rendering="crispEdges">${bars}</svg>`;
}

// The accent of a capital may reach over its line. So one line is cut at its end only, and the lines of a long name with
// such accents are far enough apart that the cut meets none of them.
const labelStyle = (format: LabelFormat): string => `
@page { size: ${format.widthMm}mm ${format.heightMm}mm; margin: 0; }
* { box-sizing: border-box; }
body { margin: 0; background: #fff; color: #000; font-family: Arial, Helvetica, sans-serif; line-height: 1.1; }
article {
  position: relative;
  display: flex;
  flex-direction: column;
  gap: ${format.gapMm}mm;
  width: ${format.widthMm}mm;
  height: ${format.heightMm}mm;
  padding: ${format.paddingMm}mm;
  overflow: hidden;
  break-after: page;
}
article:last-child { break-after: auto; }
article > * { flex: none; }
p { margin: 0; overflow: clip visible; text-overflow: ellipsis; white-space: nowrap; }
.brand { padding-bottom: 0.2mm; border-bottom: 0.15mm solid; font-size: ${Math.max(6.3, format.nameSizePt - 2)}pt; }
.brand, .name { font-weight: 700; }
.name { font-size: ${format.nameSizePt}pt; }
.two-lines {
  display: -webkit-box;
  -webkit-box-orient: vertical;
  -webkit-line-clamp: 2;
  overflow: hidden;
  white-space: normal;
  overflow-wrap: anywhere;
}
.accented { margin-block: -0.17em; line-height: 1.5; }
.variant { font-size: ${Math.max(7, format.nameSizePt - 1.5)}pt; }
.long { --scale: ${lengthClassScales.long}; }
.veryLong { --scale: ${lengthClassScales.veryLong}; }
.price {
  font-size: calc(${format.priceSizePt}pt * var(--scale, 1));
  font-weight: 900;
  font-variant-numeric: tabular-nums;
  text-align: right;
}
.bars { flex: 1 0 5mm; display: flex; align-items: flex-end; justify-content: center; min-height: 5mm; margin: 0 2.5mm; }
.label-barcode { flex: none; width: 100%; height: 100%; max-height: ${format.barcodeHeightMm}mm; background: #fff; }
footer { text-align: center; }
.code { font-size: calc(${format.codeSizePt}pt * var(--scale, 1)); }
.sku { font-size: ${Math.max(5.2, format.codeSizePt - 1.8)}pt; }
.stamp {
  position: absolute;
  top: 50%;
  left: 50%;
  z-index: 1;
  padding: 0.4mm 1.2mm;
  border: 0.3mm solid;
  background: #fff;
  font-size: 7pt;
  font-weight: 900;
  transform: translate(-50%, -50%) rotate(-12deg);
}
`;
