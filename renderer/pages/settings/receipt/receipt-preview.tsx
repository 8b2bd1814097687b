import { useDeferredValue, useMemo, useState } from "react";
import { previewLogoSrc } from "../../../../shared/printing/receipt-logo.ts";
import { receiptHtml } from "../../../../shared/printing/sale-receipt.ts";
import { buildReceiptPreviewSale } from "../../../../shared/printing/sample-sale.ts";
import type { SettingsDetail } from "../../../../shared/settings/settings.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { Badge, Card, scrolledByKeys } from "../../../shell/kit/index.ts";
import styles from "./receipt.module.css";

/** A sample sale on the receipt that these settings would print. */
export function ReceiptPreview({
  settings,
  savedLogoPath,
}: {
  settings: SettingsDetail;
  savedLogoPath: string | null;
}) {
  const { t } = useI18n();
  const training = useRuntimeMode().isTraining;
  const shown = useDeferredValue(settings);
  const html = useMemo(() => {
    const logoSrc = previewLogoSrc(shown.logoPath, savedLogoPath);
    return receiptHtml(buildReceiptPreviewSale(shown), shown, { preview: true, reprint: true, training, logoSrc });
  }, [shown, savedLogoPath, training]);

  return (
    <Card
      as="aside"
      flush
      eyebrow={t("settings.receipt.previewEyebrow")}
      heading={t("settings.receipt.previewTitle")}
      actions={<Badge tone="info">{t("settings.receipt.previewBadge")}</Badge>}
    >
      <DocumentFrame html={html} title={t("settings.receipt.previewEyebrow")} />
    </Card>
  );
}

/**
 * Each document gets a frame of its own, because loading it into the old one would add a step to the window's history.
 * The old frame stays in sight until the new one has loaded, so that the receipt does not blink at every key press.
 */
function DocumentFrame({ html, title }: { html: string; title: string }) {
  const [loaded, setLoaded] = useState(html);
  return (
    <div ref={scrolledByKeys} className={styles.preview}>
      {[...new Set([loaded, html])].map((source) => (
        <iframe
          key={source}
          title={title}
          sandbox=""
          // No script runs in it, so with the focus there nothing would hold back the browser's own keys.
          inert
          srcDoc={source}
          onLoad={() => source === html && setLoaded(html)}
        />
      ))}
    </div>
  );
}
