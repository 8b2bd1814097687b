import { Plus, X } from "lucide-react";
import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, ErrorLine, FiltersButton, PageHead, SearchField, Segmented } from "../../../shell/kit/index.ts";
import { hasForm } from "./category-editor.ts";
import { CategoryPanel } from "./category-panel.tsx";
import { TreePanel } from "./tree-panel.tsx";
import { type CategoryWorkspace, useCategoryWorkspace } from "./use-category-workspace.ts";

export function CategoriesPage() {
  const { t } = useI18n();
  const workspace = useCategoryWorkspace();
  const { editor, failure } = workspace;
  // The dialog of a move stays open after a refusal, and shows it.
  const isMoving = editor.mode === "viewing" && editor.dialog === "move";
  return (
    <main className="page fixed">
      <PageHead title={t("nav.items.categories")} description={t("categories.page.description")}>
        <Button
          variant={hasForm(editor) ? "secondary" : "primary"}
          icon={Plus}
          onClick={() => workspace.startCategory()}
        >
          {t("categories.actions.new")}
        </Button>
      </PageHead>
      <SearchRow {...workspace} />
      <ErrorLine onRetry={workspace.retry}>{isMoving ? null : failure.text}</ErrorLine>
      <section className="split work even" aria-label={t("categories.workspace.aria")}>
        <TreePanel workspace={workspace} />
        <CategoryPanel workspace={workspace} />
      </section>
    </main>
  );
}

function SearchRow({ rows, editor, search, setSearch }: CategoryWorkspace) {
  const { t } = useI18n();
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  const disabled = hasForm(editor);
  const activeCount = rows.filter(({ active }) => active).length;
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
        <FiltersButton isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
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
