/*
 * Puts the list of campaigns beside the codes of the selected one. Picking a campaign goes through
 * the selection object passed in by the parent, which then supplies the campaign, its codes and,
 * if it was the last one generated, the plain codes. The card derives the coupon actions from that
 * selection and shares them between the strip of bulk buttons, the table and the dialog, so that
 * the three act on the same coupons. Only the page number is held as state here.
 */
import { Download, Eye, Plus, Printer } from "lucide-react";
import { useState } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import {
  Button,
  Card,
  classNames,
  Fact,
  Facts,
  InlineRecord,
  Money,
  Pager,
  Records,
  ScrollArea,
  Section,
  StatusBadge,
} from "../../../shell/kit/index.ts";
import { CouponDialog } from "../coupons/coupon-dialog.tsx";
import { RefusedCodes } from "../coupons/refused-codes.tsx";
import type { CouponOutput } from "../coupons/use-coupon-output.ts";
import { type Coupons, useCoupons } from "../coupons/use-coupons.ts";
import { pageOf } from "../page-of.ts";
import type { Campaign, Promotion } from "../records.ts";
import styles from "./campaigns.module.css";
import { CodeTable } from "./code-table.tsx";
import type { SelectedCampaign } from "./use-selected-campaign.ts";

/** A campaign has up to 10,000 codes, which would take seconds to draw. */
const pageSize = 100;

interface CodesTabProps {
  campaigns: readonly Campaign[];
  promotions: readonly Promotion[];
  selected: SelectedCampaign;
  output: CouponOutput;
  onNewCampaign: (promotionId: string) => void;
}

/**
 * The rest object is passed on whole to CodesCard, so a prop added to CodesTabProps reaches the
 * card without further wiring.
 */
export function CodesTab({ campaigns, ...codes }: CodesTabProps) {
  const { t } = useI18n();
  const { campaign: current, select } = codes.selected;
  // The card is keyed by the campaign's id. Selecting another campaign therefore mounts a new
  // card, which starts again at page 1 and with fresh hook state; without the key, page 7 of one
  // campaign would carry over to the next.
  return (
    <div className="split work">
      <Card heading={t("promotions.panels.campaigns")}>
        <ScrollArea>
          <Records>
            {campaigns.map((campaign) => (
              <InlineRecord
                key={campaign.id}
                name={campaign.name}
                detail={campaign.promotionName}
                current={campaign.id === current?.id}
                onPress={() => select(campaign.id)}
              >
                <StatusBadge of="promotion" status={campaign.state} />
              </InlineRecord>
            ))}
          </Records>
        </ScrollArea>
      </Card>
      <CodesCard key={current?.id} {...codes} />
    </div>
  );
}

function CodesCard({ promotions, selected, output, onNewCampaign }: Omit<CodesTabProps, "campaigns">) {
  const { t } = useI18n();
  const { campaign, codes } = selected;
  const coupons = useCoupons(selected, promotions, output);
  const [wantedPage, setPage] = useState(1);
  // Codes are absent until the first load has finished, and the empty list lets the paging below
  // work without a special case.
  const lines = codes?.lines ?? [];
  // The pager and the scroll area get the page that pageOf returns, not the wanted one, so they
  // agree with the rows drawn. With 250 lines there are three pages, and the last holds 50 rows.
  const { items, page, totalPages } = pageOf(lines, wantedPage, pageSize);
  // While a campaign's first codes are still loading, the table is left out, because an empty one
  // would look like a campaign without codes. With no campaign at all, the empty table is shown.
  return (
    <Card heading={campaign ? t("promotions.codes.maskedTitle", { name: campaign.name }) : t("promotions.codes.title")}>
      <ScrollArea shown={page}>
        {campaign && (
          <>
            <CampaignSummary campaign={campaign} />
            <CouponStrip
              selected={selected}
              coupons={coupons}
              onNewCampaign={() => onNewCampaign(campaign.promotionId)}
            />
          </>
        )}
        {(codes || !campaign) && <CodeTable lines={items} coupons={coupons} />}
      </ScrollArea>
      {totalPages > 1 && <Pager showsRange page={page} pageSize={pageSize} total={lines.length} onPage={setPage} />}
      <CouponDialog coupons={coupons} output={output} />
    </Card>
  );
}

function CampaignSummary({ campaign }: { campaign: Campaign }) {
  const { t } = useI18n();
  // Used and remaining are two separate counts: "3 / 7" means three used and seven left, unlike
  // the usage column of the code table, where the second number is the maximum.
  return (
    <Section>
      <Facts across={4} look="quiet">
        <Fact label={t("promotions.codes.promotion")}>{campaign.promotionName}</Fact>
        <Fact label={t("tables.columns.prefix")}>{campaign.prefix ?? t("promotions.noPrefix")}</Fact>
        <Fact label={t("promotions.codes.usedRemaining")}>
          {formatNumber(campaign.usedCount)} / {formatNumber(campaign.remainingCount)}
        </Fact>
        <Fact label={t("promotions.codes.totalDiscount")}>
          <Money cents={campaign.totalDiscountCents} />
        </Fact>
      </Facts>
      <p className="footnote">{t("promotions.codes.totalDiscountNote")}</p>
    </Section>
  );
}

interface CouponStripProps {
  selected: SelectedCampaign;
  coupons: Coupons;
  /**
   * Takes no argument, since CodesCard has already bound the promotion of the current campaign.
   */
  onNewCampaign: () => void;
}

function CouponStrip({ selected: { campaign, generation, codes }, coupons, onNewCampaign }: CouponStripProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Counts over the whole campaign, not just the page on screen.
  const recoverableCount = codes?.lines.filter(({ recoverable }) => recoverable).length ?? 0;
  const look = { variant: "secondary", size: "sm" } as const;

  // Freshly generated codes take precedence over recoverable ones. The strip looks soft only in
  // the last case, when there are neither.
  function availability() {
    if (generation) return t("promotions.codes.generatedAvailable", { count: generation.generatedCodes.length });
    if (recoverableCount > 0) return t("promotions.codes.recoverableAvailable", { count: recoverableCount });
    return t("promotions.codes.unavailable");
  }

  // The bulk buttons need a generation; recoverable codes alone do not enable them, as those are
  // handled line by line in the table. Without a generation, the export button gives way to one
  // for a new campaign, if the user may create promotions.
  return (
    <Section
      className={classNames(styles.strip, !generation && recoverableCount === 0 && "soft")}
      heading={t("promotions.codes.printableCoupons")}
      description={availability()}
      actions={
        <>
          <Button {...look} icon={Eye} disabled={!generation} onClick={() => coupons.showGenerated(0)}>
            {t("promotions.codes.viewCoupons")}
          </Button>
          <Button
            {...look}
            icon={Printer}
            disabled={!generation || coupons.isPrinting}
            onClick={coupons.printGenerated}
          >
            {t("promotions.codes.printAll")}
          </Button>
          {generation && (
            <Button {...look} icon={Download} onClick={coupons.saveGenerated}>
              {t("promotions.codes.exportImmediate")}
            </Button>
          )}
          {!generation && can("promotions.create") && (
            <Button {...look} icon={Plus} onClick={onNewCampaign}>
              {t("promotions.codes.newCampaign")}
            </Button>
          )}
        </>
      }
    >
      <RefusedCodes state={campaign?.state} />
    </Section>
  );
}
