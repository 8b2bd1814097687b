/*
 * Draws one category of the picker as a tree item and calls itself for the children, handing on
 * every prop but the node unchanged. It keeps no state: what is visible, expanded or selected
 * comes from above, and presses go back through onToggle and onChoose. These are two buttons, so
 * that a branch can be opened without choosing it.
 */
import { Check, ChevronDown, ChevronRight, Folder, FolderOpen } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { cssVariables } from "../../../shell/kit/index.ts";
import { type CategoryTreeNode, categoryPathLabel } from "./category-tree.ts";
import styles from "./category-tree-select.module.css";

interface CategoryTreeOptionProps {
  node: CategoryTreeNode;
  value: string;
  visibleIds: ReadonlySet<string>;
  expandedIds: ReadonlySet<string>;
  /** A search shows every branch that it finds. */
  isSearching: boolean;
  allowInactiveSelection: boolean;
  onToggle: (categoryId: string) => void;
  onChoose: (categoryId: string) => void;
}

/** One category of the picker, and under it those that lie in it. */
export function CategoryTreeOption({ node, ...shared }: CategoryTreeOptionProps) {
  const { t } = useI18n();
  const { category, depth } = node;
  // Hidden children don't count. A branch whose children are all filtered out is drawn as a leaf,
  // with an empty, disabled toggle.
  const children = node.children.filter((child) => shared.visibleIds.has(child.category.id));
  const hasChildren = children.length > 0;
  // A search overrides the expanded ids without changing them, so the branches fall back to their
  // own state when the query is emptied.
  const isExpanded = hasChildren && (shared.isSearching || shared.expandedIds.has(category.id));
  const isSelected = category.id === shared.value;
  const FolderIcon = isExpanded ? FolderOpen : Folder;
  const Chevron = isExpanded ? ChevronDown : ChevronRight;
  const toggleLabel = t(isExpanded ? "categories.tree.collapse" : "categories.tree.expand");
  // Depth starts at 0 but aria-level at 1, so a root has level 1. Leaves get no aria-expanded,
  // since even false would announce them as something to open. An inactive category can be listed
  // for the sake of an active one below it; its option is then disabled, while its toggle still
  // works.
  return (
    <div
      role="treeitem"
      tabIndex={-1}
      aria-level={depth + 1}
      aria-selected={isSelected}
      aria-expanded={hasChildren ? isExpanded : undefined}
    >
      <div className={styles.line} style={cssVariables({ depth })}>
        <button
          type="button"
          className={styles.toggle}
          title={toggleLabel}
          aria-label={toggleLabel}
          disabled={!hasChildren || shared.isSearching}
          onClick={() => shared.onToggle(category.id)}
        >
          {hasChildren && <Chevron className="icon" />}
        </button>
        <button
          type="button"
          className={styles.option}
          title={categoryPathLabel(node)}
          disabled={!category.active && !shared.allowInactiveSelection}
          onClick={() => shared.onChoose(category.id)}
        >
          <FolderIcon className="icon" />
          <span className="cut">{category.name}</span>
          {!category.active && <small>{t("products.options.inactive")}</small>}
          {isSelected && <Check className="icon push" />}
        </button>
      </div>
      {isExpanded && (
        // biome-ignore lint/a11y/useSemanticElements: the branches of a tree are no group of fields
        <div role="group">
          {children.map((child) => (
            <CategoryTreeOption key={child.category.id} node={child} {...shared} />
          ))}
        </div>
      )}
    </div>
  );
}
