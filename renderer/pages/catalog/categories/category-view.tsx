/*
 * Shows one stored category with its path, figures, description and direct subcategories, and the
 * actions on it. Nothing is changed in place: the buttons set a new editor state in the workspace,
 * which brings up the form, a dialog or another category. The move and delete dialogs are part of
 * the "viewing" state, so they are drawn over this card and closing one returns to the plain view.
 */
import { ArrowRight, ChevronRight, FolderInput, FolderOpen, Pencil, Plus, Trash2 } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import {
  ActiveBadge,
  Badge,
  Button,
  Card,
  Figure,
  Figures,
  InlineRecord,
  PageLink,
  Records,
  ScrollArea,
  Section,
  Sign,
} from "../../../shell/kit/index.ts";
import type { CategoryTreeNode } from "../category-tree/category-tree.ts";
import styles from "./categories.module.css";
import { DeleteDialog, MoveDialog } from "./category-dialogs.tsx";
import { editing, firstInactive, viewing } from "./category-editor.ts";
import { InactiveParentNotice, PanelHead } from "./panel-head.tsx";
import type { CategoryChanges } from "./use-category-changes.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

interface CategoryViewProps {
  node: CategoryTreeNode;
  workspace: CategoryWorkspace;
  changes: CategoryChanges;
}

/**
 * Expects a `node` that is in the tree now; the caller shows this card only when it has one.
 */
export function CategoryView({ node, workspace, changes }: CategoryViewProps) {
  const { t } = useI18n();
  const { category, path, descendantCount } = node;
  const { editor, setEditor, show, mayChange } = workspace;
  // Falsy when no dialog is asked for. The test of the mode is needed first because the other
  // modes have no `dialog` field.
  const dialog = editor.mode === "viewing" && editor.dialog;
  // The path ends with the category itself, so the last entry is cut off: for Boissons / Eaux /
  // Plates just Boissons and Eaux are tested. Otherwise an inactive category would be reported as
  // its own inactive parent. At the root nothing is left to test.
  const inactiveAncestor = firstInactive(path.slice(0, -1));
  // Used for the badge only when the category is active itself; it then explains that an inactive
  // ancestor still bears on it. An inactive category gets its own text below.
  const activeHint = inactiveAncestor ? "categories.detail.inheritedInactive" : "categories.form.activeDescription";
  // Viewing the same id without a dialog closes the dialog but keeps the category selected.
  const closeDialog = () => setEditor(viewing(category.id));
  // Deletion is blocked while the category has descendants, and the section's text then gives
  // their number instead of the usual description. Products do not block it: their count is only
  // stated, here and again in the dialog. The button is also locked while a deletion runs, since
  // the dialog can be closed before the answer comes.
  return (
    <Card as="aside" aria-label={category.name}>
      <ScrollArea shown={category.id}>
        <PanelHead
          workspace={workspace}
          path={path}
          sign={<Sign icon={FolderOpen} tone={category.active ? "info" : "warning"} />}
          title={category.name}
          badge={
            <ActiveBadge
              isActive={category.active}
              inactiveTone="warning"
              title={t(category.active ? activeHint : "categories.form.inactiveDescription")}
            />
          }
        >
          <Summary node={node} />
          <InactiveParentNotice parent={inactiveAncestor} />
        </PanelHead>
        <Section heading={t("categories.form.description")}>
          <p className="small lines-kept">{category.description || t("categories.detail.noDescription")}</p>
        </Section>
        <Subcategories node={node} workspace={workspace} />
        <Section
          heading={t("categories.detail.dangerTitle")}
          description={
            descendantCount > 0
              ? t("categories.detail.dangerBlocked", { count: descendantCount })
              : t("categories.detail.dangerDescription", { count: category.productCount })
          }
          actions={
            <Button
              variant="danger"
              size="sm"
              icon={Trash2}
              disabled={!mayChange || changes.isDeleting || descendantCount > 0}
              onClick={() => setEditor(viewing(category.id, "delete"))}
            >
              {t("common.actions.delete")}
            </Button>
          }
        />
      </ScrollArea>
      <footer>
        <Button
          variant="secondary"
          className="grow"
          icon={Pencil}
          disabled={!mayChange}
          onClick={() => setEditor(editing(category))}
        >
          {t("common.actions.edit")}
        </Button>
        <Button
          variant="secondary"
          className="grow"
          icon={FolderInput}
          disabled={!mayChange}
          onClick={() => show(viewing(category.id, "move"))}
        >
          {t("categories.actions.move")}
        </Button>
      </footer>
      {dialog === "move" && <MoveDialog node={node} tree={workspace.tree} changes={changes} onClose={closeDialog} />}
      {dialog === "delete" && <DeleteDialog node={node} changes={changes} onClose={closeDialog} />}
    </Card>
  );
}

function Summary({ node: { category, branchProductCount, descendantCount } }: { node: CategoryTreeNode }) {
  const { t } = useI18n();
  // Serves as the visible label and as the start of the link's accessible name, because the link
  // itself contains nothing but a number and an icon.
  const directProducts = t("categories.summary.directProducts");
  // The first figure counts products placed directly in the category and links to the product list
  // filtered by its id. The second covers the branch, so the two can differ: a category with 2
  // products of its own may show a larger number there. The id is encoded because it goes into a
  // query string.
  return (
    <Figures even className={styles.summary}>
      <Figure label={directProducts}>
        <PageLink
          className="row"
          to={`/products?categoryId=${encodeURIComponent(category.id)}`}
          aria-label={`${directProducts} ${category.productCount}`}
        >
          {formatNumber(category.productCount)}
          <ArrowRight className="icon" />
        </PageLink>
      </Figure>
      <Figure label={t("categories.summary.branchProducts")}>{formatNumber(branchProductCount)}</Figure>
      <Figure label={t("categories.summary.subcategories")}>{formatNumber(descendantCount)}</Figure>
    </Figures>
  );
}

/**
 * Needs no `changes`, as it just navigates or starts a form.
 */
function Subcategories({ node: { category, children }, workspace }: Omit<CategoryViewProps, "changes">) {
  const { t } = useI18n();
  // Lists direct children only, so the count in this heading can be lower than the one in the
  // summary, which uses `descendantCount`. The number beside each child is that of its branch, not
  // of the child alone. The button below starts a new category with this one as its parent, and it
  // is offered for an empty list too.
  return (
    <Section
      heading={t("categories.detail.childrenTitle")}
      description={t("categories.detail.childrenDescription", { count: children.length })}
    >
      {children.length === 0 ? (
        <p className="small soft">
          <b>{t("categories.detail.noChildrenTitle")}</b>
          <br />
          {t("categories.detail.noChildrenDescription")}
        </p>
      ) : (
        <Records look="boxed">
          {children.map(({ category: { id, name, active }, branchProductCount }) => (
            <InlineRecord
              key={id}
              name={name}
              detail={t("categories.productCount", { count: branchProductCount })}
              onPress={() => workspace.select(id)}
            >
              {!active && <Badge tone="warning">{t("common.status.inactive")}</Badge>}
              <ChevronRight className="icon soft" />
            </InlineRecord>
          ))}
        </Records>
      )}
      <Button
        variant="secondary"
        size="sm"
        icon={Plus}
        disabled={!workspace.mayCreate}
        onClick={() => workspace.startCategory(category.id)}
      >
        {t("categories.actions.addChild")}
      </Button>
    </Section>
  );
}
