import { useMemo, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import type { Question } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import {
  buildCategoryTree,
  type CategoryStatusFilter,
  type CategoryTreeNode,
  filterCategoryTree,
  toggledIds,
} from "../category-tree/category-tree.ts";
import type { CategoryRow } from "../records.ts";
import {
  type CategoryEditor,
  categoryToForm,
  creating,
  hasForm,
  idle,
  selectedId,
  shownId,
  viewing,
} from "./category-editor.ts";

interface CategorySearch {
  query: string;
  status: CategoryStatusFilter;
}

export const everyCategory: CategorySearch = { query: "", status: "ALL" };

const noRows: readonly CategoryRow[] = [];

/** The category as it is now; undefined after it has been deleted. */
export const readCategory = async (token: string, categoryId: string) =>
  (await service.categories.list({ token })).find(({ id }) => id === categoryId);

export type CategoryWorkspace = ReturnType<typeof useCategoryWorkspace>;

/** What the tree and the panel beside it share: the categories, the search, and the category that is open. */
export function useCategoryWorkspace() {
  const { t } = useI18n();
  const token = useToken();
  const { can } = useAuth();
  const list = useLatest(() => service.categories.list({ token }), [token]);
  const failure = useFailure(list.error);
  const [search, setSearch] = useState(everyCategory);
  const [editor, setEditor] = useState(idle);
  const rows = list.data ?? noRows;
  const tree = useMemo(() => buildCategoryTree(rows), [rows]);
  const filter = useMemo(() => filterCategoryTree(tree, search.query, search.status), [tree, search]);
  const expansion = useExpansion(tree.roots);

  const node = tree.byId.get(shownId(editor) ?? "");
  const stored = node?.category ?? (editor.mode === "editing" ? editor.category : null);
  const record = useRecordForm({
    stored,
    toForm: (category) => categoryToForm(category, selectedId(editor)),
    // A new category gets an empty form.
    basis: editor,
    read: async (id) => (await readCategory(token, id)) ?? stored,
    failure,
    isFresh: true,
  });

  function show(next: CategoryEditor) {
    failure.report(null);
    record.reset();
    setEditor(next);
  }

  /** Closes a category that the search hides. It stays closed when the search ends. */
  function changeSearch(next: CategorySearch) {
    setSearch(next);
    const { visibleIds } = filterCategoryTree(tree, next.query, next.status);
    if (editor.mode === "viewing" && !visibleIds.has(editor.id)) show(idle);
  }

  function view(id: string) {
    expansion.expand(
      tree.byId
        .get(id)
        ?.path.slice(0, -1)
        .map((above) => above.id) ?? [],
    );
    show(viewing(id));
  }
  function create(parentId?: string) {
    if (parentId) expansion.expand([parentId]);
    show(creating(parentId));
  }

  const discardQuestion: Question = {
    title: t("categories.discard.title"),
    text: t("categories.discard.description"),
    cancelLabel: t("categories.discard.keepEditing"),
    confirmLabel: t("categories.discard.confirm"),
    tone: "danger",
  };
  const leave = useLeaveGuard(hasForm(editor) && record.isEdited, discardQuestion);

  return {
    mayCreate: can("products.create"),
    mayChange: can("products.update"),
    rows,
    tree,
    ...filter,
    isLoading: list.isLoading,
    isMissing: list.isMissing,
    /** Only after a load that has failed. */
    retry: list.error
      ? () => {
          failure.report(null);
          void list.reload();
        }
      : undefined,
    /** Applies the reply of a change without reloading the list. */
    changeRows: (change: (rows: readonly CategoryRow[]) => CategoryRow[]) =>
      list.data ? list.patchData(change) : list.setData(change(noRows)),
    failure,
    search,
    setSearch: changeSearch,
    /** A search shows every branch that it finds. */
    isSearching: search.query.trim() !== "" || search.status !== "ALL",
    expansion,
    editor,
    setEditor,
    /** The category that is viewed or edited. */
    node,
    /** Its form, while it is edited, or that of a new one. */
    record,
    show,
    view,
    // These three ask before they drop what was typed.
    select(id: string) {
      if (editor.mode !== "viewing" || editor.id !== id) void leave(() => view(id));
    },
    startCategory: (parentId?: string) => void leave(() => create(parentId)),
    clearSelection: () => void leave(() => show(idle)),
  };
}

const branchIds = (nodes: Iterable<CategoryTreeNode>): ReadonlySet<string> =>
  new Set([...nodes].filter(({ children }) => children.length > 0).map(({ category }) => category.id));

/** The branches that are open: at first those at the root. */
function useExpansion(roots: readonly CategoryTreeNode[]) {
  const [ids, setIds] = useState(branchIds([]));
  const [isStarted, setStarted] = useState(false);
  if (!isStarted && roots.length > 0) {
    setStarted(true);
    setIds(branchIds(roots));
  }
  return {
    ids,
    toggle: (id: string) => setIds((now) => toggledIds(now, id)),
    expand: (added: readonly string[]) => setIds((now) => new Set([...now, ...added])),
    expandOnly: (nodes: Iterable<CategoryTreeNode>) => setIds(branchIds(nodes)),
  };
}
