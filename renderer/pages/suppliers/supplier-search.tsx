/*
 * Draws the search box with its fold-out filters, and the supplier figures, for a page that holds
 * the filters itself. Typing goes out through onType at each change, while a submitted search or a
 * chosen filter goes out through onSearch. The status options feed both the filter and the
 * figures, so an entry added to them shows up in both.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, ChoiceField, Figure, Figures, FiltersButton, SearchForm, Segmented } from "../../shell/kit/index.ts";
import type { ReplyOf } from "../../shell/service.ts";

/** Over all suppliers, whatever is searched; null during the first load. */
type Counts = ReplyOf<"suppliers:stats"> | null;

/**
 * count names a field of the stats reply and is also part of the figures' text keys, such as
 * suppliers.metrics.total and suppliers.metrics.totalDetail. The literal types from "as const" are
 * what the status type below is built from.
 */
const statusFilterOptions = [
  { value: "ALL", label: "common.filters.all", count: "total" },
  { value: "ACTIVE", label: "common.filters.active", count: "active" },
  { value: "INACTIVE", label: "common.filters.inactive", count: "inactive" },
] as const;

/**
 * Contains 10, the page size of everySupplier, so the starting value is one of the choices.
 */
const pageSizeOptions = [10, 20, 50];

interface SupplierFilters {
  search: string;
  status: (typeof statusFilterOptions)[number]["value"];
  pageSize: number;
}

/**
 * Both the starting filters of the page and the measure of which filters count as set.
 */
export const everySupplier: SupplierFilters = { search: "", status: "ALL", pageSize: 10 };

interface SupplierSearchProps {
  filters: SupplierFilters;
  /** The search whose rows are shown. */
  applied: string;
  counts: Counts;
  isLoading: boolean;
  onType: (search: string) => void;
  /**
   * Gets only the field that changed; the receiver has to keep the others.
   */
  onSearch: (change: Partial<SupplierFilters>) => void;
}

export function SupplierSearch({ filters, applied, counts, isLoading, onType, onSearch }: SupplierSearchProps) {
  const { t } = useI18n();
  // The text as typed, with its spaces, while the page gets it trimmed.
  const [text, setText] = useState("");
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  // Counts the fields that differ from everySupplier: search "abc", status ALL and 20 rows give 2.
  // The number on the filters button is separate, 1 or 0 by status alone.
  const count = (["search", "status", "pageSize"] as const).filter(
    (name) => filters[name] !== everySupplier[name],
  ).length;

  // Putting the trimmed text back into the box would swallow the space after a first word before
  // the second could be typed.
  function type(next: string) {
    setText(next);
    onType(next.trim());
  }

  return (
    <>
      <SearchForm
        label={t("suppliers.search.label")}
        placeholder={t("suppliers.search.placeholder")}
        value={text}
        onValue={type}
        applied={applied}
        busy={isLoading}
        onSearch={(search) => onSearch({ search })}
      >
        <FiltersButton count={Number(filters.status !== "ALL")} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("suppliers.filters.title")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <section className="filters" aria-label={t("suppliers.filters.label")}>
          <Segmented
            label={t("suppliers.filters.statusAria")}
            choices={statusFilterOptions.map((option) => ({
              value: option.value,
              label: `${t(option.label)} (${counts?.[option.count] ?? "—"})`,
            }))}
            value={filters.status}
            onValue={(status) => onSearch({ status })}
          />
          <ChoiceField
            label={t("suppliers.filters.show")}
            values={pageSizeOptions}
            labelOf={(size) => t("suppliers.filters.rows", { count: size })}
            value={filters.pageSize}
            onValue={(pageSize) => onSearch({ pageSize })}
          />
          <span className="small soft push">
            {count === 0 ? t("suppliers.filters.none") : t("suppliers.filters.active", { count })}
          </span>
        </section>
      )}
    </>
  );
}

/**
 * Null counts show a dash, whereas a count of 0 passes the ?? and shows as 0.
 */
export function SupplierFigures({ counts }: { counts: Counts }) {
  const { t } = useI18n();
  return (
    <Card>
      <Figures even>
        {statusFilterOptions.map(({ count }) => (
          <Figure key={count} label={t(`suppliers.metrics.${count}`)} detail={t(`suppliers.metrics.${count}Detail`)}>
            {counts?.[count] ?? "—"}
          </Figure>
        ))}
      </Figures>
    </Card>
  );
}
