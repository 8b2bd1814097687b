/*
 * Draws the category tree as nested rows. `CategoryTreeItems` filters a list of siblings and
 * renders an item for each one left, and an expanded item calls it again with its children, so the
 * recursion ends at leaves and collapsed branches. The rows hold no state: expansion, selection
 * and search results are read from the workspace, and clicks are sent back to it. Matched parts of
 * a name are marked according to the search query.
 */
import { ChevronDown, ChevronRight, Folder, FolderOpen, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { placeInName, searchedWords } from "../../../../shared/searchable.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { Badge, Button, classNames, cssVariables } from "../../../shell/kit/index.ts";
import type { CategoryTreeNode } from "../category-tree/category-tree.ts";
import styles from "./categories.module.css";
import { selectedId } from "./category-editor.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

/** Draws the nodes that the search leaves visible, each with its branch. */
export function CategoryTreeItems({
  nodes,
  workspace,
}: {
  nodes: readonly CategoryTreeNode[];
  workspace: CategoryWorkspace;
}) {
  // A hidden node takes its whole branch with it, as its children are drawn inside it. For a match
  // deep in the tree to appear, `visibleIds` must therefore hold its ancestors too.
  return nodes
    .filter(({ category }) => workspace.visibleIds.has(category.id))
    .map((node) => <CategoryTreeItem key={node.category.id} node={node} workspace={workspace} />);
}

function CategoryTreeItem({ node, workspace }: { node: CategoryTreeNode; workspace: CategoryWorkspace }) {
  const { t } = useI18n();
  const { category, children, depth, descendantCount, branchProductCount } = node;
  const { id, name, description, active } = category;
  const hasChildren = children.length > 0;
  // A search opens each branch that has children, whatever the user had folded, so that matches
  // below are seen. The stored expansion counts again once the search ends. A leaf is not expanded
  // even if its id is in the set.
  const isExpanded = hasChildren && (workspace.isSearching || workspace.expansion.ids.has(id));
  const FolderIcon = isExpanded ? FolderOpen : Folder;
  const chevron = isExpanded ? ChevronDown : ChevronRight;
  // Shown under the name only when the category has no description.
  const contents = hasChildren
    ? t("categories.tree.subcategoryCount", { count: descendantCount })
    : t("categories.tree.leaf");
  // ARIA levels start at 1, hence `depth + 1`. `aria-expanded` is left out on a leaf, since a
  // value of false would announce a branch that can be opened. A row that is visible but not in
  // `matchingIds` gets the context style, which sets it apart from the real matches.
  return (
    <div
      role="treeitem"
      tabIndex={-1}
      aria-label={name}
      aria-level={depth + 1}
      aria-selected={id === selectedId(workspace.editor)}
      aria-expanded={hasChildren ? isExpanded : undefined}
    >
      <div
        className={classNames(
          styles.line,
          !active && styles.inactive,
          !workspace.matchingIds.has(id) && styles.context,
        )}
        style={cssVariables({ depth })}
      >
        <Button
          variant="ghost"
          className={styles.toggle}
          icon={hasChildren ? chevron : undefined}
          title={t(isExpanded ? "categories.tree.collapse" : "categories.tree.expand")}
          disabled={!hasChildren}
          onClick={() => workspace.expansion.toggle(id)}
        />
        <button type="button" className={styles.category} onClick={() => workspace.select(id)}>
          <FolderIcon className={classNames("icon", styles.folder)} />
          <span>
            <b className="cut" title={name}>
              <HighlightedCategoryName name={name} query={workspace.search.query} />
            </b>
            <small className="cut">{description || contents}</small>
          </span>
          {!active && <Badge tone="warning">{t("common.status.inactive")}</Badge>}
          <span className="num soft" title={t("categories.tree.branchProducts", { count: branchProductCount })}>
            {formatNumber(branchProductCount)}
          </span>
        </button>
        <Button
          variant="ghost"
          icon={Plus}
          title={t("categories.actions.addChild")}
          disabled={!workspace.mayCreate}
          onClick={() => workspace.startCategory(id)}
        />
      </div>
      {isExpanded && (
        // biome-ignore lint/a11y/useSemanticElements: the branches of a tree are no group of fields
        <div role="group">
          <CategoryTreeItems nodes={children} workspace={workspace} />
        </div>
      )}
    </div>
  );
}

function HighlightedCategoryName({ name, query }: { name: string; query: string }) {
  // Each searched word yields at most one place; a word that is not in this name gives null and
  // drops out.
  const places = searchedWords(query)
    .map((word) => placeInName(name, word))
    .filter((place) => place !== null);
  const parts: ReactNode[] = [];
  // The end of the text already put out. It only grows, so no letter is repeated and the start
  // positions used as keys stay unique.
  let rest = 0;
  // Sorting by start lets one pass from left to right suffice. Places 0 to 4 and 2 to 6 overlap:
  // the first marks 0 to 4, then the second is cut to 4 to 6. A place from 1 to 3 would end before
  // 4 and be skipped.
  for (const place of places.sort((one, other) => one.start - other.start)) {
    const [start, end] = [Math.max(rest, place.start), place.end];
    if (end <= start) continue;
    parts.push(name.slice(rest, start), <mark key={start}>{name.slice(start, end)}</mark>);
    rest = end;
  }
  // Adds what follows the last mark. Without any match `rest` is still 0, so this is the whole
  // name.
  return [...parts, name.slice(rest)];
}
