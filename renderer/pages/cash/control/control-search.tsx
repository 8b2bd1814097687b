/*
 * Offers a search box with a filter panel that opens on demand, and holds the draft of the filters
 * until they are applied. Typing and choosing change only the local draft; searching or applying
 * passes the whole draft to onApply, and a reset does so with fresh defaults. Users come from the
 * service, sessions from the loaded rows. The tab decides which extra choices the panel shows.
 */
import { useState } from "react";
import { cashDrawerHardwareStatuses, cashDrawerOccasions } from "../../../../shared/cash/cash-drawer.ts";
import { cashOperationTypes } from "../../../../shared/cash/cash-operations.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { ChoiceField, FilterForm, FiltersButton, SearchForm, SelectField } from "../../../shell/kit/index.ts";
import { PeriodFields } from "../../../shell/period/period-fields.tsx";
import { service } from "../../../shell/service.ts";
import type { CashDrawerEventView, CashOperationView } from "../records.ts";
import {
  type CashControlFilters,
  type ControlTab,
  type FilterOption,
  initialFilters,
  uniqueOptions,
} from "./control-filters.ts";
import { drawerReasonLabel, hardwareStatusLabel, operationStatusLabel, operationTypeLabel } from "./control-labels.ts";

/**
 * Offered in this order by the period fields; "as const" keeps the names as literal types.
 */
const datePresets = ["TODAY", "YESTERDAY", "LAST_7", "LAST_30", "ALL", "CUSTOM"] as const;

interface ControlSearchProps {
  tab: ControlTab;
  /** The rows that are loaded: they name the cash days on offer. */
  operations: readonly CashOperationView[];
  openings: readonly CashDrawerEventView[];
  /**
   * Marks the search box and the panel as busy; the draft can change meanwhile, since nothing here
   * tests it.
   */
  isLoading: boolean;
  /**
   * Receives the complete filters, not a change, so the owner can replace what it had.
   */
  onApply: (filters: CashControlFilters) => void;
}

/** What is typed here changes nothing until it is applied. */
export function ControlSearch({ tab, operations, openings, isLoading, onApply }: ControlSearchProps) {
  // The search box and the panel share one draft, so a search also applies choices made in the
  // panel, even after the panel was closed.
  const { t } = useI18n();
  const token = useToken();
  // The function itself is passed, so React calls it for the first render only.
  const [filters, setFilters] = useState(initialFilters);
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  // Merges into the newest state through the updater form, so two changes before the next render
  // are both kept.
  const change = (changed: Partial<CashControlFilters>) => setFilters((now) => ({ ...now, ...changed }));

  // Unlike the other edits, a reset takes effect at once, without a further press on apply.
  function reset() {
    // Held in a variable because setFilters doesn't alter filters until the next render;
    // onApply(filters) here would send the old draft.
    const initial = initialFilters();
    setFilters(initial);
    onApply(initial);
  }

  // Read from the service, so a user with no row on the loaded page can be chosen too. Until names
  // arrive the list is empty, and the select offers ALL plus the user already chosen.
  const users = useLatest(() => service.users.names({ token }), [token]).data ?? [];
  // One entry for each row, repeats included; 24 operations of the same session still give a
  // single option once uniqueOptions has run.
  const sessions = [...operations, ...openings].map((row) => ({
    id: row.cashSessionId,
    label: row.cashSessionReference,
  }));
  // Both variants write to the same draft, so switching tabs keeps what was chosen on the other
  // one.
  const ListFilters = tab === "OPERATIONS" ? OperationFilters : DrawerFilters;
  return (
    <>
      <SearchForm
        label={t("cashControl.page.searchLabel")}
        placeholder={t("cashControl.page.searchPlaceholder")}
        data-touch-label={t("cashControl.page.searchTouchLabel")}
        value={filters.search}
        busy={isLoading}
        onValue={(search) => change({ search })}
        onSearch={() => onApply(filters)}
      >
        <FiltersButton isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("common.actions.filter")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <FilterForm
          label={t("cashControl.filters.title")}
          busy={isLoading}
          onApply={() => onApply(filters)}
          onReset={reset}
        >
          <PeriodFields presets={datePresets} period={filters} onChange={change} />
          <OptionField
            label={t("tables.columns.user")}
            allLabel={t("common.filters.all")}
            found={users.map(({ id, name }) => ({ id, label: name }))}
            chosen={filters.user}
            onChoose={(user) => change({ user })}
          />
          <OptionField
            label={t("tables.columns.cashSession")}
            allLabel={t("common.filters.allFeminine")}
            found={sessions}
            chosen={filters.cashSession}
            onChoose={(cashSession) => change({ cashSession })}
          />
          <ListFilters filters={filters} onChange={change} />
        </FilterForm>
      )}
    </>
  );
}

