/*
 * Draws the form that edits a stored category or creates a new one. The typed values live in
 * `workspace.record`, not in the card, and saving goes through `changes`. Whether `workspace.node`
 * is set decides between the two uses: it picks the heading, the label of the submit button and
 * where Cancel leads. The chosen parent is looked up in the tree on each render, so the notice
 * about inactive parents follows the select at once.
 */
import { FolderOpen, FolderPlus } from "lucide-react";
import { useRef } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import {
  Button,
  Card,
  Field,
  ScrollArea,
  Section,
  Sign,
  Switch,
  submitOnly,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import type { CategoryTreeNode } from "../category-tree/category-tree.ts";
import { firstInactive, idle } from "./category-editor.ts";
import { InactiveParentNotice, PanelHead } from "./panel-head.tsx";
import { ParentSelect } from "./parent-select.tsx";
import type { CategoryChanges } from "./use-category-changes.ts";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

interface CategoryFormCardProps {
  workspace: CategoryWorkspace;
  changes: CategoryChanges;
}

export function CategoryFormCard({ workspace, changes: { save, isSaving } }: CategoryFormCardProps) {
  const { t } = useI18n();
  const { tree, node, record } = workspace;
  const { form, setForm } = record;
  // Follows the place chosen in the form, not the stored one. The root's empty id finds nothing,
  // so `parent` is undefined there.
  const parent = tree.byId.get(form.parentId);
  const card = useRef<HTMLFormElement>(null);
  // The hook gets the ref of the form element itself, which is why the card is rendered as a form
  // and carries that ref.
  useFormFocus(card);
  const field = textFields(record);

  function cancel() {
    // Cancelling an edit returns to the edited category. Cancelling a creation goes to the parent
    // chosen at that moment: started under "Eaux" and then switched to "Jus", it opens "Jus". With
    // the root chosen there is nothing to open, so the panel goes idle.
    const next = node ?? parent;
    if (next) workspace.view(next.category.id);
    else workspace.show(idle);
  }

  // Saving hangs on the submit event, so Enter in a field takes the same way as the button. Cancel
  // needs its explicit "button" type, or it could submit the form as well. The notice receives the
  // first inactive category on the parent's path, counted from the root and including the parent.
  return (
    <Card as="form" ref={card} onSubmit={submitOnly(save)}>
      <ScrollArea>
        <FormHead workspace={workspace} parent={parent} />
        <Section>
          <Field
            label={t("tables.columns.name")}
            placeholder={t("categories.form.namePlaceholder")}
            required
            maxLength={120}
            disabled={isSaving}
            {...field("name")}
          />
          <ParentSelect
            label={t("categories.form.location")}
            rootLabel={t("categories.form.noParent")}
            tree={tree}
            node={node}
            disabled={isSaving}
            {...field("parentId")}
          />
          <InactiveParentNotice parent={firstInactive(parent?.path)} />
          <TextAreaField
            label={t("categories.form.description")}
            placeholder={t("categories.form.descriptionPlaceholder")}
            rows={3}
            maxLength={300}
            disabled={isSaving}
            {...field("description")}
          />
          <StatusSwitch
            active={form.active}
            disabled={isSaving}
            onCheck={(active) => setForm((now) => ({ ...now, active }))}
          />
        </Section>
      </ScrollArea>
      <footer>
        <Button type="button" variant="ghost" className="push" disabled={isSaving} onClick={cancel}>
          {t("common.actions.cancel")}
        </Button>
        <Button loading={isSaving || workspace.isLoading} disabled={!record.isEdited}>
          {t(node ? "categories.actions.update" : "categories.actions.create")}
        </Button>
      </footer>
    </Card>
  );
}

/** A stored category keeps its stored place here; a new one follows the place that is chosen in the form. */
function FormHead({ workspace, parent }: { workspace: CategoryWorkspace; parent: CategoryTreeNode | undefined }) {
  const { t } = useI18n();
  const { node } = workspace;
  // The breadcrumb and title come from the stored node, so typing a new name or choosing another
  // parent does not change them before the save.
  if (node) {
    return (
      <PanelHead
        workspace={workspace}
        path={node.path}
        sign={<Sign icon={FolderOpen} tone={node.category.active ? "info" : "warning"} />}
        eyebrow={t("categories.form.editTitle")}
        title={node.category.name}
        description={t("categories.form.editDescription")}
      />
    );
  }
  // With no parent chosen, `path` is undefined and the breadcrumb holds just the root and the
  // entry for the new category.
  return (
    <PanelHead
      workspace={workspace}
      path={parent?.path}
      sign={<Sign icon={FolderPlus} tone="info" />}
      eyebrow={t("categories.form.creationEyebrow")}
      title={t(parent ? "categories.form.createChildTitle" : "categories.form.createTitle")}
      description={
        parent
          ? t("categories.form.createChildDescription", { parent: parent.category.name })
          : t("categories.form.createDescription")
      }
    />
  );
}

/**
 * The switch is controlled: it shows `active` and reports the wished state through `onCheck`,
 * while the form keeps the value.
 */
interface StatusSwitchProps {
  active: boolean;
  disabled: boolean;
  onCheck: (active: boolean) => void;
}

function StatusSwitch({ active, disabled, onCheck }: StatusSwitchProps) {
  const { t } = useI18n();
  // Undefined means that the user may change the status. Otherwise this one text does three jobs:
  // it replaces the hint, becomes the tooltip and locks the switch. The lock works in both
  // directions, so without the permission an inactive category cannot be activated here either.
  const refusal = useAuth().can("products.disable") ? undefined : t("categories.form.statusProtected");
  return (
    <Switch
      label={t(active ? "categories.form.activeTitle" : "categories.form.inactiveTitle")}
      hint={refusal ?? t(active ? "categories.form.activeDescription" : "categories.form.inactiveDescription")}
      aria-label={t(active ? "categories.form.deactivateAction" : "categories.form.activateAction")}
      title={refusal}
      checked={active}
      disabled={disabled || refusal !== undefined}
      onCheck={onCheck}
    />
  );
}
