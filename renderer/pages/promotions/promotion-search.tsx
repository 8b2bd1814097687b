/*
 * Draws the search field and a collapsible bar with the status and trigger filters. The filter
 * values belong to the caller and each edit goes out through onFilters as a complete object; only
 * whether the bar is open is kept here.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, FiltersButton, SearchField, SelectField } from "../../shell/kit/index.ts";
import { defaultFilters, type PromotionFilters } from "./promotion-filters.ts";
import styles from "./promotions.module.css";

/**
 * Pairs of a filter value and the key of its label, in the order of the menu. The values must be
 * ones that filterPromotions compares with, or the choice finds nothing.
 */
const statusOptions = [
  ["ALL", "promotions.filters.all"],
  ["DRAFT", "promotions.status.DRAFT"],
  ["ACTIVE", "promotions.filters.current"],
  ["EXPIRED", "promotions.filters.expiredPlural"],
  ["PAUSED", "promotions.status.PAUSED"],
  ["ARCHIVED", "promotions.filters.archivedPlural"],
] as const;

interface PromotionSearchProps {
  filters: PromotionFilters;
  onFilters: (filters: PromotionFilters) => void;
  /** Hidden on the other tabs, and not removed, so that its filter bar stays open. */
  hidden: boolean;
}

export function PromotionSearch({ filters, onFilters, hidden }: PromotionSearchProps) {
  const { t } = useI18n();
  // Stays above the early return, since hooks must run in the same order on every render and this
  // state has to outlast the time spent on another tab.
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  if (hidden) return null;
  const { query, status, trigger } = filters;
  // Counts the filters that narrow the list, not those that differ from the defaults: the default
  // "ACTIVE" with "ALL" gives 1. The query is not counted.
  const count = [status, trigger].filter((value) => value !== "ALL").length;
  const change = (name: keyof PromotionFilters) => (value: string) => onFilters({ ...filters, [name]: value });
  // Reset restores status and trigger but keeps the typed query, which is also why the query plays
  // no part in disabling the button.
  return (
    <>
      <div className="row">
        <SearchField
          label={t("promotions.filters.searchPlaceholder")}
          placeholder={t("common.actions.search")}
          value={query}
          onValue={change("query")}
        />
        <FiltersButton count={count} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("promotions.filters.title")}
        </FiltersButton>
      </div>
      {areFiltersOpen && (
        <div className="filters">
          <SelectField
            className={styles.filter}
            label={t("promotions.filters.status")}
            value={status}
            onValue={change("status")}
          >
            {statusOptions.map(([value, label]) => (
              <option key={value} value={value}>
                {t(label)}
              </option>
            ))}
          </SelectField>
          <SelectField
            className={styles.filter}
            label={t("promotions.filters.trigger")}
            value={trigger}
            onValue={change("trigger")}
          >
            <option value="ALL">{t("promotions.filters.all")}</option>
            <option value="AUTOMATIC">{t("promotions.trigger.AUTOMATIC")}</option>
            <option value="CODE">{t("promotions.trigger.CODE")}</option>
          </SelectField>
          <Button
            variant="ghost"
            disabled={status === defaultFilters.status && trigger === defaultFilters.trigger}
            onClick={() => onFilters({ ...defaultFilters, query })}
          >
            {t("common.actions.reset")}
          </Button>
        </div>
      )}
    </>
  );
}
