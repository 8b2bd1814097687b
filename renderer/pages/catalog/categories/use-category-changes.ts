import type { Translate } from "../../../../shared/translations/index.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { refusalsAt } from "../../../shell/errors.ts";
import { withEdits } from "../../../shell/form-edits.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { ask, type Question } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CategoryTreeNode } from "../category-tree/category-tree.ts";
import type { CategoryRow } from "../records.ts";
import {
  type CategoryInput,
  categoryInput,
  deactivatesUsedCategory,
  editing,
  type FormEditor,
  viewing,
  withoutCategory,
} from "./category-editor.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

export type CategoryChanges = ReturnType<typeof useCategoryChanges>;

/** Saves, moves and deletes. Each answer changes one row of the workspace. */
export function useCategoryChanges({ node, failure, expansion, changeRows, setEditor }: CategoryWorkspace) {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  const saving = useAction(failure);
  const deleting = useAction(failure);

  /** Puts the edits on the category as it is now: another till may have changed it since the page read it. */
  async function send({ id, baseline, form }: FormEditor) {
    const row = (await service.categories.list({ token })).find((category) => category.id === id);
    const current = row ? editing(row).form : baseline;
    await store(categoryInput({ id, form: withEdits(current, baseline, form) }));
  }

  async function store(category: CategoryInput) {
    const saved = await service.categories.save({ token, category });
    changeRows((rows) => upsertCategoryRow(rows, saved));
    if (saved.parentId) expansion.expand([saved.parentId]);
    setEditor(viewing(saved.id));
  }

  async function save(editor: FormEditor) {
    if (node && deactivatesUsedCategory(node, editor.form) && !(await ask(deactivationQuestion(node, t)))) return;
    await saving.run(() => send(editor).catch(refusalsAt({ CATEGORY_NAME_CONFLICT: "name" })), {
      done: t(editor.id ? "categories.toasts.updated" : "categories.toasts.created"),
    });
  }

  function move(category: CategoryRow, parentId: string) {
    const editor = editing(category);
    return send({ ...editor, form: { ...editor.form, parentId } });
  }

  const remove = (categoryId: string) =>
    deleting.run(
      async () => {
        const { detachedProductCount } = await service.categories.remove({ token, categoryId });
        changeRows((rows) => rows.filter(({ id }) => id !== categoryId));
        setEditor((now) => withoutCategory(now, categoryId));
        notify(t("categories.toasts.deleted", { count: detachedProductCount }), "good");
      },
      {
        onFailure: () =>
          setEditor((now) => (now.mode === "viewing" && now.dialog === "delete" ? viewing(now.id) : now)),
      },
    );

  return { save, move, remove, isSaving: saving.isBusy, isDeleting: deleting.isBusy };
}

function upsertCategoryRow(rows: readonly CategoryRow[], saved: CategoryRow): CategoryRow[] {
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
