import { ListFilter } from "lucide-react";
import type { KeyboardEvent, ReactNode } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button } from "../actions/button.tsx";
import { submitOnly } from "../dialogs/modal.tsx";
import { SearchField } from "../fields/search-field.tsx";

interface SearchFormProps {
  label: string;
  placeholder: string;
  /** The title of the touch keyboard, where it is not the label. */
  "data-touch-label"?: string;
  /** The text as it is typed. */
  value: string;
  onValue: (text: string) => void;
  /** The search that is in force: asking for it again would change nothing. */
  applied?: string;
  busy?: boolean;
  /** With `false` the page also gets what is scanned into this field. */
  takesCodes?: boolean;
  /** Receives the trimmed text. */
  onSearch: (query: string) => void;
  /** Further controls of the same row, such as a `FiltersButton`. */
  children?: ReactNode;
}

/** The search of a list, with its button. */
export function SearchForm({ applied, busy, onSearch, children, ...field }: SearchFormProps) {
  const { t } = useI18n();
  const query = field.value.trim();
  /** The button is off while an answer is on its way, and would keep Enter from the next code that is scanned. */
  function searchOnEnter(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key !== "Enter") return;
    event.preventDefault();
    const typed = event.currentTarget.value.trim();
    if (typed !== applied) onSearch(typed);
  }
  return (
    <form className="row" onSubmit={submitOnly(() => onSearch(query))}>
      <SearchField {...field} onKeyDown={searchOnEnter} />
      <Button variant="secondary" disabled={busy || query === applied}>
        {t("common.actions.search")}
      </Button>
      {children}
    </form>
  );
}

interface FilterFormProps {
  label: string;
  busy?: boolean;
  onApply: () => void;
  onReset: () => void;
  /** Further buttons, before the usual two. */
  actions?: ReactNode;
  children: ReactNode;
}

/** Filters that change nothing until they are applied. */
export function FilterForm({ label, busy, onApply, onReset, actions, children }: FilterFormProps) {
  const { t } = useI18n();
  return (
    <form className="filters" aria-label={label} onSubmit={submitOnly(onApply)}>
      {children}
      <div className="row push">
        {actions}
        <Button type="button" variant="ghost" onClick={onReset}>
          {t("common.actions.reset")}
        </Button>
        <Button variant="secondary" loading={busy}>
          {t("common.actions.filter")}
        </Button>
      </div>
    </form>
  );
}

interface FiltersButtonProps {
  /** The filters in force. While they are closed, only this number tells that they hide rows. */
  count?: number;
  isOpen: boolean;
  onOpen: (isOpen: boolean) => void;
  children: ReactNode;
}

/** Shows and hides the row of filters under a search. */
export function FiltersButton({ count = 0, isOpen, onOpen, children }: FiltersButtonProps) {
  return (
    <Button type="button" variant="secondary" icon={ListFilter} aria-expanded={isOpen} onClick={() => onOpen(!isOpen)}>
      {children}
      {count > 0 && ` (${count})`}
    </Button>
  );
}
