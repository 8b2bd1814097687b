/*
 * Shows one page of a campaign's codes, masked, with view, print and download buttons on each
 * line. It keeps no state: the coupons object decides whether a line can be turned into a coupon
 * and carries out the chosen action. The caller cuts the lines into pages beforehand, since every
 * line passed in becomes a row.
 */
import { Download, Eye, Printer } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Button, type Column, DataTable, RowActions, StatusBadge } from "../../../shell/kit/index.ts";
import type { Coupons } from "../coupons/use-coupons.ts";
import type { CodeLine } from "../records.ts";

/**
 * The first item is used three ways: in the translation keys, as the React key and as the name of
 * the handler in coupons.ofLine. A new action therefore needs a handler and both texts.
 */
const lineActions = [
  ["view", Eye],
  ["print", Printer],
  ["download", Download],
] as const;

export function CodeTable({ lines, coupons }: { lines: readonly CodeLine[]; coupons: Coupons }) {
  const { t } = useI18n();

  function actionsOf(line: CodeLine) {
    // Null means that the line can be used. Otherwise this is a translation key, which replaces
    // the title of the three buttons and disables them.
    const obstacle = coupons.obstacleOf(line);
    return (
      <RowActions>
        {lineActions.map(([action, icon]) => (
          <Button
            key={action}
            variant="ghost"
            size="sm"
            icon={icon}
            title={t(obstacle ?? `promotions.codes.${action}Coupon`)}
            aria-label={t(`promotions.codes.${action}CouponAria`, { code: line.codeMasked })}
            disabled={obstacle !== null || (action === "print" && coupons.isPrinting)}
            onClick={() => coupons.ofLine[action](line)}
          />
        ))}
      </RowActions>
    );
  }

  const columns: Column<CodeLine>[] = [
    {
      key: "code",
      header: t("tables.columns.maskedCode"),
      kind: "name",
      render: ({ codeMasked }) => <b>{codeMasked}</b>,
    },
    {
      key: "status",
      header: t("tables.columns.status"),
      render: ({ state }) => <StatusBadge of="promotion" status={state} />,
    },
    {
      key: "usage",
      header: t("tables.columns.usage"),
      kind: "number",
      render: ({ redeemedCount, maxRedemptions }) => `${redeemedCount}/${maxRedemptions}`,
    },
    {
      key: "expiration",
      header: t("tables.columns.expiration"),
      dispensable: true,
      render: ({ expiresAt }) => dateTime(expiresAt),
    },
    { key: "actions", header: t("tables.columns.actions"), render: actionsOf },
  ];
  return <DataTable columns={columns} rows={lines} getRowKey={({ id }) => id} />;
}