interface OptionFieldProps {
  label: string;
  allLabel: string;
  found: readonly FilterOption[];
  /**
   * The full option and not just its id, so its label is at hand when the rows that named it are
   * gone.
   */
  chosen: FilterOption | null;
  onChoose: (option: FilterOption | null) => void;
}

/**
 * The value "ALL" means null in both directions: a null choice selects that entry, and choosing it
 * finds no matching option and reports null.
 */
function OptionField({ label, allLabel, found, chosen, onChoose }: OptionFieldProps) {
  // Sorted by label and free of duplicates, which the keys of the option elements below rely on.
  const options = uniqueOptions(found, chosen);
  return (
    <SelectField
      label={label}
      value={chosen?.id ?? "ALL"}
      onValue={(value) => onChoose(options.find(({ id }) => id === value) ?? null)}
    >
      <option value="ALL">{allLabel}</option>
      {options.map((option) => (
        <option key={option.id} value={option.id}>
          {option.label}
        </option>
      ))}
    </SelectField>
  );
}

/**
 * Shared by both variants so that ControlSearch can render either through one variable.
 */
interface ListFilterProps {
  filters: CashControlFilters;
  onChange: (change: Partial<CashControlFilters>) => void;
}

/**
 * The type, status and impact chosen here go only into the operations request. "ALL" is labelled
 * apart for type and status, because their label functions expect stored values.
 */
function OperationFilters({ filters, onChange }: ListFilterProps) {
  const { t } = useI18n();
  return (
    <>
      <ChoiceField
        label={t("tables.columns.type")}
        values={["ALL", ...cashOperationTypes] as const}
        labelOf={(type) => (type === "ALL" ? t("common.filters.all") : operationTypeLabel(type, t))}
        value={filters.operationType}
        onValue={(operationType) => onChange({ operationType })}
      />
      <ChoiceField
        label={t("tables.columns.status")}
        values={["ALL", "ACTIVE", "CANCELLED"] as const}
        labelOf={(status) => (status === "ALL" ? t("common.filters.all") : operationStatusLabel(status, t))}
        value={filters.operationStatus}
        onValue={(operationStatus) => onChange({ operationStatus })}
      />
      <ChoiceField
        label={t("tables.columns.impact")}
        values={["ALL", "POSITIVE", "NEGATIVE"] as const}
        labelOf={(impact) => t(`cashControl.impact.${impact}`)}
        value={filters.operationImpact}
        onValue={(operationImpact) => onChange({ operationImpact })}
      />
    </>
  );
}

/**
 * Reason and hardware status narrow the drawer list alone. The reason uses drawerReasonLabel,
 * since a choice has no isAutomatic flag to go by.
 */
function DrawerFilters({ filters, onChange }: ListFilterProps) {
  const { t } = useI18n();
  return (
    <>
      <ChoiceField
        label={t("tables.columns.reason")}
        values={["ALL", ...cashDrawerOccasions] as const}
        labelOf={(reason) => (reason === "ALL" ? t("common.filters.allFeminine") : drawerReasonLabel(reason, t))}
        value={filters.drawerReason}
        onValue={(drawerReason) => onChange({ drawerReason })}
      />
      <ChoiceField
        label={t("tables.columns.hardwareStatus")}
        values={["ALL", ...cashDrawerHardwareStatuses] as const}
        labelOf={(status) => (status === "ALL" ? t("common.filters.all") : hardwareStatusLabel(status, t))}
        value={filters.drawerHardwareStatus}
        onValue={(drawerHardwareStatus) => onChange({ drawerHardwareStatus })}
      />
    </>
  );
}
