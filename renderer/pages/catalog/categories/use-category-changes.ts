/*
 * Sends changes of categories to the service and then patches the workspace with the reply instead
 * of loading the list again. A save goes from an optional question through record.save, which is
 * given storeEdited, to showSaved, which updates the list and opens the saved category for
 * viewing. A removal takes the row out and then lets the editor and the form let go of its id.
 * Both report to the failure that the workspace shares.
 */
import type { Translate } from "../../../../shared/translations/index.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { applicationErrorCode, refusalsAt } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { ask, type Question } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CategoryTreeNode } from "../category-tree/category-tree.ts";
import type { CategoryRow } from "../records.ts";
import {
  type CategoryForm,
  categoryInput,
  deactivatesUsedCategory,
  shownId,
  viewing,
  withoutCategory,
} from "./category-editor.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

export type CategoryChanges = ReturnType<typeof useCategoryChanges>;

/** Saves, moves and deletes. Each answer changes one row of the workspace. */
export function useCategoryChanges(workspace: CategoryWorkspace) {
  const { node, record, failure, expansion, changeRows, editor, setEditor } = workspace;
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  // Saving and deleting are separate actions, so that each has its own busy flag.
  const saving = useAction(failure);
  const deleting = useAction(failure);

  /** Without an id, creates a category. */
  const store = (id: string | undefined, form: CategoryForm) =>
    service.categories
      .save({ token, category: categoryInput(id, form) })
      .catch(refusalsAt({ CATEGORY_NAME_CONFLICT: "name" }));

  function showSaved(saved: CategoryRow) {
    changeRows((rows) => upsertCategoryRow(rows, saved));
    // Without this, a category moved below a closed branch would be missing from the tree after
    // the save. One at the root has no parent to open.
    if (saved.parentId) expansion.expand([saved.parentId]);
    setEditor(viewing(saved.id));
  }

  /** One that another till has deleted meanwhile is created again, as its form then says. */
  const storeEdited = (form: CategoryForm) =>
    store(shownId(editor), form).catch((error) => {
      // A missing category turns into a new one only when the list no longer holds it either.
      // While its node is still there, the error goes on to the caller, as does any other error.
      if (node || applicationErrorCode(error) !== "CATEGORY_NOT_FOUND") throw error;
      return store(undefined, form);
    });

  async function save() {
    // The question comes before the action starts, so nothing is sent or marked busy until it is
    // confirmed. Without a node there is nothing to deactivate and nothing is asked.
    if (node && deactivatesUsedCategory(node, record.form) && !(await ask(deactivationQuestion(node, t)))) return;
    await saving.run(async () => showSaved(await record.save(storeEdited)), {
      done: t(node ? "categories.toasts.updated" : "categories.toasts.created"),
    });
  }

  const remove = (categoryId: string) =>
    deleting.run(
      async () => {
        // The steps after this line run only once the service has answered, so a refused removal
        // leaves list, editor and form as they were.
        const { detachedProductCount } = await service.categories.remove({ token, categoryId });
        changeRows((rows) => rows.filter(({ id }) => id !== categoryId));
        setEditor((now) => withoutCategory(now, categoryId));
        // A form that had picked the deleted category as its parent goes back to the parent it was
        // filled with; its other fields keep what was typed.
        record.setForm((now) => (now.parentId === categoryId ? { ...now, parentId: record.filled.parentId } : now));
        notify(t("categories.toasts.deleted", { count: detachedProductCount }), "good");
      },
      {
        // Closes the delete dialog if it is still open. An editor that has moved on to something
        // else meanwhile stays as it is.
        onFailure: () =>
          setEditor((now) => (now.mode === "viewing" && now.dialog === "delete" ? viewing(now.id) : now)),
      },
    );

  return { save, store, showSaved, remove, isSaving: saving.isBusy, isDeleting: deleting.isBusy };
}

function upsertCategoryRow(rows: readonly CategoryRow[], saved: CategoryRow): CategoryRow[] {
  // Replaces the row in place or appends it: with rows a and b, a saved b gives a and the new b, a
  // saved c gives a, b, c. Both ways return a new array, which makes the workspace rebuild its
  // tree; the tree sorts by name, so the position here doesn't matter.
  const index = rows.findIndex(({ id }) => id === saved.id);
  return index < 0 ? [...rows, saved] : rows.with(index, saved);
}

const deactivationQuestion = ({ category, descendantCount }: CategoryTreeNode, t: Translate): Question => ({
  title: t("categories.deactivate.title"),
  text:
    descendantCount > 0
      ? t("categories.deactivate.treeDescription", { count: category.productCount, children: descendantCount })
      : t("categories.deactivate.description", { count: category.productCount }),
  confirmLabel: t("categories.actions.deactivate"),
  tone: "warning",
});
