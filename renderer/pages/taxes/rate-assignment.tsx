/*
 * Lets the user tick which tax rates a category applies and saves that choice apart from the
 * category's other fields. The ticks live in a record form owned by the parent, and this section
 * only edits and submits them. Saving sends the whole list of ids, then reloads the taxes so that
 * the page shows the stored links. While no stored category is open, rates can be ticked but not
 * saved from here.
 */
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { percentFromBps } from "../../shell/format.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { RecordForm } from "../../shell/hooks/use-record-form.ts";
import { Button, Check, EmptyState, Section, submitOnly } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import type { EditingProps } from "./editor.tsx";
import { rateLabel, type TaxCategory, type TaxRate } from "./records.ts";

/** The rates that a category applies, in the order in which they were ticked. */
export const categoryToTicks = (category: TaxCategory | null) => ({
  rateIds: category?.rates.map(({ id }) => id) ?? [],
});

interface RateAssignmentProps extends Pick<EditingProps, "reload"> {
  /** Null for a new one, which is created together with its rates. */
  category: TaxCategory | null;
  rates: readonly TaxRate[];
  /**
   * Held by the parent so that the ticks are also at hand when a new category is created.
   */
  ticks: RecordForm<TaxCategory | null, ReturnType<typeof categoryToTicks>>;
}

/** Chooses the rates that the category in the form applies. */
export function RateAssignment({ category, rates, ticks, reload }: RateAssignmentProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  // Uses the same failure as the ticks form, so errors from either end up in one place.
  const saving = useAction(ticks.failure);

  // Takes the id as an argument because the category may be null; the submit handler calls this
  // only when there is one.
  const save = (categoryId: string) =>
    saving.run(
      async () => {
        // Sends the full list and not just the changes. It is awaited before the reload, which
        // would otherwise be able to fetch the old links.
        await ticks.save(({ rateIds }) =>
          service.taxes.assignRatesToCategory({ token, input: { categoryId, rateIds } }),
        );
        await reload();
      },
      { done: t("taxes.toasts.assignmentsSaved") },
    );

  // Keeps the order of ticking: from a and b, ticking c gives a, b, c. Unticking a and ticking it
  // again gives b, c, a.
  const tick = (id: string, isTicked: boolean) =>
    ticks.setForm(({ rateIds }) => ({
      rateIds: isTicked ? [...rateIds, id] : rateIds.filter((other) => other !== id),
    }));

  const title = t("taxes.rates.linkedTitle", { category: category?.name ?? t("taxes.categories.newTitle") });
  // Describes the stored links and not the current ticks, so it changes only after a save and
  // reload. An empty list joins to an empty string, which is why the fallback uses || and not ??.
  const summary = category?.rates.map(rateLabel).join(" + ") || t("taxes.rates.none");
  return (
    <Section heading={title} description={t("taxes.rates.linkedDescription", { summary })}>
      <form className="stack" aria-label={title} onSubmit={submitOnly(() => category && save(category.id))}>
        {rates.length === 0 ? (
          <EmptyState title={t("taxes.rates.noneAvailableTitle")}>
            {t("taxes.rates.noneAvailableDescription")}
          </EmptyState>
        ) : (
          <div className="form-grid two">
            {rates.map(({ id, name, code, rateBps, active }) => (
              <Check
                key={id}
                label={name}
                hint={[percentFromBps(rateBps), code, !active && t("taxes.rates.inactive")].filter(Boolean).join(" · ")}
                disabled={!can("taxes.update")}
                checked={ticks.form.rateIds.includes(id)}
                onCheck={(checked) => tick(id, checked)}
              />
            ))}
          </div>
        )}
        <Button className="push" disabled={!category || !can("taxes.update")} loading={saving.isBusy}>
          {t("taxes.rates.saveLinked")}
        </Button>
      </form>
    </Section>
  );
}
