/*
 * Renders a select field for the place of a category in the tree. The first option has the empty
 * value and stands for the root; the others are the nodes that availableParentNodes returns, each
 * labelled with its whole path.
 */
import { type ComponentProps, useMemo } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { SelectField } from "../../../shell/kit/index.ts";
import { type CategoryTreeModel, type CategoryTreeNode, categoryPathLabel } from "../category-tree/category-tree.ts";
import { availableParentNodes } from "./category-editor.ts";

interface ParentSelectProps extends ComponentProps<typeof SelectField> {
  tree: CategoryTreeModel;
  /** The category to be placed; absent for a new one. */
  node: CategoryTreeNode | undefined;
  rootLabel: string;
}

export function ParentSelect({ tree, node, rootLabel, ...rest }: ParentSelectProps) {
  const { t } = useI18n();
  // A plain string compares by value as a dependency of the memo below, so the options are rebuilt
  // when a new language changes the mark, not on each render.
  const inactiveMark = ` · ${t("common.status.inactive").toLocaleLowerCase()}`;
  const options = useMemo(
    () =>
      availableParentNodes(tree, node).map((parent) => (
        <option key={parent.category.id} value={parent.category.id}>
          {categoryPathLabel(parent) + (parent.category.active ? "" : inactiveMark)}
        </option>
      )),
    [tree, node, inactiveMark],
  );
  return (
    <SelectField {...rest}>
      <option value="">{rootLabel}</option>
      {options}
    </SelectField>
  );
}
