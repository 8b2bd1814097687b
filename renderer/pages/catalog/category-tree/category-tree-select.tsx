/*
 * Shows the chosen category on a button and opens a popup to pick another from a searchable tree.
 * CategoryTreeSelect holds the open state, the query and the expanded branches, and hands them to
 * the search field and the options; the value belongs to the caller and changes only through
 * onChange. A press on an option and Enter in the search both end in choose. The expanded branches
 * are kept outside the popup's content, so they outlast its closing.
 */
import { Check, ChevronDown, Network, Search, X } from "lucide-react";
import { type ReactNode, useEffect, useId, useMemo, useRef, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useDialogFocus } from "../../../shell/hooks/use-dialog-focus.ts";
import { Button, classNames, FieldLabel, type Icon, Input, Popup } from "../../../shell/kit/index.ts";
import type { CategoryRow } from "../records.ts";
import {
  buildCategoryTree,
  categoryPathLabel,
  firstFoundCategory,
  pickableCategoryIds,
  toggledIds,
} from "./category-tree.ts";
import { CategoryTreeOption } from "./category-tree-option.tsx";
import styles from "./category-tree-select.module.css";

interface CategoryTreeSelectProps {
  categories: readonly CategoryRow[];
  /** The id of a category, empty for none. */
  value: string;
  onChange: (categoryId: string) => void;
  label: string;
  /** Lets a failure of the form find this field. */
  name?: string;
  error?: string;
  showLabel?: boolean;
  /** What it means to choose none, such as "Toutes les catégories". */
  emptyLabel?: string;
  emptyIcon?: Icon;
  /** For filters: also offers inactive categories. */
  allowInactiveSelection?: boolean;
  disabled?: boolean;
  className?: string;
}

/** Picks one category, or none, from the tree. */
export function CategoryTreeSelect({
  categories,
  value,
  onChange,
  label,
  name,
  error,
  showLabel = true,
  emptyLabel,
  emptyIcon = X,
  allowInactiveSelection = false,
  disabled,
  className,
}: CategoryTreeSelectProps) {
  const { t } = useI18n();
  const tree = useMemo(() => buildCategoryTree(categories), [categories]);
  const trigger = useRef<HTMLButtonElement>(null);
  const popupId = useId();
  const [isOpen, setOpen] = useState(false);
  const [query, setQuery] = useState("");
  const { expandedIds, toggle } = useExpandedIds(tree.byId.get(value)?.path);

  // What was chosen stays shown, also once another till has changed or deleted it.
  const listed = tree.byId.get(value);
  const [chosen, setChosen] = useState(listed);
  // Setting state while rendering makes React render this component again at once, before its
  // children. The comparison ends that: in the second pass both are the same object. When the
  // value is not in the tree, the last node found is left alone.
  if (listed && listed !== chosen) setChosen(listed);
  // The remembered node counts only while the value still has its id. If the value becomes empty
  // or another id that isn't listed, the old label is not shown for it.
  const selected = listed ?? (chosen?.category.id === value ? chosen : undefined);
  const noneLabel = emptyLabel ?? t("products.options.noCategory");
  const shownLabel = selected ? categoryPathLabel(selected) : noneLabel;

  function close() {
    setOpen(false);
    setQuery("");
  }
  function choose(categoryId: string) {
    close();
    // The focus was inside the popup, which is closing, so it is handed back to the button. This
    // comes before onChange, so that a handler which moves the focus has the last word.
    trigger.current?.focus();
    onChange(categoryId);
  }

  function chooseFound() {
    // The search gets no value, so Enter never picks an inactive category just because it is the
    // current one. With the inactive Vins as value, "vin" still lists it, but Enter finds nothing
    // and the picker stays open.
    const found = firstFoundCategory(tree, { query, allowInactiveSelection });
    if (found) choose(found.id);
  }

  // A query of blanks counts as no search, both for isSearching and in pickableCategoryIds. The
  // two must agree, or the full list would be shown with every branch forced open.
  return (
    <div className={classNames("field", className)}>
      {showLabel && <FieldLabel label={label} />}
      <button
        ref={trigger}
        type="button"
        name={name}
        className={classNames("input", styles.select)}
        title={shownLabel}
        aria-label={label}
        aria-haspopup="tree"
        aria-expanded={isOpen}
        aria-controls={isOpen ? popupId : undefined}
        disabled={disabled}
        // When the button closes the picker, its search is kept for the next opening.
        onClick={() => setOpen(!isOpen)}
      >
        <Network className="icon" />
        <span className="cut">{shownLabel}</span>
        {selected && !selected.category.active && <small>{t("products.options.inactive")}</small>}
        <ChevronDown className="icon push" />
      </button>
      {error && <small role="alert">{error}</small>}
      <Popup id={popupId} open={isOpen} anchor={trigger} onClose={close} className={styles.picker}>
        <TabCycle>
          <CategorySearch query={query} onQuery={setQuery} onEnter={chooseFound} />
          <Options
            tree={tree}
            visibleIds={pickableCategoryIds(tree, { value, query, allowInactiveSelection })}
            none={{ label: noneLabel, icon: emptyIcon }}
            value={value}
            isSearching={query.trim() !== ""}
            allowInactiveSelection={allowInactiveSelection}
            expandedIds={expandedIds}
            onToggle={toggle}
            onChoose={choose}
          />
        </TabCycle>
      </Popup>
    </div>
  );
}

