/*
 * Draws the card with the category tree from the workspace object, and holds no state of its own.
 * The header buttons replace the set of open branches, the root row drops the selection, and the
 * footer explains the folder colours and counts the matches. TreeArea decides what fills the list
 * below the root row: a loading note, nothing, an empty state or the tree itself.
 */
import { ChevronsDownUp, ChevronsUpDown, Folder, Network, SearchX } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Card, classNames, EmptyState, InlineRecord, Records, ScrollArea } from "../../../shell/kit/index.ts";
import styles from "./categories.module.css";
import { CategoryTreeItems } from "./category-tree-item.tsx";
import { type CategoryWorkspace, everyCategory } from "./use-category-workspace.ts";

export function TreePanel({ workspace }: { workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  const { rows, tree, matchingIds, expansion, editor, search } = workspace;
  // Expand all hands over every node, but expandOnly keeps just the ids of those with children;
  // collapse all hands over none, which closes the root branches too. The footer counts matches,
  // not rows drawn: a filter for inactive categories that finds Vins below an active Boissons
  // shows both but counts one.
  return (
    <Card
      heading={t("categories.tree.title")}
      description={t("categories.tree.summary", { count: rows.length, roots: tree.roots.length })}
      actions={
        <>
          <Button
            variant="ghost"
            icon={ChevronsUpDown}
            title={t("categories.tree.expandAll")}
            onClick={() => expansion.expandOnly(tree.byId.values())}
          />
          <Button
            variant="ghost"
            icon={ChevronsDownUp}
            title={t("categories.tree.collapseAll")}
            onClick={() => expansion.expandOnly([])}
          />
        </>
      }
    >
      <ScrollArea shown={`${search.status} ${search.query}`}>
        <Records>
          <InlineRecord
            start={<Network className="icon soft" />}
            name={t("categories.tree.catalogRoot")}
            detail={t("categories.tree.catalogDescription")}
            current={editor.mode === "idle"}
            onPress={workspace.clearSelection}
          />
        </Records>
        <TreeArea workspace={workspace} />
      </ScrollArea>
      <footer className="small soft">
        <span className="row">
          <Folder className={classNames("icon", styles.folder)} />
          {t("common.status.active")}
        </span>
        <span className={classNames("row", styles.inactive)}>
          <Folder className={classNames("icon", styles.folder)} />
          {t("common.status.inactive")}
        </span>
        <span className="push">{t("categories.tree.visibleCount", { count: matchingIds.size })}</span>
      </footer>
    </Card>
  );
}

function TreeArea({ workspace }: { workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  // The workspace's rows are an empty list until data has arrived, so this test and the next must
  // come before the one for an empty catalog. Otherwise a list that is still loading would be
  // announced as having no categories.
  if (workspace.isLoading) {
    return (
      <div role="status" aria-busy>
        <EmptyState title={t("categories.list.loading")} />
      </div>
    );
  }
  if (workspace.isMissing) return null;
  if (workspace.rows.length === 0) {
    return (
      <EmptyState
        icon={Folder}
        title={t("tables.empty.noCategories")}
        action={<NewCategoryButton workspace={workspace} />}
      >
        {t("categories.list.emptyDescription")}
      </EmptyState>
    );
  }
  // There are rows at this point, so it is the query or the status filter that leaves no match.
  // Clearing puts both back at once.
  if (workspace.matchingIds.size === 0) {
    const clear = (
      <Button variant="secondary" size="sm" onClick={() => workspace.setSearch(everyCategory)}>
        {t("common.actions.clear")}
      </Button>
    );
    return (
      <EmptyState icon={SearchX} title={t("tables.empty.noResults")} action={clear}>
        {t("categories.list.noResultsDescription")}
      </EmptyState>
    );
  }
  return (
    <div role="tree" aria-label={t("categories.tree.aria")}>
      <CategoryTreeItems nodes={workspace.tree.roots} workspace={workspace} />
    </div>
  );
}

export function NewCategoryButton({ workspace }: { workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  // The arrow function keeps the click event from being passed to startCategory as its parentId.
  return (
    <Button variant="secondary" size="sm" disabled={!workspace.mayCreate} onClick={() => workspace.startCategory()}>
      {t("categories.actions.new")}
    </Button>
  );
}
