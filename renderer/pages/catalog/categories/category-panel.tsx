/*
 * Chooses what stands beside the tree: the form while one is open, else the selected category,
 * else an empty state that offers to create one. It creates the `changes` object once and passes
 * it to the form and the view, so both work with the same saving and deleting state.
 */
import { Network } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Card, EmptyState, Sign } from "../../../shell/kit/index.ts";
import { hasForm } from "./category-editor.ts";
import { CategoryFormCard } from "./category-form-card.tsx";
import { CategoryView } from "./category-view.tsx";
import { PanelHead } from "./panel-head.tsx";
import { NewCategoryButton } from "./tree-panel.tsx";
import { useCategoryChanges } from "./use-category-changes.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

/** Shows, edits or creates one category. */
export function CategoryPanel({ workspace }: { workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  // Must stay above the returns below: React needs the same hooks in the same order on each
  // render, whichever case is shown.
  const changes = useCategoryChanges(workspace);
  const { editor, node } = workspace;
  // Comes before the test of `node`, which is set during an edit too and would otherwise bring up
  // the view.
  if (hasForm(editor)) return <CategoryFormCard {...{ editor, workspace, changes }} />;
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