/** The popup stands at the end of the page, where Tab would leave the form. */
function TabCycle({ children }: { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  // Key presses bubble up from the search field and the options, so one handler on the box serves
  // both.
  const keepTabInside = useDialogFocus(box);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the focus leaving its children
    <div ref={box} className={styles.cycle} onKeyDown={keepTabInside}>
      {children}
    </div>
  );
}

/** Expands the ancestors of the selected category, and keeps the branches that the user has expanded. */
function useExpandedIds(path: readonly CategoryRow[] | undefined) {
  const [expandedIds, setExpandedIds] = useState<ReadonlySet<string>>(new Set());
  // Runs at mount and whenever the path is a new array, so after a new value and also after the
  // tree is rebuilt. An ancestor that was collapsed by hand is then opened again.
  useEffect(() => {
    // The last entry is the category itself and is cut off: for A / B / F, A and B are opened and
    // F stays as it was. A root or an unknown value gives an empty list, and the state is not
    // touched.
    const ancestors = path?.slice(0, -1) ?? [];
    if (ancestors.length > 0) setExpandedIds((ids) => new Set([...ids, ...ancestors.map(({ id }) => id)]));
  }, [path]);
  const toggle = (id: string) => setExpandedIds((ids) => toggledIds(ids, id));
  return { expandedIds, toggle };
}

interface CategorySearchProps {
  query: string;
  onQuery: (query: string) => void;
  onEnter: () => void;
}

function CategorySearch({ query, onQuery, onEnter }: CategorySearchProps) {
  const { t } = useI18n();
  const input = useRef<HTMLInputElement>(null);
  // The touch keyboard would cover the list: it comes only when the field is pressed.
  const [hasFocus, setHasFocus] = useState(false);
  // The focus must arrive while the keyboard is still "off" from the first render. Only the render
  // after that switches it to "text".
  useEffect(() => {
    input.current?.focus();
    setHasFocus(true);
  }, []);
  return (
    <Input
      ref={input}
      icon={Search}
      keyboard={hasFocus ? "text" : "off"}
      placeholder={t("categories.search.placeholder")}
      aria-label={t("categories.search.placeholder")}
      value={query}
      onValue={onQuery}
      onKeyDown={(event) => {
        if (event.key !== "Enter") return;
        // The key would go on to the button that gets the focus.
        event.preventDefault();
        onEnter();
      }}
      action={
        query && (
          <Button
            type="button"
            variant="ghost"
            icon={X}
            title={t("common.actions.clear")}
            onClick={() => {
              onQuery("");
              // This button is drawn only while there is a query, so it vanishes with the press
              // and would take the focus with it.
              input.current?.focus();
            }}
          />
        )
      }
    />
  );
}

/**
 * Takes its props from CategoryTreeOption, so that Options can spread them on unchanged. A
 * required prop added there is required here too.
 */
interface OptionsProps extends Omit<Parameters<typeof CategoryTreeOption>[0], "node"> {
  tree: ReturnType<typeof buildCategoryTree>;
  none: { label: string; icon: Icon };
}

function Options({ tree, none: { label, icon: NoneIcon }, ...shared }: OptionsProps) {
  const { t } = useI18n();
  // Only the roots are filtered here; each option filters its own children. The visible ids
  // include the ancestors of whatever was found, so a hit deep in the tree can't be lost with its
  // root.
  const roots = tree.roots.filter(({ category }) => shared.visibleIds.has(category.id));
  const isNone = shared.value === "";
  const list = useRef<HTMLDivElement>(null);
  // Runs once, when the list mounts, so later typing doesn't scroll it. A selected category inside
  // a closed branch is not drawn, and then nothing moves.
  useEffect(() => {
    list.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  }, []);
  // The row for none stands outside the filter and stays when a search finds nothing.
  return (
    <div ref={list} role="tree" aria-label={t("categories.tree.aria")} className={styles.options}>
      <button
        type="button"
        role="treeitem"
        aria-selected={isNone}
        className={styles.option}
        onClick={() => shared.onChoose("")}
      >
        <NoneIcon className="icon" />
        <b>{label}</b>
        {isNone && <Check className="icon push" />}
      </button>
      {roots.map((node) => (
        <CategoryTreeOption key={node.category.id} node={node} {...shared} />
      ))}
      {roots.length === 0 && (
        <p className={classNames("small soft", styles.noResults)}>{t("categories.list.noResultsDescription")}</p>
      )}
    </div>
  );
}
