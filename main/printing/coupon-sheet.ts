/*
 * Turns coupons that are already worded into one printable HTML document. The outer function
 * writes the frame and the style sheet, then one card per coupon in the order given. Plain text
 * goes through the html tag, which escapes it, while the style sheet and the barcode are markup
 * already and are wrapped in Html. The barcode layout script finds its way in the page by the
 * data-receipt-root mark and the barcode's class, so both must stay as they are there.
 */
import { code128BarcodeSvg } from "../../shared/printing/code128.ts";
import { Html, html } from "../../shared/printing/html.ts";
import type { Language } from "../../shared/translations/index.ts";

/** Everything that a coupon says. The promotions screen words it, in the language of the sheet. */
interface Coupon {
  /**
   * Goes into the bars, their aria-label and the line of text below them, so all three agree.
   */
  code: string;
  promotionName: string;
  batchName: string;
  offerLabel: string;
  couponLabel: string;
  conditions: string[];
}

interface CouponSheet {
  /**
   * Names the document only; it isn't printed on the cards.
   */
  title: string;
  /**
   * Only sets the lang attribute. Nothing is translated here.
   */
  language: Language;
  coupons: Coupon[];
}

/** Cards to cut out, in as many columns as the paper has room for. The sheet loads nothing and runs no script. */
export function promotionCouponDocumentHtml({ language, title, coupons }: CouponSheet): string {
  return html`<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:">
<title>${title}</title>
<style>${new Html(style)}</style>
</head>
<body><main data-receipt-root>
${coupons.map(couponHtml)}
</main></body>
</html>
`.markup;
}

function couponHtml({ code, couponLabel, promotionName, offerLabel, batchName, conditions }: Coupon): Html {
  // The height repeats the 72px of the class in the style sheet; change both together.
  const bars = { height: 72, moduleWidth: 1.3, className: "promotion-coupon-barcode-svg", ariaLabel: code };
  // The code is also written out below the bars, since the layout script removes a barcode that is
  // too wide for its paper.
  return html`<article>
<header>
<div><p class="kicker">${couponLabel}</p><h1>${promotionName}</h1><p class="offer">${offerLabel}</p></div>
<p class="batch">${batchName}</p>
</header>
<div class="panel">${new Html(code128BarcodeSvg(code, bars))}<p class="code">${code}</p></div>
<ul>${conditions.map((condition) => html`<li>• ${condition}</li>`)}</ul>
</article>
`;
}

/**
 * Read when a document is built, so it may stand below its user. A column is at least 78mm wide,
 * or the full width on narrower paper: 190mm of room holds two columns with their 18px gap, and a
 * 58mm roll holds one.
 */
const style = `
@page { margin: 10mm; }
* { box-sizing: border-box; }
html { padding: 24px; background: #eef2f7; }
body { margin: 0; color: #111; font: 12px / 1.35 Arial, Helvetica, sans-serif; }
h1, p, ul { margin: 0; padding: 0; }
main { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(100%, 78mm), 1fr)); gap: 18px; }
article {
  min-height: 242px;
  padding: 14px;
  border: 1px solid #555;
  border-radius: 12px;
  background: #fff;
  box-shadow: 0 4px 16px rgb(0 0 0 / 12%);
  overflow-wrap: anywhere;
  break-inside: avoid;
}
header { display: flex; align-items: flex-start; justify-content: space-between; gap: 10px; }
h1 { margin: 2px 0; font-size: 18px; line-height: 1.15; }
.kicker { color: #555; font-size: 10px; font-weight: 700; letter-spacing: 0.08em; text-transform: uppercase; }
.offer { font-size: 14px; font-weight: 700; }
.batch { flex: none; max-width: 40%; padding: 3px 8px; border: 1px solid #555; border-radius: 10px; font-size: 10px; }
.panel { margin: 12px 0 10px; padding: 10px 2px 8px; border: 1px dashed #555; border-radius: 8px; }
.promotion-coupon-barcode-svg { display: block; width: 100%; max-width: 430px; height: 72px; margin: 0 auto; fill: #000; }
.code { margin-top: 6px; font: 700 14px ui-monospace, Consolas, monospace; letter-spacing: 0.12em; text-align: center; }
ul { color: #333; font-size: 11px; list-style: none; }

/* On a roll the coupons follow one another, and its edges are the sides of the card. */
.on-roll main { gap: 0; }
.on-roll article { min-height: 0; padding: 12px 8px; border-width: 0 0 1px; border-style: dashed; border-radius: 0; }
.on-roll header { display: block; }
.on-roll .batch { max-width: none; padding: 0; border: 0; }
.on-roll .panel { padding: 0; border: 0; }

@media print {
  html { padding: 0; background: #fff; }
  * { border-color: #000 !important; color: #000 !important; }
  article { box-shadow: none; }
}
`;
