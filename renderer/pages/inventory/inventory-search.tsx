/*
 * Offers the search field of the inventory page and, behind a button, a form with filters. Typed
 * text and scanned codes both go up through onSearch. Filter edits go up at once as a draft, but
 * the journal follows them only when the form is submitted, which sends the whole draft through
 * onFind. The text and the open state of the form are kept here; draft and applied search belong
 * to the parent.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import {
  Button,
  classNames,
  DateField,
  FiltersButton,
  SearchForm,
  Segmented,
  SelectField,
  submitOnly,
} from "../../shell/kit/index.ts";
import { leaveField, useStrayScan } from "../../shell/scanner/use-stray-scan.ts";
import { goToSearch } from "../../shell/search-focus.ts";
import styles from "./inventory.module.css";
import {
  activeFilterCount,
  emptyFilters,
  type MovementFilters,
  type MovementSearch,
  movementTypeOptions,
} from "./movements.ts";
import type { InventoryOverview } from "./stock-targets.ts";

interface InventorySearchProps {
  /** The search that is applied. */
  search: MovementSearch;
  /** What stands in the filters until they are applied. */
  draft: MovementFilters;
  /**
   * Receives the complete draft and not just the changed field.
   */
  onDraft: (draft: MovementFilters) => void;
  /**
   * Supplies the articles of the target filter; null while there is none to show.
   */
  overview: InventoryOverview | null;
  onFind: (change: Partial<MovementSearch>) => void;
  /** Receives a typed text or a scanned code. */
  onSearch: (query: string) => void;
}

export function InventorySearch({ search, draft, onDraft, overview, onFind, onSearch }: InventorySearchProps) {
  const { t } = useI18n();
  // Kept apart from search.query, so typing alone starts no search. The field begins empty and is
  // not refilled from the applied search.
  const [text, setText] = useState("");
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  // Builds on the draft of the current render, so the fields that were not touched keep their
  // values.
  const change = (changed: Partial<MovementFilters>) => onDraft({ ...draft, ...changed });
  // Counts on the applied search, text included, so edits in the open form don't change it until
  // they are submitted. The number on the filters button is worked out with an empty query and
  // leaves the text out.
  const count = activeFilterCount(search);

  // The next article may be scanned while the quantity of the last one still has the focus.
  useStrayScan((code) => {
    leaveField();
    setText(code);
    // The field shows the code as it was scanned; the search gets it without surrounding spaces.
    onSearch(code.trim());
  });

  // Three places have to be emptied together: the text here, the parent's draft and the applied
  // search. Missing the last would leave the journal filtered under an empty form.
  function reset() {
    setText("");
    onDraft(emptyFilters);
    // The query is not one of the filters and must be named. Unlike the other edits in the form, a
    // reset applies at once, without a submit.
    onFind({ ...emptyFilters, query: "" });
  }

  // The reset button has the type "button" so that pressing it doesn't also submit the form, which
  // would send the draft from before the reset.
  return (
    <>
      <SearchForm
        label={t("inventory.search.label")}
        placeholder={t("inventory.search.placeholder")}
        value={text}
        onValue={setText}
        onSearch={(query) => {
          onSearch(query);
          // The next code takes the place of one that finds nothing.
          goToSearch();
        }}
      >
        <FiltersButton
          count={activeFilterCount({ ...search, query: "" })}
          isOpen={areFiltersOpen}
          onOpen={setFiltersOpen}
        >
          {t("common.actions.filter")}
        </FiltersButton>
      </SearchForm>
      {areFiltersOpen && (
        <form className="filters" aria-label={t("inventory.filters.aria")} onSubmit={submitOnly(() => onFind(draft))}>
          <TargetFilter overview={overview} value={draft.targetKey} onValue={(targetKey) => change({ targetKey })} />
          <DateField
            label={t("inventory.filters.from")}
            value={draft.dateFrom}
            onValue={(dateFrom) => change({ dateFrom })}
          />
          <DateField label={t("inventory.filters.to")} value={draft.dateTo} onValue={(dateTo) => change({ dateTo })} />
          <div className={classNames("row", styles.wholeRow)}>
            <Segmented
              label={t("inventory.filters.typeAria")}
              choices={movementTypeOptions.map((value) => ({ value, label: t(`inventory.movement.${value}`) }))}
              value={draft.type}
              onValue={(type) => change({ type })}
            />
            <span className="small soft push">
              {count === 0 ? t("inventory.filters.none") : t("inventory.filters.active", { count })}
            </span>
            <Button type="button" variant="ghost" onClick={reset}>
              {t("inventory.filters.reset")}
            </Button>
            <Button variant="secondary">{t("common.actions.filter")}</Button>
          </div>
        </form>
      )}
    </>
  );
}

interface TargetFilterProps {
  overview: InventoryOverview | null;
  value: string;
  onValue: (targetKey: string) => void;
}

/**
 * Everything but the overview goes straight to the SelectField, after the label, so value and
 * onValue stay under the parent's control.
 */
function TargetFilter({ overview, ...field }: TargetFilterProps) {
  const { t } = useI18n();
  // Without an overview the list is empty and the total 0, which leaves the choice of all products
  // alone.
  const { targets = [], targetTotal = 0 } = overview ?? {};
  // The overview may list fewer targets than it found: with 20 listed of 45, a last option says
  // that 25 more exist. It is disabled, so it can't be chosen as a filter, and at 0 it is left
  // out.
  const count = targetTotal - targets.length;
  return (
    <SelectField className="grow" label={t("inventory.filters.target")} {...field}>
      <option value="">{t("inventory.filters.allProducts")}</option>
      {targets.map(({ key, label }) => (
        <option key={key} value={key}>
          {label}
        </option>
      ))}
      {count > 0 && <option disabled>{t("inventory.filters.moreResults", { count })}</option>}
    </SelectField>
  );
}
