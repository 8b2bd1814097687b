/*
 * Draws the promotions screen: key figures, four tabs and at most one dialog over them. One load
 * fetches the promotions with their statistics, the campaigns and the categories together, and the
 * tables, the code tab and the dialogs are fed from it. Opening a dialog means putting a request
 * into one shared state; after a save, a generation or a status change the lists are loaded again.
 * The filters, the selected campaign and the coupon output are held here, above the tabs, so a
 * switch of tab doesn't lose them.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../shell/format.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Button, Card, classNames, ErrorLine, Figure, Figures, Money, PageHead, Tabs } from "../../shell/kit/index.ts";
import { type ReplyOf, service } from "../../shell/service.ts";
import { CampaignDialog } from "./campaigns/campaign-dialog.tsx";
import { CampaignTable } from "./campaigns/campaign-table.tsx";
import { CodesTab } from "./campaigns/codes-tab.tsx";
import { useSelectedCampaign } from "./campaigns/use-selected-campaign.ts";
import { useCouponOutput } from "./coupons/use-coupon-output.ts";
import { PromotionDialog } from "./form/promotion-dialog.tsx";
import { ActivePromotionPrices } from "./prices/active-prices.tsx";
import { PromotionTargetsDialog } from "./prices/targets-dialog.tsx";
import { defaultFilters, filterPromotions } from "./promotion-filters.ts";
import { PromotionSearch } from "./promotion-search.tsx";
import { PromotionTable } from "./promotion-table.tsx";
import type { Promotion } from "./records.ts";
import { type StatusChange, StatusChangeDialog } from "./status-change.tsx";

/**
 * The values also end the translation keys, as in promotions.tabs.codes, so a new tab needs a
 * label there and its own branch in the page below.
 */
const tabs = ["promotions", "products", "campaigns", "codes"] as const;

/**
 * The kind decides which dialog is drawn and which data comes with it. A null promotion stands for
 * a new one, and an empty promotionId is what the page head sends, where no promotion is at hand.
 */
type OpenDialog =
  | { kind: "promotion"; promotion: Promotion | null }
  | { kind: "targets"; promotion: Promotion }
  | { kind: "campaign"; promotionId: string }
  | { kind: "status"; change: StatusChange };

/**
 * The three requests run at the same time. When promotions or campaigns fail, the whole load
 * fails, even if the other has answered; failing categories only leave an empty list.
 */
async function loadLists(token: string) {
  const [{ items: promotions, stats }, { items: campaigns }, categories] = await Promise.all([
    service.promotions.list({ token }),
    service.promotionCodes.listBatches({ token }),
    // Only the target picker needs them, and reading them takes another permission.
    service.categories.list({ token }).catch(() => []),
  ]);
  return { promotions, stats, campaigns, categories };
}

