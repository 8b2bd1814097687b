/*
 * Shows suppliers as table rows and reports the id of a clicked one, while rows and selection stay
 * with the caller. SupplierTable gives DataTable the columns from supplierColumns, and for a table
 * without rows either a loading text or NoSuppliers, which words its message by filter and
 * permission.
 */
import { Truck } from "lucide-react";
import type { Translate } from "../../../shared/translations/index.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { ActiveBadge, type Column, DataTable, EmptyState, NameCell } from "../../shell/kit/index.ts";
import type { SupplierDetail } from "../catalog/records.ts";

interface SupplierTableProps {
  suppliers: readonly SupplierDetail[];
  isFirstLoad: boolean;
  /**
   * Separates "nothing matches" from "nothing stored yet" when there are no rows.
   */
  isFiltered: boolean;
  selectedId: string | undefined;
  onSelect: (supplierId: string) => void;
}

/**
 * Row key, selection and click all use the supplier's id, so a selectedId from another page of the
 * list marks no row.
 */
export function SupplierTable({ suppliers, isFirstLoad, isFiltered, selectedId, onSelect }: SupplierTableProps) {
  const { t } = useI18n();
  return (
    <DataTable
      label={t("suppliers.list.title")}
      columns={supplierColumns(t)}
      rows={suppliers}
      empty={isFirstLoad ? t("suppliers.list.loading") : <NoSuppliers isFiltered={isFiltered} />}
      getRowKey={({ id }) => id}
      selectedRowKey={selectedId}
      isRowDimmed={({ isActive }) => !isActive}
      onRowClick={({ id }) => onSelect(id)}
    />
  );
}

function NoSuppliers({ isFiltered }: { isFiltered: boolean }) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Used only when no filter is set. A filtered list without rows gives everyone the same text,
  // whatever they may create.
  const invitation = can("suppliers.create")
    ? "suppliers.list.emptyCreateDescription"
    : "suppliers.list.emptyDescription";
  return (
    <EmptyState icon={Truck} title={t(isFiltered ? "suppliers.list.emptyFilteredTitle" : "suppliers.list.emptyTitle")}>
      {t(isFiltered ? "suppliers.list.emptyFilteredDescription" : invitation)}
    </EmptyState>
  );
}

/**
 * A function of t because headers and the address fallback are translated; it runs at each render
 * of SupplierTable.
 */
const supplierColumns = (t: Translate): Column<SupplierDetail>[] => [
  {
    key: "supplier",
    header: t("suppliers.columns.supplier"),
    kind: "name",
    // Code and address share one line, so a null address is replaced by a text and the dot is not
    // left hanging.
    render: ({ name, supplierCode, address }) => (
      <NameCell name={name} detail={`${supplierCode} · ${address ?? t("suppliers.list.noAddress")}`} />
    ),
  },
  {
    key: "contact",
    header: t("suppliers.columns.contact"),
    dispensable: true,
    maxWidthPx: 160,
    // Only null or undefined becomes "-"; an empty string would leave the cell blank. Phone and
    // email follow the same rule.
    render: ({ contactName }) => contactName ?? "-",
  },
  {
    key: "phone",
    header: t("suppliers.columns.phone"),
    dispensable: "late",
    maxWidthPx: 160,
    render: ({ phone }) => phone ?? "-",
  },
  {
    key: "email",
    header: t("suppliers.columns.email"),
    dispensable: "early",
    maxWidthPx: 220,
    render: ({ email }) => email ?? "-",
  },
  {
    key: "status",
    header: t("suppliers.columns.status"),
    render: ({ isActive }) => <ActiveBadge isActive={isActive} />,
  },
];
