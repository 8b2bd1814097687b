/*
 * Lays out the category page: a heading with the button for a new category, a search row, an error
 * line with a retry, and a split with the tree on one side and a panel on the other. The page
 * calls `useCategoryWorkspace` once and hands the same object down, so the tree, the search row
 * and the panel read one editor state and one selection. Clicks go back through the workspace's
 * own functions, and the next render picks what the panel shows from `editor` and `node`.
 */
import { Network, Plus, X } from "lucide-react";
import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  Button,
  Card,
  EmptyState,
  ErrorLine,
  FiltersButton,
  PageHead,
  SearchField,
  Segmented,
  Sign,
} from "../../../shell/kit/index.ts";
import { hasForm, selectedId } from "./category-editor.ts";
import { CategoryFormCard } from "./category-form-card.tsx";
import { CategoryView } from "./category-view.tsx";
import { PanelHead } from "./panel-head.tsx";
import { NewCategoryButton, TreePanel } from "./tree-panel.tsx";
import { useCategoryChanges } from "./use-category-changes.ts";
import { type CategoryWorkspace, useCategoryWorkspace } from "./use-category-workspace.ts";

export function CategoriesPage() {
  const { t } = useI18n();
  const workspace = useCategoryWorkspace();
  const { editor, failure } = workspace;
  return (
    <main className="page fixed">
      <PageHead title={t("nav.items.categories")} description={t("categories.page.description")}>
        <Button
          variant={hasForm(editor) ? "secondary" : "primary"}
          icon={Plus}
          disabled={!workspace.mayCreate}
          onClick={() => workspace.startCategory()}
        >
          {t("categories.actions.new")}
        </Button>
      </PageHead>
      <SearchRow {...workspace} />
      <ErrorLine onRetry={workspace.retry}>{failure.text}</ErrorLine>
      <section className="split work even" aria-label={t("categories.workspace.aria")}>
        <TreePanel workspace={workspace} />
        <CategoryPanel workspace={workspace} />
      </section>
    </main>
  );
}

/**
 * Takes the workspace spread into props, so the names here must match fields of
 * `CategoryWorkspace`.
 */
function SearchRow({ rows, editor, search, setSearch }: CategoryWorkspace) {
  const { t } = useI18n();
  // Only the visibility of the filters is local. Hiding them leaves `search.status` as it is, and
  // the count of 1 on the button then still tells that a status other than "ALL" is at work.
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  // An open form locks the query, its clear button and the status choice. The filters themselves
  // can still be opened to read the counts.
  const disabled = hasForm(editor);
  // The inactive count is the rest of `rows`, so the two always add up to the total: 5 rows with 3
  // active give 5, 3 and 2.
  const activeCount = rows.filter(({ active }) => active).length;
  // `setSearch` gets a whole search object, so the spread is what keeps the chosen status when the
  // query changes.
  const setQuery = (query: string) => setSearch({ ...search, query });
  return (
    <>
      <div className="row">
        <SearchField
          label={t("categories.search.placeholder")}
          disabled={disabled}
          value={search.query}
          onValue={setQuery}
        />
        {search.query !== "" && (
          <Button variant="secondary" icon={X} disabled={disabled} onClick={() => setQuery("")}>
            {t("common.actions.clear")}
          </Button>
        )}
        <FiltersButton count={Number(search.status !== "ALL")} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("common.actions.filter")}
        </FiltersButton>
      </div>
      {areFiltersOpen && (
        <div className="filters">
          <Segmented
            label={t("categories.filters.statusAria")}
            choices={[
              { value: "ALL", label: `${t("common.filters.allFeminine")} (${rows.length})` },
              { value: "ACTIVE", label: `${t("common.filters.activeFeminine")} (${activeCount})` },
              { value: "INACTIVE", label: `${t("common.filters.inactiveFeminine")} (${rows.length - activeCount})` },
            ]}
            disabled={disabled}
            value={search.status}
            onValue={(status) => setSearch({ ...search, status })}
          />
        </div>
      )}
    </>
  );
}

/** Shows, edits or creates one category. */
function CategoryPanel({ workspace }: { workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  // Called above the early returns, as hooks must be. It also keeps a running save or deletion
  // tied to the panel, which stays mounted while the form, the view and the dialogs come and go.
  const changes = useCategoryChanges(workspace);
  const { editor, node } = workspace;
  // The form is tested first because `node` is also set while a stored category is edited; the
  // other order would show the view instead of the form. The key is the selected row's id, so a
  // form opened for another row is mounted anew rather than reusing the old card.
  if (hasForm(editor)) return <CategoryFormCard key={selectedId(editor)} {...{ workspace, changes }} />;
  if (node) return <CategoryView {...{ node, workspace, changes }} />;
  return (
    <Card as="aside">
      <PanelHead
        workspace={workspace}
        sign={<Sign icon={Network} />}
        eyebrow={t("categories.detail.selectionEyebrow")}
        title={t("categories.detail.emptyTitle")}
        description={t("categories.detail.emptyDescription")}
      />
      <EmptyState title={t("categories.detail.emptyBodyTitle")} action={<NewCategoryButton workspace={workspace} />}>
        {t("categories.detail.emptyBodyDescription")}
      </EmptyState>
    </Card>
  );
}
