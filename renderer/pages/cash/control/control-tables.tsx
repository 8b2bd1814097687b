/*
 * Renders the two cash control lists as paged tables in a common card. The exported cards supply
 * their own columns and empty text; the shared card adds the session and date column in front, the
 * details button at the end, the loading state and the pager. Selection and paging are only
 * reported upwards, and the owner passes back the list and the selected id. The impact display is
 * shared with the operation dialog.
 */
import { Eye } from "lucide-react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { SignedAmount } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import {
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Money,
  Pager,
  type Tone,
} from "../../../shell/kit/index.ts";
import { type DatePreset, datePresetLabels } from "../../../shell/period/period.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { CashDrawerEventView, CashOperationView } from "../records.ts";
import {
  drawerOccasionLabel,
  hardwareStatusLabel,
  operationStatusLabel,
  operationTypeLabel,
} from "./control-labels.ts";

interface ListProps<Row> {
  /** Absent until the first reply. */
  list: { items: readonly Row[]; total: number; page: number; pageSize: number } | undefined;
  isLoading: boolean;
  /**
   * Serves as the card's description, so the reader sees which period the rows cover.
   */
  datePreset: DatePreset;
  selectedId: string | undefined;
  /**
   * Gets the whole row, which is enough to show its details without another lookup.
   */
  onSelect: (row: Row) => void;
  onPage: (page: number) => void;
}

/**
 * The columns are built from t on each render, so their headers follow the current language.
 */
export function OperationsCard(props: ListProps<CashOperationView>) {
  const { t } = useI18n();
  return (
    <ListCard {...props} name="operations" columns={operationColumns(t)} empty={t("tables.empty.noCashOperations")} />
  );
}

export function DrawerCard(props: ListProps<CashDrawerEventView>) {
  const { t } = useI18n();
  return <ListCard {...props} name="drawer" columns={drawerColumns(t)} empty={t("tables.empty.noDrawerEvents")} />;
}

interface ListCardProps<Row> extends ListProps<Row> {
  /**
   * Also part of the translation keys for the heading and the loading texts, so a new name needs
   * its own texts there.
   */
  name: "operations" | "drawer";
  /** Those between the date and the button, which both lists have. */
  columns: readonly Column<Row>[];
  /**
   * Shown by the table when there are no rows and nothing is loading.
   */
  empty: string;
}

/**
 * The row type is limited to the two views because the shared columns read cashSessionReference,
 * createdAt and id, which both have.
 */
function ListCard<Row extends CashOperationView | CashDrawerEventView>(props: ListCardProps<Row>) {
  const { name, list, columns, empty, isLoading, datePreset, selectedId, onSelect, onPage } = props;
  const { t } = useI18n();
  // These defaults give the pager valid numbers before the first reply: page 1 of a total of 0,
  // with a page size of 1 and not 0.
  const { items = [], total = 0, page = 1, pageSize = 1 } = list ?? {};
  const when: Column<Row> = {
    key: "when",
    header: t("tables.columns.dateTime"),
    // The session reference stands in bold with the time of the row beneath it, both under the one
    // date header.
    render: (row) => <b>{row.cashSessionReference}</b>,
    below: { render: (row) => dateTime(row.createdAt) },
  };
  const actions: Column<Row> = {
    key: "actions",
    header: t("tables.columns.actions"),
    dispensable: true,
    keepsPresses: true,
    // Does the same as a press on the row, but as a real button with a visible label.
    render: (row) => (
      <Button variant="secondary" size="sm" icon={Eye} onClick={() => onSelect(row)}>
        {t("common.actions.details")}
      </Button>
    ),
  };
  // The loading text replaces the table only while there are no rows; a reload or page change with
  // rows at hand leaves them on view and marks just the pager as busy.
  return (
    <Card flush heading={t(`cashControl.filters.${name}Tab`)} description={t(datePresetLabels[datePreset])}>
      {isLoading && items.length === 0 ? (
        <EmptyState title={t(`cashControl.loading.${name}Title`)}>
          {t(`cashControl.loading.${name}Description`)}
        </EmptyState>
      ) : (
        <DataTable
          dense
          columns={[when, ...columns, actions]}
          rows={items}
          empty={empty}
          getRowKey={({ id }) => id}
          selectedRowKey={selectedId}
          onRowClick={onSelect}
        />
      )}
      <Pager showsRange page={page} pageSize={pageSize} total={total} busy={isLoading} onPage={onPage} />
    </Card>
  );
}

