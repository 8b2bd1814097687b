/*
 * Lists campaigns in a dense table, one row per campaign, with buttons for details, export,
 * pausing and archiving. The data columns come from a builder that needs just the translate
 * function, and the table appends a last column for the buttons. Details and status changes go up
 * to the caller through its handlers, while the CSV export is carried out by the row itself and is
 * run through an action tied to the caller's failure object.
 */
import type { Translate } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { dateTime, formatNumber } from "../../../shell/format.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { Button, Card, type Column, DataTable, NameCell, RowActions, StatusBadge } from "../../../shell/kit/index.ts";
import { saveCsvFile } from "../../../shell/save-file.ts";
import { service } from "../../../shell/service.ts";
import type { Campaign } from "../records.ts";
import { type StatusChange, StatusChangeButton } from "../status-change.tsx";

interface CampaignActionProps {
  failure: Failure;
  onDetails: (campaignId: string) => void;
  onStatusChange: (change: StatusChange) => void;
}

export function CampaignTable({
  campaigns,
  isLoading,
  ...actions
}: CampaignActionProps & { campaigns: readonly Campaign[]; isLoading: boolean }) {
  const { t } = useI18n();
  // The cell is a component of its own because its buttons need hooks, which could not be called
  // from a plain render function while the number of rows changes.
  const render = (campaign: Campaign) => <CampaignActions campaign={campaign} {...actions} />;
  const columns = [...campaignColumns(t), { key: "actions", header: t("tables.columns.actions"), render }];
  return (
    <Card flush heading={t("promotions.panels.codeCampaigns")}>
      <DataTable dense columns={columns} rows={campaigns} isLoading={isLoading} getRowKey={({ id }) => id} />
    </Card>
  );
}

/**
 * Each entry holds the column key, the Campaign field to show and the dispensable setting. The
 * literal types from "as const" let the compiler check the translation key built from the first
 * and the field access made with the second.
 */
const counts = [
  ["generated", "quantityGenerated", "late"],
  ["used", "usedCount", false],
  ["remaining", "remainingCount", false],
] as const;

const campaignColumns = (t: Translate): Column<Campaign>[] => [
  {
    key: "campaign",
    header: t("tables.columns.campaign"),
    kind: "name",
    render: ({ name, promotionName }) => <NameCell name={name} detail={promotionName} />,
  },
  {
    key: "prefix",
    header: t("tables.columns.prefix"),
    dispensable: "early",
    render: ({ prefix }) => prefix ?? t("promotions.noPrefix"),
  },
  ...counts.map(
    ([key, count, dispensable]): Column<Campaign> => ({
      key,
      dispensable,
      header: t(`tables.columns.${key}`),
      kind: "number",
      render: (campaign) => formatNumber(campaign[count]),
    }),
  ),
  {
    key: "expiration",
    header: t("tables.columns.expiration"),
    dispensable: true,
    render: ({ expiresAt }) => dateTime(expiresAt),
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    render: ({ state }) => <StatusBadge of="promotion" status={state} />,
  },
];

function CampaignActions({
  campaign: { id, name, status },
  failure,
  onDetails,
  onStatusChange,
}: CampaignActionProps & { campaign: Campaign }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const exporting = useAction(failure);

  // Both awaits come before the toast, so a failed request or a failed save announces no success.
  // The reply itself tells whether the file holds plain or masked codes, and the message follows
  // it.
  async function exportCodes() {
    const { fileName, content, includesPlainCodes } = await service.promotionCodes.exportBatchCsv({
      token,
      batchId: id,
    });
    await saveCsvFile(fileName, content);
    notify(t(includesPlainCodes ? "promotions.toasts.exportFull" : "promotions.toasts.exportMasked"), "good");
  }
  // The buttons depend on status, whereas the badge column shows state. An ACTIVE campaign gets
  // pause and archive, an ARCHIVED one gets neither, and one with another status gets archive
  // alone.
  const statusButton = (action: StatusChange["action"]) => (
    <StatusChangeButton change={{ kind: "campaign", id, name, action }} onPress={onStatusChange} />
  );

  return (
    <RowActions>
      <Button variant="ghost" size="sm" onClick={() => onDetails(id)}>
        {t("common.actions.details")}
      </Button>
      {can("reports.export") && (
        <Button variant="ghost" size="sm" disabled={exporting.isBusy} onClick={() => exporting.run(exportCodes)}>
          {t("common.actions.export")}
        </Button>
      )}
      {status === "ACTIVE" && statusButton("pause")}
      {status !== "ARCHIVED" && statusButton("archive")}
    </RowActions>
  );
}
