/*
 * Holds the two dialogs that open over a viewed category. Moving runs its own small record form
 * with the parent as its single field, then stores the full category through `changes` and passes
 * the result to `showSaved`. Deleting keeps no state here: it calls `remove` and follows
 * `isDeleting`, both owned by the caller.
 */
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import { Button, CancelButton, Modal, Notice } from "../../../shell/kit/index.ts";
import type { CategoryTreeModel, CategoryTreeNode } from "../category-tree/category-tree.ts";
import { categoryToForm, firstInactive } from "./category-editor.ts";
import { ParentSelect } from "./parent-select.tsx";
import type { CategoryChanges } from "./use-category-changes.ts";
import { readCategory } from "./use-category-workspace.ts";

interface CategoryDialogProps {
  node: CategoryTreeNode;
  changes: CategoryChanges;
  onClose: () => void;
}

export function MoveDialog({ node, tree, changes, onClose }: CategoryDialogProps & { tree: CategoryTreeModel }) {
  const { t } = useI18n();
  const token = useToken();
  // One failure is shared by the action and the record form, so trouble from either ends up in the
  // error of the same modal.
  const failure = useFailure();
  const { isBusy: isMoving, run } = useAction(failure);
  const { category, descendantCount } = node;
  const record = useRecordForm({
    stored: category,
    // The root is null in a stored category but an empty string in the form, as in `CategoryForm`.
    // Without the conversion, a category at the root would not match the form's own notation for
    // it.
    toForm: ({ parentId }) => ({ parentId: parentId ?? "" }),
    // If the read gives no category, the one the dialog was opened with stands in, so the form
    // still has a record to work on.
    read: async (id) => (await readCategory(token, id)) ?? category,
    failure,
    isFresh: true,
  });
  const field = textFields(record);
  const move = () =>
    run(
      async () => {
        // The save sends a complete form, not just the place. Name, description and status come
        // from `current`, and `place` is spread last so that it wins: a `current` named "Eaux" at
        // the root with a `place` of { parentId: "a" } is stored as "Eaux" under "a", the rest
        // unchanged.
        const saving = record.save((place, current) =>
          changes.store(current.id, { ...categoryToForm(current), ...place }),
        );
        // A failed save throws at this await, so `showSaved` is not reached and the error goes to
        // `run`.
        changes.showSaved(await saving);
      },
      { done: t("categories.toasts.moved") },
    );
  // The warning looks at the target's whole path, so an inactive ancestor of the target counts as
  // much as the target itself. For the root, the empty id finds no node, `firstInactive` falls
  // back to an empty path and no warning appears.
  return (
    <Modal
      open
      size="sm"
      title={t("categories.move.title")}
      error={failure.text}
      closeDisabled={isMoving}
      onClose={onClose}
      footer={
        <>
          <CancelButton disabled={isMoving} onClick={onClose} />
          <Button loading={isMoving} disabled={!record.isEdited} onClick={move}>
            {t("categories.move.confirm")}
          </Button>
        </>
      }
    >
      <p>{t("categories.move.description", { name: category.name })}</p>
      <ParentSelect
        label={t("categories.move.target")}
        rootLabel={t("categories.move.catalogRoot")}
        tree={tree}
        node={node}
        disabled={isMoving}
        {...field("parentId")}
      />
      {descendantCount > 0 && <Notice slim>{t("categories.move.branchImpact", { count: descendantCount })}</Notice>}
      {firstInactive(tree.byId.get(record.form.parentId)?.path) && (
        <Notice tone="warning" slim>
          {t("categories.move.inactiveTarget")}
        </Notice>
      )}
    </Modal>
  );
}

/** It can be closed while the deletion runs: the answer still reaches the page. */
export function DeleteDialog({ node: { category }, changes: { remove, isDeleting }, onClose }: CategoryDialogProps) {
  // `remove` and `isDeleting` come from the caller, so unmounting this dialog does not end the
  // deletion. Focus starts on Cancel, which keeps a hasty Enter from deleting.
  const { t } = useI18n();
  return (
    <Modal
      open
      size="sm"
      title={t("categories.delete.title")}
      onClose={onClose}
      footer={
        <>
          <CancelButton autoFocus disabled={isDeleting} onClick={onClose} />
          <Button variant="danger" loading={isDeleting} onClick={() => remove(category.id)}>
            {t("categories.delete.confirm")}
          </Button>
        </>
      }
    >
      {t("categories.delete.description", { name: category.name, count: category.productCount })}
    </Modal>
  );
}