/** What an operation does to the expected cash. */
export function Impact({ operation }: { operation: CashOperationView }) {
  // Reads the signed amount, whereas the amount column shows amountCents: a signed value of -500
  // gets the "due" style, while 0 or 500 gets "good".
  const { t } = useI18n();
  const { status, signedAmountCents: cents } = operation;
  // Tested before the sign, so a cancelled operation shows that word in place of an amount.
  if (status === "CANCELLED") return <span className="soft">{t("common.status.cancelled")}</span>;
  return (
    <span className={cents < 0 ? "due" : "good"}>
      <SignedAmount cents={cents} />
    </span>
  );
}

/**
 * Declared below its user, which works because it is called during rendering, after the module has
 * been evaluated.
 */
const operationColumns = (t: Translate): Column<CashOperationView>[] => [
  {
    key: "type",
    header: t("tables.columns.type"),
    // A CORRECTION stands out as a warning; the other types stay neutral.
    render: ({ type }) => (
      <Badge tone={type === "CORRECTION" ? "warning" : "neutral"}>{operationTypeLabel(type, t)}</Badge>
    ),
  },
  {
    key: "amount",
    header: t("tables.columns.amount"),
    kind: "number",
    render: ({ amountCents }) => <Money cents={amountCents} />,
    below: { header: t("tables.columns.impact"), render: (operation) => <Impact operation={operation} /> },
  },
  {
    key: "reason",
    header: t("tables.columns.reason"),
    kind: "name",
    render: ({ reason }) => <FreeText>{storedWords(reason)}</FreeText>,
    below: { header: t("tables.columns.user"), render: ({ createdByName }) => createdByName },
  },
  {
    key: "manager",
    header: t("tables.columns.manager"),
    dispensable: "late",
    // Only the presence of an approver is shown here; the name itself is in the operation dialog.
    render: ({ approvedByName }) =>
      approvedByName ? <Badge tone="success">{t("common.status.approved")}</Badge> : "—",
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // Whatever isn't ACTIVE gets the danger tone, in line with the label, which falls back to
    // CANCELLED.
    render: ({ status }) => (
      <Badge tone={status === "ACTIVE" ? "success" : "danger"}>{operationStatusLabel(status, t)}</Badge>
    ),
  },
];

/**
 * Keyed by plain string, so a status other than these three yields undefined and the badge gets no
 * tone.
 */
const hardwareTones: Readonly<Record<string, Tone>> = { SENT: "success", FAILED: "danger", SIMULATED: "warning" };

const drawerColumns = (t: Translate): Column<CashDrawerEventView>[] => [
  {
    key: "reason",
    header: t("tables.columns.reason"),
    // Needs the whole opening, since the label depends on isAutomatic as well as on the reason.
    render: (opening) => <Badge plain>{drawerOccasionLabel(opening, t)}</Badge>,
  },
  {
    key: "note",
    header: t("tables.columns.note"),
    kind: "name",
    // The dash is put in before storedWords and FreeText, which are given a string and not null.
    render: ({ note }) => <FreeText>{storedWords(note ?? "—")}</FreeText>,
    below: { header: t("tables.columns.user"), render: ({ openedByName }) => openedByName },
  },
  {
    key: "hardware",
    header: t("tables.columns.hardwareStatus"),
    render: ({ hardwareStatus }) => (
      <Badge tone={hardwareTones[hardwareStatus]}>{hardwareStatusLabel(hardwareStatus, t)}</Badge>
    ),
  },
];

/**
 * Takes a string and not arbitrary nodes, because the same text also goes into the title
 * attribute, where the full wording can be read on hover.
 */
const FreeText = ({ children }: { children: string }) => (
  <div className="cut" title={children}>
    {children}
  </div>
);
