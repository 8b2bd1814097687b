/*
 * Lists the tax categories, with an editor for one of them and a block for ticking the rates of
 * one. Two choices are kept apart: edited fills the editor, and rated is the category whose rates
 * are ticked; null stands for a new category in both. Opening a category sets both. Saving writes
 * the category, then the rates ticked for a new one, and ends with a reload, after which
 * useCategory swaps both choices for their fresh copies.
 */
import { Layers, Plus } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { refusalsAt } from "../../shell/errors.ts";
import { textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { ask, Button, Card, Check, EmptyState, FieldLabel, Records, TextAreaField } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { CategoryRecord } from "./category-record.tsx";
import { checkCode, type EditingProps, Editor } from "./editor.tsx";
import { categoryToTicks, RateAssignment } from "./rate-assignment.tsx";
import type { TaxCategory, TaxRate } from "./records.ts";

/** Without a category, returns the empty form. */
const categoryToForm = (category: TaxCategory | null) => ({
  name: category?.name ?? "",
  code: category?.code ?? "",
  description: category?.description ?? "",
  active: category?.active ?? true,
});

interface CategoriesCardProps extends EditingProps {
  categories: readonly TaxCategory[];
  rates: readonly TaxRate[];
  defaultCategoryId: string;
  /**
   * Called by a row's own preview and also when an active category is opened for editing.
   */
  onPreview: (categoryId: string) => void;
}

export function CategoriesCard({
  categories,
  rates,
  defaultCategoryId,
  onPreview,
  failure,
  reload,
}: CategoriesCardProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const saving = useAction(failure);
  // Goes up with each opening and after each creation, so Editor can tell two openings apart even
  // when both are for a new category.
  const [openings, setOpenings] = useState(0);
  const [edited, setEdited] = useCategory(categories, null);
  // Starts at the first category while edited starts at null: the editor is ready for a new
  // category and the rates below belong to an existing one.
  const [rated, setRated] = useCategory(categories, categories[0] ?? null);
  // Picks from the whole list by id; undefined if the category is no longer there, in which case
  // both forms fall back to the copy at hand.
  const find = async (id: string) =>
    (await service.taxes.listCategories({ token })).find((category) => category.id === id);
  const record = useRecordForm({
    stored: edited,
    toForm: categoryToForm,
    read: async (id) => (await find(id)) ?? edited,
    failure,
    // The prefix must match the one given to textFields and the name "category-code" used for
    // marking and unmarking below.
    fieldOf: ([name]) => `category-${name}`,
  });
  // A form of its own, so ticks and text fields are edited and reset separately; the leave guard
  // watches both.
  const ticks = useRecordForm({
    stored: rated,
    toForm: categoryToTicks,
    read: async (id) => (await find(id)) ?? rated,
    failure,
    isFresh: true,
  });
  // Once a new category has a name, the rates below are its own, unless some were ticked for another one before.
  if (rated && !edited && record.isEdited && !ticks.isEdited) setRated(null);
  const { form, setForm } = record;
  const field = textFields(record, "category-");
  const leave = useLeaveGuard(record.isEdited || ticks.isEdited, unsavedChangesQuestion(t));

  // Both forms are overwritten by open, so the question about unsaved changes has to come first.
  const edit = (category: TaxCategory | null) => leave(() => open(category));
  function open(category: TaxCategory | null) {
    // A mark on the code belongs to what was typed for the previous category.
    failure.unmark("category-code");
    setEdited(category);
    setRated(category);
    record.reset();
    ticks.reset();
    // Neither a new category nor an inactive one is previewed; the preview then stays as it was.
    if (category?.active) onPreview(category.id);
    setOpenings(openings + 1);
  }

  async function send() {
    // Comes before the request, so a code that makes it throw is not sent.
    checkCode(field("code"), t);
    const saved = await record.save((typed) => {
      // The form holds a missing description as "", which goes back to null here.
      const category = { ...typed, description: typed.description || null };
      const sent = edited
        ? service.taxes.updateCategory({ token, categoryId: edited.id, category })
        : service.taxes.createCategory({ token, category });
      // Caught inside the callback, so record.save already gets the refusal tied to the code
      // field.
      return sent.catch(refusalsAt({ TAX_CATEGORY_CODE_CONFLICT: "category-code" }));
    });
    // An updated category stays in the editor. After a creation edited remains null, so the next
    // save creates another one.
    if (edited) setEdited(saved);
    else await finishNew(saved);
    // Comes last so that the reloaded list includes the rates assigned by finishNew.
    await reload();
  }
  async function finishNew(saved: TaxCategory) {
    setOpenings(openings + 1);
    // With a category in rated, the ticks are that one's and must not go to the new category.
    if (rated) return;
    // Rates ticked before the first save had no category to belong to; only now is there an id to
    // assign them to.
    setRated(saved);
    ticks.reset();
    // Nothing ticked means no request; two ticked rates go out in one call.
    const { rateIds } = ticks.form;
    if (rateIds.length > 0)
      await service.taxes.assignRatesToCategory({ token, input: { categoryId: saved.id, rateIds } });
  }

  async function save() {
    // Only a stored category going from active to inactive needs the question. One created
    // inactive, or inactive already, is saved without it.
    const deactivates = edited && record.filled.active && !form.active;
    const question = {
      title: form.name,
      text: t("taxes.confirm.deactivateCategory"),
      confirmLabel: t("common.actions.deactivate"),
    };
    if (deactivates && !(await ask({ ...question, tone: "danger" }))) return;
    await saving.run(send, { done: t(edited ? "taxes.toasts.categoryUpdated" : "taxes.toasts.categoryCreated") });
  }

  // The selected row follows rated, not edited, so it names the category whose rates are shown
  // below. At first that is the first row, though the editor is empty.
  return (
    <Card
      flush
      aria-label={t("taxes.categories.title")}
      heading={t("taxes.categories.title")}
      description={t("taxes.categories.description")}
      actions={
        <Button variant="secondary" size="sm" icon={Plus} disabled={!can("taxes.create")} onClick={() => edit(null)}>
          {t("taxes.categories.add")}
        </Button>
      }
    >
      {categories.length === 0 ? (
        <EmptyState icon={Layers} title={t("taxes.categories.emptyTitle")}>
          {t("taxes.categories.emptyDescription")}
        </EmptyState>
      ) : (
        <Records>
          {categories.map((category) => (
            <CategoryRecord
              key={category.id}
              category={category}
              isSelected={category.id === rated?.id}
              isDefault={category.id === defaultCategoryId}
              onEdit={() => edit(category)}
              onPreview={() => onPreview(category.id)}
            />
          ))}
        </Records>
      )}
      <Editor
        openings={openings}
        of="categories"
        isStored={edited !== null}
        isSaving={saving.isBusy}
        name={field("name")}
        code={field("code")}
        onSave={save}
        onClear={() => edit(null)}
      >
        <TextAreaField
          className="double"
          label={t("taxes.categories.descriptionLabel")}
          placeholder={t("taxes.categories.descriptionPlaceholder")}
          rows={3}
          maxLength={300}
          {...field("description")}
        />
        <div className="field double">
          <FieldLabel label={t("taxes.categories.state")} />
          <Check
            label={t("taxes.categories.active")}
            checked={form.active}
            onCheck={(active) => setForm((now) => ({ ...now, active }))}
          />
          <small>{t("taxes.categories.stateDescription")}</small>
        </div>
      </Editor>
      <RateAssignment category={rated} rates={rates} ticks={ticks} reload={reload} />
    </Card>
  );
}

/** A category that was chosen, as it was loaded last; null for a new one. */
function useCategory(categories: readonly TaxCategory[], first: TaxCategory | null) {
  // first counts at the first render only; later values are ignored by useState.
  const [category, setCategory] = useState(first);
  const [loaded, setLoaded] = useState(categories);
  // Setting state while rendering makes React render again at once, so the old copy is not shown.
  // It ends because loaded then equals categories, which requires the caller to pass the same
  // array until a new load.
  if (loaded !== categories) {
    setLoaded(categories);
    // A category missing from the new list keeps its last copy, and null stays null because no id
    // equals undefined.
    setCategory(categories.find(({ id }) => id === category?.id) ?? category);
  }
  return [category, setCategory] as const;
}
