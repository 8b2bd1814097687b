/*
 * Edits the settings of a label job: format, printer and the parts that appear on the label. The
 * fields show values of the job and hand changes to its setters, so nothing is stored here.
 * PrinterField also matches the chosen printer name against the list of printers.
 */
import { labelFormatIds } from "../../../../shared/printing/label.ts";
import { printerStatusText } from "../../../../shared/printing/printer-status.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Check, ChoiceField, Section, SelectField } from "../../../shell/kit/index.ts";
import styles from "./labels.module.css";
import type { LabelJob } from "./use-label-job.ts";

/**
 * Translation keys by format id. Which formats are offered, and in what order, is set by
 * labelFormatIds.
 */
const formatLabels = {
  COMPACT_40X30: "labels.formats.compact",
  STANDARD_50X30: "labels.formats.standard",
  LARGE_70X40: "labels.formats.large",
} as const;

/**
 * Each name serves both as a key of job.content and as the end of a translation key under
 * labels.fields, so the two have to stay the same.
 */
const contentOptions = ["showCompanyName", "showProductName", "showVariant", "showPrice", "showSku"] as const;

export function PrintSettings({ job }: { job: LabelJob }) {
  const { t } = useI18n();
  return (
    <Section heading={t("labels.settings.title")}>
      <ChoiceField
        label={t("labels.fields.format")}
        values={labelFormatIds}
        labelOf={(format) => t(formatLabels[format])}
        value={job.format}
        onValue={job.setFormat}
      />
      <PrinterField {...job} />
      <div className={styles.options}>
        {contentOptions.map((option) => {
          // Only the check box is disabled. The stored choice is left as it is and can be changed
          // again once job.hasVariantEntry is true.
          const isUnavailable = option === "showVariant" && !job.hasVariantEntry;
          return (
            <div key={option} title={isUnavailable ? t("labels.fields.showVariantUnavailable") : undefined}>
              <Check
                bare
                label={t(`labels.fields.${option}`)}
                checked={job.content[option]}
                disabled={isUnavailable}
                onCheck={(isShown) => job.setContent({ ...job.content, [option]: isShown })}
              />
            </div>
          );
        })}
      </div>
    </Section>
  );
}

/**
 * The empty option stands for the system default: a null printerName is shown as that option, and
 * choosing it sets null again.
 */
function PrinterField({ printers, arePrintersLoading, printerName, setPrinterName }: LabelJob) {
  const { t } = useI18n();
  // Once a name is chosen, only the name counts; otherwise the default printer is taken, so the
  // hint shows the status of the printer that the system default means. A chosen name that is not
  // in the list finds nothing, and it then gets an option of its own below, so that the field
  // still has one matching its value.
  const selected = printers.find(({ name, isDefault }) => (printerName ? name === printerName : isDefault));
  return (
    <SelectField
      label={t("labels.fields.printer")}
      hint={selected && <span role="status">{printerStatusText(selected.status, t)}</span>}
      disabled={arePrintersLoading}
      value={printerName ?? ""}
      onValue={(name) => setPrinterName(name || null)}
    >
      <option value="">
        {t(arePrintersLoading ? "labels.settings.loadingPrinters" : "labels.settings.systemDefault")}
      </option>
      {printerName && !selected && (
        <option value={printerName}>{`${printerName} · ${t("labels.settings.printerNotDetected")}`}</option>
      )}
      {printers.map(({ name, displayName, isDefault }) => (
        <option key={name} value={name}>
          {isDefault ? `${displayName} · ${t("labels.settings.defaultBadge")}` : displayName}
        </option>
      ))}
    </SelectField>
  );
}