export function PromotionsPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const lists = useLatest(() => loadLists(token), [token]);
  // Without loaded data the lists are empty, while the statistics stay undefined, which the
  // figures tell apart from zero.
  const { promotions = [], campaigns = [], categories = [], stats } = lists.data ?? {};
  const selected = useSelectedCampaign(campaigns);
  // An error of the lists takes precedence over one of the selected campaign. The same failure
  // object also goes to the coupon output, the campaign table and the status dialog, so they
  // report in one place.
  const failure = useFailure(lists.error ?? selected.error);
  const couponOutput = useCouponOutput(failure);
  const [tab, setTab] = useState<(typeof tabs)[number]>("promotions");
  const [filters, setFilters] = useState(defaultFilters);
  // One state for all dialogs, so two can't be open at once; null means none.
  const [dialog, setDialog] = useState<OpenDialog | null>(null);

  function openPromotion(promotion: Promotion | null) {
    // A message reported earlier should not stay on the page while the dialog is open.
    failure.report(null);
    setDialog({ kind: "promotion", promotion });
  }
  /** Shows all promotions where the filters would hide this one: a new one is a draft, and the page lists active ones. */
  function showSaved(promotion: Promotion) {
    // The saved promotion goes alone through the table's own filter. An empty result means that it
    // would be hidden; then all filters go back to their defaults, not just the status, because a
    // search text may hide it as well.
    if (filterPromotions([promotion], filters, t).length === 0) setFilters({ ...defaultFilters, status: "ALL" });
    void lists.reload();
  }
  const openNewCampaign = (promotionId: string) => setDialog({ kind: "campaign", promotionId });
  const askToChangeStatus = (change: StatusChange) => setDialog({ kind: "status", change });
  const closeDialog = () => setDialog(null);

  return (
    <main className={classNames("page", tab === "codes" && "fixed")}>
      <PageHead title={t("promotions.page.title")} description={t("promotions.page.description")}>
        <Button variant="secondary" disabled={!can("promotions.create")} onClick={() => openNewCampaign("")}>
          {t("promotions.actions.generateCampaign")}
        </Button>
        <Button icon={Plus} disabled={!can("promotions.create")} onClick={() => openPromotion(null)}>
          {t("promotions.actions.newPromotion")}
        </Button>
      </PageHead>
      <PromotionFigures stats={stats} />
      <ErrorLine>{failure.text}</ErrorLine>
      <Tabs
        label={t("promotions.page.title")}
        choices={tabs.map((value) => ({ value, label: t(`promotions.tabs.${value}`) }))}
        value={tab}
        onValue={setTab}
      />
      <PromotionSearch hidden={tab !== "promotions"} filters={filters} onFilters={setFilters} />
      {tab === "promotions" && !lists.isMissing && (
        <PromotionTable
          promotions={filterPromotions(promotions, filters, t)}
          isLoading={lists.isLoading}
          onViewTargets={(promotion) => setDialog({ kind: "targets", promotion })}
          onEdit={openPromotion}
          onNewCampaign={openNewCampaign}
          onStatusChange={askToChangeStatus}
        />
      )}
      {tab === "products" && can("promotions.read") && <ActivePromotionPrices />}
      {tab === "campaigns" && !lists.isMissing && (
        <CampaignTable
          campaigns={campaigns}
          failure={failure}
          isLoading={lists.isLoading}
          onDetails={(campaignId) => {
            // The page holds the selection, so the code tab finds it when the next line brings
            // that tab up.
            selected.select(campaignId);
            setTab("codes");
          }}
          onStatusChange={askToChangeStatus}
        />
      )}
      {tab === "codes" && !lists.isMissing && (
        <CodesTab
          campaigns={campaigns}
          promotions={promotions}
          selected={selected}
          output={couponOutput}
          onNewCampaign={openNewCampaign}
        />
      )}

      {dialog?.kind === "targets" && <PromotionTargetsDialog promotion={dialog.promotion} onClose={closeDialog} />}
      {dialog?.kind === "promotion" && (
        <PromotionDialog
          promotion={dialog.promotion}
          categories={categories}
          onSaved={showSaved}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === "campaign" && (
        <CampaignDialog
          promotionId={dialog.promotionId}
          promotions={promotions}
          onGenerated={(generation) => {
            // The campaign list doesn't hold the new campaign until the reload below has answered,
            // so the selection is made from the generation itself.
            selected.selectGenerated(generation);
            setTab("codes");
            void lists.reload();
          }}
          onClose={closeDialog}
        />
      )}
      {dialog?.kind === "status" && (
        <StatusChangeDialog change={dialog.change} failure={failure} reload={lists.reload} onClose={closeDialog} />
      )}
    </main>
  );
}

/**
 * The check is on the statistics as a whole, not on each number: a real count of 0 is shown as a
 * figure, and the dash appears only while nothing is loaded.
 */
function PromotionFigures({ stats }: { stats?: ReplyOf<"promotions:list">["stats"] }) {
  const { t } = useI18n();
  return (
    <Card>
      <Figures even across={4}>
        {(["activePromotions", "activeCodes", "usedCodes"] as const).map((name) => (
          <Figure key={name} label={t(`promotions.stats.${name}`)}>
            {stats ? formatNumber(stats[name]) : "-"}
          </Figure>
        ))}
        <Figure label={t("promotions.stats.discountsThisMonth")}>
          {stats ? <Money cents={stats.discountThisMonthCents} /> : "-"}
        </Figure>
      </Figures>
    </Card>
  );
}
