// Pieces that several panels of a report share.
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Figure, type FigureTone, Money, NotAllowed, Notice } from "../../shell/kit/index.ts";
import { reportWarningLabel } from "./report-texts.ts";

type Subject = "sales" | "profit" | "payments" | "cash" | "credit" | "taxes";

/** Stands in the place of a block that the user may not see. */
export function UnavailableSection({ subject }: { subject: Subject }) {
  const { t } = useI18n();
  return (
    <Card>
      <NotAllowed title={t(`reports.unavailable.${subject}Title`)}>
        {t(`reports.unavailable.${subject}Description`)}
      </NotAllowed>
    </Card>
  );
}

interface MoneyFigureProps {
  label: string;
  cents: number | null;
  currency: string;
  detail?: string;
  tone?: FigureTone;
}

/** An amount that the report does not have is said in words, never as 0. */
export function MoneyFigure({ cents, currency, tone, ...texts }: MoneyFigureProps) {
  const { t } = useI18n();
  return (
    <Figure {...texts} tone={cents === null ? "soft" : tone}>
      {cents === null ? t("reports.common.unavailable") : <Money cents={cents} currency={currency} />}
    </Figure>
  );
}

export function WarningNote({ warning }: { warning: string | null }) {
  const { t } = useI18n();
  if (!warning) return null;
  return (
    <Notice slim tone="warning">
      {reportWarningLabel(warning, t)}
    </Notice>
  );
}

export function WarningList({ warnings }: { warnings: readonly string[] }) {
  return (
    <ul className="small soft">
      {warnings.map((warning) => (
        <li key={warning}>{warning}</li>
      ))}
    </ul>
  );
}
