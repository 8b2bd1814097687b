/*
 * Draws one queue item as a label on the screen. Price text, code, barcode and measures come from
 * the shared label functions, and the measures go to the style sheet as CSS variables, so no
 * positions are worked out here. LabelPreview decides which lines appear, and BarcodePreview turns
 * the code into SVG bars.
 */
import {
  codeLengthClass,
  type LabelContent,
  type LabelFormat,
  type LabelFormatId,
  labelCompanyName,
  labelExtraSku,
  labelPriceText,
  labelScanCode,
  lengthClassScales,
  priceLengthClass,
  productLabelFormats,
} from "../../../../shared/printing/label.ts";
import { fitsOnLabel, labelBarcode } from "../../../../shared/printing/label-barcode.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency, useRuntimeSettings } from "../../../shell/contexts/runtime-settings.tsx";
import { classNames, cssVariables } from "../../../shell/kit/index.ts";
import styles from "./label-preview.module.css";
import type { LabelQueueItem } from "./label-selection.ts";

/**
 * Used as maxWidth, so these are upper limits in CSS pixels and a narrow panel can make the label
 * smaller. A format id without an entry here fails the type check where the table is indexed.
 */
const previewWidthsPx = { COMPACT_40X30: 280, STANDARD_50X30: 340, LARGE_70X40: 380 } as const;

interface LabelPreviewProps {
  item: LabelQueueItem;
  format: LabelFormatId;
  content: LabelContent;
}

/** The printed label, enlarged: its style sheet works with the measures of the format. */
export function LabelPreview({ item, format, content }: LabelPreviewProps) {
  const { language, t } = useI18n();
  const { settings } = useRuntimeSettings();
  // useCurrency is a hook even though it stands among the arguments, so this line has to run at
  // every render and cannot be moved behind content.showPrice.
  const price = labelPriceText(item.priceCents, language, useCurrency());
  const code = labelScanCode(item);
  const sku = content.showSku && labelExtraSku(item);
  // Switching the option off has the same effect as an item without a variant: the line is left
  // out and the product name gets the twoLines style.
  const variant = content.showVariant && item.variantName;
  // Both scales follow the length class of their text. Without a code a scale is still looked up,
  // but neither bars nor code text are drawn.
  const measures = cssVariables({
    ...productLabelFormats[format],
    priceScale: lengthClassScales[priceLengthClass(price)],
    codeScale: lengthClassScales[codeLengthClass(code ?? "")],
  });
  return (
    <div className={styles.paper} style={{ ...measures, maxWidth: previewWidthsPx[format] }}>
      <article className={styles.label}>
        {content.showCompanyName && <p className={styles.brand}>{labelCompanyName(settings?.companyName, language)}</p>}
        <div>
          {content.showProductName && (
            <p className={classNames(styles.name, !variant && styles.twoLines)}>{item.productName}</p>
          )}
          {variant && <p className={styles.variant}>{variant}</p>}
          {content.showPrice && <p className={styles.price}>{price}</p>}
        </div>
        <div className={styles.bars}>
          {code && (
            <BarcodePreview
              code={code}
              format={productLabelFormats[format]}
              label={t("labels.preview.barcodeFor", { name: item.productName })}
            />
          )}
        </div>
        <footer>
          {code && <p className={styles.code}>{code}</p>}
          {sku && <p className={styles.sku}>{t("labels.preview.sku", { sku })}</p>}
        </footer>
      </article>
    </div>
  );
}

/** Stays blank for a text that no barcode can hold or that is too long for the label, as on paper. */
function BarcodePreview({ code, format, label }: { code: string; format: LabelFormat; label: string }) {
  const barcode = labelBarcode(code);
  // One unit of the viewBox is one module: with 95 modules the box is 95 wide, and a bar with x 3
  // and width 2 covers the units from 3 to 5. The fallback has 1 module and no bars, which keeps
  // the viewBox valid while nothing is drawn.
  const { modules, bars } = barcode && fitsOnLabel(barcode, format) ? barcode : { modules: 1, bars: [] };
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`0 0 ${modules} 1`}
      preserveAspectRatio="none"
      style={cssVariables({ modules })}
    >
      {bars.map(({ x, width }) => (
        <rect key={x} x={x} width={width} height={1} />
      ))}
    </svg>
  );
}
