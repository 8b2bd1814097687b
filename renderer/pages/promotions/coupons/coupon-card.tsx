/*
 * Draws one coupon on the screen from data that is already worded and translated, with its barcode
 * above the code in plain text. The barcode arrives as SVG markup and is inserted as HTML, so the
 * encoder has to escape whatever text it puts in. The conditions serve as their own React keys and
 * must therefore differ from one another.
 */
import { code128BarcodeSvg } from "../../../../shared/printing/code128.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge } from "../../../shell/kit/index.ts";
import type { CouponViewData } from "./coupon.ts";
import styles from "./coupons.module.css";

export function PromotionCouponCard({ data }: { data: CouponViewData }) {
  const { t } = useI18n();
  return (
    <article className={styles.coupon}>
      <header>
        <div>
          <span className="eyebrow">{data.couponLabel.toUpperCase()}</span>
          <h3>{data.promotionName}</h3>
          <p>{data.offerLabel}</p>
        </div>
        <Badge tone="info" title={data.batchName}>
          <span className="cut">{data.batchName}</span>
        </Badge>
      </header>
      <div className={styles.code}>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: our own encoder writes it, and escapes its one text */}
        <div dangerouslySetInnerHTML={{ __html: couponBarcodeSvg(data.code, t) }} />
        <code>{data.code}</code>
      </div>
      <ul>
        {data.conditions.map((condition) => (
          <li key={condition}>{condition}</li>
        ))}
      </ul>
    </article>
  );
}

function couponBarcodeSvg(code: string, t: Translate): string {
  const ariaLabel = t("promotions.coupon.barcodeAria");
  // Just the encoder is covered here. When it throws, the empty result leaves a blank space above
  // the printed code and the rest of the card still renders.
  try {
    return code128BarcodeSvg(code, {
      height: 72,
      moduleWidth: 1.16,
      className: "promotion-coupon-barcode-svg",
      ariaLabel,
    });
  } catch {
    // A code that no barcode can hold can still be typed.
    return "";
  }
}
