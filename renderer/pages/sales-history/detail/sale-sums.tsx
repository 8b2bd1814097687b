/*
 * Shows the money side of a sale in ledgers: its totals, the promotions applied and the tax lines.
 * Which totals appear, and in what order, is settled by `totalRows`; the code here only gives each
 * kind its look. Promotions and taxes each fall back to a short text when there are none.
 */
import type { SaleDetail } from "../../../../shared/sales/sale-detail.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { taxLineLabel } from "../../../shell/format.ts";
import { Card, Ledger, LedgerLine, Money } from "../../../shell/kit/index.ts";
import { promotionSnapshotKey, promotionSnapshotLabel, totalRows } from "./total-rows.ts";

/**
 * The label serves as the key of the line, so `totalRows` must not return the same label twice.
 */
export function SaleTotals({ sale }: { sale: SaleDetail }) {
  const { t } = useI18n();
  return (
    <Card heading={t("sales.detail.totals")}>
      <Ledger>
        {totalRows(sale).map(({ label, cents, kind }) => (
          <LedgerLine key={label} label={t(label)} sum={kind === "sum"}>
            {kind === "deduction" ? <Deduction cents={cents} /> : <Money cents={cents} />}
          </LedgerLine>
        ))}
      </Ledger>
    </Card>
  );
}

/**
 * Tax lines are keyed by code and rate together, which keeps two lines of one code apart when
 * their rates differ, such as 1000 and 2000 basis points.
 */
export function PromotionsAndTaxes({ sale }: { sale: SaleDetail }) {
  const { t } = useI18n();
  return (
    <div className="panels">
      <Card heading={t("sales.detail.promotions")}>
        {sale.promotionSnapshots.length === 0 ? (
          <None title={t("sales.detail.noPromotionTitle")}>{t("sales.detail.noPromotionDescription")}</None>
        ) : (
          <Ledger>
            {sale.promotionSnapshots.map((promotion) => (
              <LedgerLine key={promotionSnapshotKey(promotion)} label={promotionSnapshotLabel(promotion, t)}>
                <Deduction cents={promotion.discountAmountCents} />
              </LedgerLine>
            ))}
          </Ledger>
        )}
      </Card>
      <Card heading={t("sales.taxes")}>
        {sale.taxLines.length === 0 ? (
          <None title={t("sales.detail.noTaxTitle")}>{t("sales.detail.noTaxDescription")}</None>
        ) : (
          <Ledger>
            {sale.taxLines.map((line) => (
              <LedgerLine key={`${line.taxCode} ${line.rateBps}`} label={taxLineLabel(line)}>
                <Money cents={line.taxAmountCents} />
              </LedgerLine>
            ))}
          </Ledger>
        )}
      </Card>
    </div>
  );
}

/**
 * Writes the minus sign itself, so callers pass the amount taken off as a positive number: 500
 * cents off is given as 500, not -500.
 */
function Deduction({ cents }: { cents: number }) {
  return (
    <span className="good cut">
      -<Money cents={cents} />
    </span>
  );
}

/** An empty state of two lines, since most sales have several of them. */
function None({ title, children }: { title: string; children: string }) {
  return (
    <div className="small">
      <p>{title}</p>
      <p className="soft">{children}</p>
    </div>
  );
}
