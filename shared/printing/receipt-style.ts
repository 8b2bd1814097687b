/*
 * Builds the style sheet of a receipt from the store's appearance settings and a caller's own
 * additions. The choices become custom properties on the root element, and the fixed rules read
 * them from there, so a new choice seldom needs a new rule. The caller's rules come last.
 */
import type { ReceiptConfig } from "../settings/receipt-config.ts";
import { type Receipt58Profile, receiptLayoutWidthCss } from "./receipt-paper.ts";

/**
 * Other sizes derive from this one: at NORMAL, muted text is 11px and the grand total starts from
 * 16px.
 */
const textPx = { SMALL: 11, NORMAL: 12, LARGE: 13 };
const storeNamePx = { SMALL: 15, NORMAL: 17, LARGE: 19 };

/** Sizes that the store chose; the rules below are the same for every receipt. */
export function receiptStyle(
  { appearance }: ReceiptConfig,
  profile: Receipt58Profile | undefined,
  own: { storeNamePx?: number; padding?: string; rules?: string } = {},
): string {
  // Any density other than COMPACT gets the wider spacing.
  const compact = appearance.density === "COMPACT";
  // With separators, a section has the gap on both sides of its line: 8px above and 8px below when
  // compact. Without them the inner gap and the border are 0, so only the margin parts the
  // sections. The caller's rules stand at the end because, at equal specificity, the later rule
  // wins.
  return `:root {
  --width: ${receiptLayoutWidthCss(appearance.width, profile)};
  --padding: ${own.padding ?? "10px 8px 14px"};
  --text: ${textPx[appearance.fontSize]}px;
  --store-name: ${own.storeNamePx ?? storeNamePx[appearance.fontSize]}px;
  --align: ${appearance.storeNameAlignment === "LEFT" ? "left" : "center"};
  --row: ${compact ? 4 : 6}px;
  --gap: ${compact ? 8 : 12}px;
  --inner-gap: ${appearance.showSeparators ? "var(--gap)" : "0"};
  --separator: ${appearance.showSeparators ? "1px solid #000" : "0"};
}
${rules}${appearance.showSeparators ? lastRowRule : ""}${own.rules ?? ""}`;
}

/**
 * The grand total is a size container, so 100cqw is the width of its line. At 0.6 em a character,
 * 155cqw divided by the number of characters makes the amount fill about 93% of that line. For 20
 * characters on a 48 mm layout with 8px side padding, the line is about 165px wide and the amount
 * shrinks from 16px to about 12.8px. In the item table, display: contents makes the name and its
 * paragraphs flex items of the row itself; order: 1 then moves the paragraphs behind the amount,
 * and their full basis gives them lines of their own.
 */
const rules = `
* { box-sizing: border-box; }
html { background: #fff; }
body {
  margin: 0;
  background: #fff;
  color: #000;
  font: var(--text) / 1.28 Arial, Helvetica, sans-serif;
}
[data-receipt-root] {
  width: var(--width);
  max-width: 100%;
  margin: 0 auto;
  padding: var(--padding);
  overflow-wrap: anywhere;
}
h1, h2, p, ul { margin: 0; padding: 0; }
header { text-align: var(--align); }
h1 { margin-bottom: 3px; font-size: var(--store-name); font-weight: 800; line-height: 1.15; }
h2 { margin-bottom: 4px; font-size: calc(var(--text) + 1px); text-transform: uppercase; }
.logo {
  max-width: min(44mm, 72%);
  max-height: 22mm;
  margin-bottom: 6px;
  vertical-align: bottom;
}
section, footer { margin-top: var(--gap); padding-top: var(--inner-gap); border-top: var(--separator); }
.unit { display: inline-block; max-width: 100%; }
.muted, .detail { color: #555; font-size: calc(var(--text) - 1px); }
.detail > strong { font-weight: inherit; }

/* A long reference breaks beside its label, whose words stay whole. */
.fact { display: grid; grid-template-columns: fit-content(55%) 1fr; column-gap: 8px; padding: 1px 0; }
.fact > :first-child { overflow-wrap: break-word; }
.fact > :last-child { text-align: right; }

/* The label gives way first; an amount that still finds no room takes a line of its own. */
.line { display: flex; flex-wrap: wrap; justify-content: space-between; column-gap: 8px; padding: 1px 0; }
.line > :first-child { flex: 1 1 min-content; overflow-wrap: break-word; }
.line > strong { margin-left: auto; white-space: nowrap; }
.grand {
  container-type: inline-size;
  margin: 5px 0;
  padding: 6px 0;
  border-top: 2px solid #000;
  font-size: calc(var(--text) + 4px);
  font-weight: 800;
}
/* A character is about 0.6 em wide. */
.grand > strong { font-size: min(1em, calc(155cqw / var(--characters))); }

/* An article's name stands beside its amount if its words find room there; what follows has the whole width. */
table, tbody { display: block; }
tr {
  display: flex;
  flex-wrap: wrap;
  column-gap: 8px;
  padding: var(--row) 0;
  border-bottom: 1px dashed #999;
}
tr:first-child { padding-top: 0; }
td { padding: 0; }
td:first-child { display: contents; }
td:first-child > strong { flex: 1 1 min-content; min-width: 0; overflow-wrap: break-word; }
td:first-child > p { flex: 1 1 100%; order: 1; }
td:last-child { margin-left: auto; font-weight: 700; white-space: nowrap; }
ul { list-style: none; }

footer { text-align: center; }
.thanks { font-weight: 700; }
.training-notice {
  padding: 6px;
  border: 2px solid #000;
  font-size: calc(var(--text) + 1px);
  font-weight: 900;
  text-align: center;
  text-transform: uppercase;
}
.training-notice:first-child { margin-bottom: 10px; }
.training-notice:last-child { margin-top: 12px; }

@media screen {
  .training-preview-root, .training-preview-root body { background: #e8e8e8; }
  .training-preview-root { padding: 16px; }
  .training-preview-root [data-receipt-root] { border: 1px solid #bbb; background: #fff; }
}
@media print {
  @page { margin: 0; }
  /* A receipt printer turns grey into scattered dots. */
  * { border-color: #000 !important; color: #000 !important; }
  tr, footer, .fact, .line, li { break-inside: avoid; }
  h1, h2 { break-after: avoid; }
}
`;

// The next section's top border already ends the list.
const lastRowRule = "tr:last-child { padding-bottom: 0; border-bottom: 0; }";
