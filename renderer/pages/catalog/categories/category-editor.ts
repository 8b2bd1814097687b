// What the panel beside the tree shows, and the rules of its form.
import { compareNames } from "../../../../shared/name-order.ts";
import type { PayloadOf, Whole } from "../../../shell/service.ts";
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
  /** The category stands as it was opened: another till may have deleted it since. */
  | { mode: "editing"; id: string; category: CategoryRow }
  | { mode: "creating"; id?: undefined; parentId: string };

type FormEditor = Extract<CategoryEditor, { mode: "editing" | "creating" }>;

export const idle: CategoryEditor = { mode: "idle" };

export const viewing = (id: string, dialog?: CategoryDialog): CategoryEditor => ({ mode: "viewing", id, dialog });

export const editing = (category: CategoryRow): FormEditor => ({ mode: "editing", id: category.id, category });

/** An empty `parentId` is the root. */
export const creating = (parentId = ""): CategoryEditor => ({ mode: "creating", parentId });

export const hasForm = (editor: CategoryEditor): editor is FormEditor =>
  editor.mode === "editing" || editor.mode === "creating";

/** A new category starts under `newParentId`. */
export const categoryToForm = (category: CategoryRow | null, newParentId = ""): CategoryForm => ({
  name: category?.name ?? "",
  parentId: category ? (category.parentId ?? "") : newParentId,
  description: category?.description ?? "",
  active: category?.active ?? true,
});

/** The stored category that is viewed or edited. */
export const shownId = (editor: CategoryEditor) => (editor.mode === "idle" ? undefined : editor.id);

/** While a subcategory is created, the row that it was started from stays selected. */
export const selectedId = (editor: CategoryEditor) => (editor.mode === "creating" ? editor.parentId : shownId(editor));

/** A deletion can end when the user has gone on to another category, which then stays open. */
export function withoutCategory(editor: CategoryEditor, deletedId: string): CategoryEditor {
  if (shownId(editor) === deletedId) return idle;
  return editor.mode === "creating" && editor.parentId === deletedId ? creating() : editor;
}

export const categoryInput = (
  id: string | undefined,
  form: CategoryForm,
): Whole<PayloadOf<"categories:save">["category"]> => ({
  id,
  name: form.name,
  parentId: form.parentId || null,
  description: form.description || null,
  active: form.active,
});

export const deactivatesUsedCategory = ({ category, descendantCount }: CategoryTreeNode, form: CategoryForm): boolean =>
  category.active && !form.active && (category.productCount > 0 || descendantCount > 0);

export const firstInactive = (path: readonly CategoryRow[] = []) => path.find(({ active }) => !active);

/** Where a category can be put: anywhere but in its own branch. A new one has no `node` yet. */
export function availableParentNodes({ roots }: CategoryTreeModel, node?: CategoryTreeNode): CategoryTreeNode[] {
  const branch = (top: CategoryTreeNode): CategoryTreeNode[] =>
    top === node ? [] : [top, ...top.children.flatMap(branch)];
  return roots.flatMap(branch).sort((left, right) => compareNames(categoryPathLabel(left), categoryPathLabel(right)));
}
