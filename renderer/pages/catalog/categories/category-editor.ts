// What the panel beside the tree shows, and the rules of its form.
import type { PayloadOf } from "../../../shell/service.ts";
import { type CategoryTreeModel, type CategoryTreeNode, categoryPathLabel } from "../category-tree/category-tree.ts";
import type { CategoryRow } from "../records.ts";

/** As typed. An empty `parentId` is the root. */
export interface CategoryForm {
  name: string;
  parentId: string;
  description: string;
  active: boolean;
}

type CategoryDialog = "move" | "delete";

export type CategoryEditor =
  | { mode: "idle" }
  | { mode: "viewing"; id: string; dialog?: CategoryDialog }
  | { mode: "editing"; id: string; form: CategoryForm; baseline: CategoryForm }
  | { mode: "creating"; id?: undefined; form: CategoryForm; baseline: CategoryForm };

export type FormEditor = Extract<CategoryEditor, { form: CategoryForm }>;

export const idle: CategoryEditor = { mode: "idle" };

export const viewing = (id: string, dialog?: CategoryDialog): CategoryEditor => ({ mode: "viewing", id, dialog });

export function editing({ id, name, parentId, description, active }: CategoryRow): FormEditor {
  const form = { name, parentId: parentId ?? "", description: description ?? "", active };
  return { mode: "editing", id, form, baseline: form };
}

export function creating(parentId = ""): CategoryEditor {
  const form = { name: "", parentId, description: "", active: true };
  return { mode: "creating", form, baseline: form };
}

export const hasForm = (editor: CategoryEditor): editor is FormEditor => "form" in editor;

/** The stored category that is viewed or edited. */
export const shownId = (editor: CategoryEditor) => (editor.mode === "idle" ? undefined : editor.id);

/** While a subcategory is created, the row that it was started from stays selected. */
export const selectedId = (editor: CategoryEditor) =>
  editor.mode === "creating" ? editor.baseline.parentId : shownId(editor);

const formFields = ["name", "parentId", "description", "active"] as const;

export const isDirty = (editor: CategoryEditor): boolean =>
  hasForm(editor) && formFields.some((name) => editor.form[name] !== editor.baseline[name]);

/** A deletion can end when the user has gone on to another category, which then stays open. */
export function withoutCategory(editor: CategoryEditor, deletedId: string): CategoryEditor {
  if (shownId(editor) === deletedId) return idle;
  if (!hasForm(editor)) return editor;
  const placed = (form: CategoryForm, parentId: string) => (form.parentId === deletedId ? { ...form, parentId } : form);
  const baseline = placed(editor.baseline, "");
  return { ...editor, baseline, form: placed(editor.form, baseline.parentId) };
}

export type CategoryInput = PayloadOf<"categories:save">["category"];

export const categoryInput = ({ id, form }: Pick<FormEditor, "id" | "form">): CategoryInput => ({
  id,
  name: form.name,
  parentId: form.parentId || null,
  description: form.description || null,
  active: form.active,
});

export const deactivatesUsedCategory = ({ category, descendantCount }: CategoryTreeNode, form: CategoryForm): boolean =>
  category.active && !form.active && (category.productCount > 0 || descendantCount > 0);

export const firstInactive = (path: readonly CategoryRow[] = []) => path.find(({ active }) => !active);

const pathCollator = new Intl.Collator(undefined, { sensitivity: "base" });

/** Where a category can be put: anywhere but in its own branch. A new one has no `node` yet. */
export function availableParentNodes({ roots }: CategoryTreeModel, node?: CategoryTreeNode): CategoryTreeNode[] {
  const branch = (top: CategoryTreeNode): CategoryTreeNode[] =>
    top === node ? [] : [top, ...top.children.flatMap(branch)];
  return roots
    .flatMap(branch)
    .sort((left, right) => pathCollator.compare(categoryPathLabel(left), categoryPathLabel(right)));
}
