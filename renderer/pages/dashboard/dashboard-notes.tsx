// What the reader should know about the figures: which of them are hidden, and the service's warnings.
import { ChevronDown, Shield, TriangleAlert } from "lucide-react";
import type { ReportBlockName } from "../../../shared/reports/report-record.ts";
import { isCashCalendarWarning } from "../../../shared/reports/report-warnings.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, classNames, Notice } from "../../shell/kit/index.ts";
import { WarningList } from "../reports/panel-parts.tsx";
import { reportWarningLabel } from "../reports/report-texts.ts";
import styles from "./dashboard.module.css";

/**
 * Gives the last part of the translation key for a block, which often differs from the block's own
 * name: creditSummary leads to dashboard.hiddenBlocks.credits. With "as const" the values stay
 * literal types, so the key built from them is narrower than a plain string.
 */
const blockNames = {
  salesSummary: "sales",
  paymentsSummary: "payments",
  profitSummary: "profit",
  productSales: "productSales",
  cashSessionSummary: "cash",
  creditSummary: "credits",
  stockSummary: "lowStock",
} as const;

export function HiddenBlocks({ blocks }: { blocks: readonly ReportBlockName[] }) {
  const { t } = useI18n();
  if (blocks.length === 0) return null;
  // serviceSales has no entry in blockNames and is shown under its own name. The test also narrows
  // the type, without which the lookup would not compile.
  const names = blocks.map((block) =>
    block === "serviceSales" ? block : t(`dashboard.hiddenBlocks.${blockNames[block]}`),
  );
  return (
    <Notice tone="neutral" icon={Shield} title={t("dashboard.state.limitedData")}>
      {names.join(", ")}
    </Notice>
  );
}

/** The warning about the cash is left out, because the cash panel says it. */
export function ReportNotes({ warnings }: { warnings: readonly string[] }) {
  const { t } = useI18n();
  // The count and the choice between singular and plural rest on what is left after this filter:
  // two warnings, one of them about the cash calendar, give the singular title.
  const notes = warnings.filter((warning) => !isCashCalendarWarning(warning));
  if (notes.length === 0) return null;
  // The details element folds the list by itself, so no open state is kept. Warnings stay raw up
  // to this point and become readable labels only when listed.
  return (
    <Card as="details" className={styles.notes}>
      <summary className="row small">
        <TriangleAlert className={classNames("icon", styles.warningIcon)} />
        {t(notes.length === 1 ? "dashboard.warnings.note" : "dashboard.warnings.notes", { count: notes.length })}
        <span className="push row">
          {t("common.actions.details")}
          <ChevronDown className={classNames("icon", styles.chevron)} />
        </span>
      </summary>
      <WarningList warnings={notes.map((note) => reportWarningLabel(note, t))} />
    </Card>
  );
}
