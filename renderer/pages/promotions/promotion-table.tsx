/*
 * Lists promotions in a table, with data columns from promotionColumns and a last column of
 * buttons for each row. The table changes no promotion itself: the buttons report to callbacks
 * that PromotionTable receives and hands down to each row. Some columns carry a second value below
 * the first, and the status column takes over the start date when the period column gives way.
 */
import { Eye } from "lucide-react";
import type { Translate } from "../../../shared/translations/index.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../shell/contexts/runtime-settings.tsx";
import { centsFromDecimal, dateTime, formatDate } from "../../shell/format.ts";
import {
  Button,
  Card,
  type Column,
  DataTable,
  Money,
  NameCell,
  RowActions,
  StatusBadge,
} from "../../shell/kit/index.ts";
import { isPastDate, promotionTypeLabel, promotionValueLabel, scopeLabel, triggerLabel } from "./labels.ts";
import type { Promotion } from "./records.ts";
import { type StatusChange, StatusChangeButton } from "./status-change.tsx";

interface PromotionActionProps {
  onViewTargets: (promotion: Promotion) => void;
  onEdit: (promotion: Promotion) => void;
  onNewCampaign: (promotionId: string) => void;
  onStatusChange: (change: StatusChange) => void;
}

export function PromotionTable({
  promotions,
  isLoading,
  ...actions
}: PromotionActionProps & { promotions: readonly Promotion[]; isLoading: boolean }) {
  const { t } = useI18n();
  const currency = useCurrency();
  const columns: Column<Promotion>[] = [
    ...promotionColumns(t, currency),
    {
      key: "actions",
      header: t("tables.columns.actions"),
      // What is left in actions after promotions and isLoading are taken out are the callbacks, so
      // one added to PromotionActionProps reaches the row without a change here.
      render: (promotion) => <PromotionActions promotion={promotion} {...actions} />,
    },
  ];
  return (
    <Card flush heading={t("promotions.panels.catalog")}>
      <DataTable dense columns={columns} rows={promotions} isLoading={isLoading} getRowKey={({ id }) => id} />
    </Card>
  );
}

/**
 * A plain function and not a hook, so the caller passes in t and currency. The key "period" is
 * also looked up by the status column and must be renamed in both places.
 */
const promotionColumns = (t: Translate, currency: string): Column<Promotion>[] => [
  {
    key: "name",
    header: t("tables.columns.name"),
    kind: "name",
    // An empty description gets the default text too, because || treats "" like null.
    render: ({ name, description }) => <NameCell name={name} detail={description || t("promotions.defaultRule")} />,
  },
  {
    key: "value",
    header: t("tables.columns.value"),
    kind: "number",
    // The decimal is scaled by 100 in both branches: 12.5 becomes 1250, which reads as 12.5
    // percent or as 12.50 in the currency.
    render: (promotion) => (
      <b>
        {promotion.discountType === "PERCENTAGE" ? (
          promotionValueLabel(promotion, currency)
        ) : (
          <Money cents={centsFromDecimal(promotion.discountValue)} />
        )}
      </b>
    ),
    below: { header: t("tables.columns.type"), render: (promotion) => promotionTypeLabel(promotion, t) },
  },
  {
    key: "trigger",
    header: t("tables.columns.trigger"),
    dispensable: "late",
    render: ({ triggerType }) => triggerLabel(triggerType, t),
    below: { header: t("tables.columns.target"), render: ({ scope }) => scopeLabel(scope, t) },
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // Shows state and not the stored status that the buttons use, so a promotion can read as
    // expired here and still offer "pause".
    render: ({ state }) => <StatusBadge of="promotion" status={state} />,
    below: {
      // Gives the start date only for an upcoming promotion and only while the period column is
      // dropped; otherwise the same date would stand in the row twice.
      render: ({ state, startsAt }, droppedKeys) =>
        state === "UPCOMING" &&
        startsAt &&
        droppedKeys.includes("period") &&
        formatDate(new Date(startsAt), { dateStyle: "short" }),
    },
  },
  {
    key: "period",
    header: t("tables.columns.period"),
    dispensable: "early",
    // The end goes on the second line, and only when the promotion has both dates.
    render: ({ startsAt }) => (startsAt ? dateTime(startsAt) : t("promotions.alwaysActive")),
    below: { render: ({ startsAt, endsAt }) => startsAt && endsAt && `→ ${dateTime(endsAt)}` },
  },
];

/** The buttons follow the stored status: an expired promotion that is still active can be paused. */
function PromotionActions({ promotion, ...actions }: PromotionActionProps & { promotion: Promotion }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { id, name, status, endsAt } = promotion;
  // Set only if the end lies in the past, and sent along with each status change. The ?? turns
  // null into undefined for the type, as the boolean from isPastDate does not narrow endsAt.
  const endedAt = isPastDate(endsAt) ? (endsAt ?? undefined) : undefined;
  const statusButton = (action: StatusChange["action"]) => (
    <StatusChangeButton change={{ kind: "promotion", id, name, action, endedAt }} onPress={actions.onStatusChange} />
  );
  // DRAFT offers "activate" and "archive", ACTIVE offers "pause" and "archive", and ARCHIVED
  // offers only "activate". Without the update permission the edit button remains but is labelled
  // as a view. The button for codes needs both the create permission and a promotion that is
  // triggered by a code.
  return (
    <RowActions>
      {can("promotions.read") && (
        <Button
          variant="ghost"
          size="sm"
          icon={Eye}
          title={t("promotions.targets.view")}
          aria-label={t("promotions.targets.viewNamed", { name })}
          aria-haspopup="dialog"
          onClick={() => actions.onViewTargets(promotion)}
        />
      )}
      <Button variant="ghost" size="sm" onClick={() => actions.onEdit(promotion)}>
        {t(can("promotions.update") ? "common.actions.edit" : "common.actions.view")}
      </Button>
      {statusButton(status === "ACTIVE" ? "pause" : "activate")}
      {can("promotions.create") && promotion.triggerType === "CODE" && (
        <Button variant="ghost" size="sm" onClick={() => actions.onNewCampaign(id)}>
          {t("promotions.actions.codes")}
        </Button>
      )}
      {status !== "ARCHIVED" && statusButton("archive")}
    </RowActions>
  );
}
