/*
 * Loads the tax settings, rates and categories and lays out the page around them. Until there is
 * data, a placeholder tells loading from failure; afterwards the inner component takes over and
 * holds the shared state. One settings form feeds the summary, the settings card, the categories
 * and the preview, and one failure serves all the editors. Changes to rates and categories come
 * back through a reload, whereas saved settings are put straight into the loaded data.
 */
import { BookOpen, ReceiptText } from "lucide-react";
import { useRef, useState } from "react";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { type Latest, useLatest } from "../../shell/hooks/use-latest.ts";
import { Button, Card, EmptyState, ErrorLine, PageHead } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { CategoriesCard } from "./categories-card.tsx";
import { TaxPreviewPanel } from "./preview-panel.tsx";
import { RatesCard } from "./rates-card.tsx";
import { isActive, readTaxSettings } from "./records.ts";
import { SettingsCard } from "./settings-card.tsx";
import { TaxSetupGuide } from "./setup-guide.tsx";
import { TaxSummary } from "./tax-summary.tsx";
import { useSettingsForm } from "./use-settings-form.ts";

/**
 * The three requests run side by side, and a failure of one fails the whole load, so the page
 * never has to draw with a part missing.
 */
async function loadTaxes(token: string) {
  const [settings, rates, categories] = await Promise.all([
    readTaxSettings(token),
    service.taxes.listRates({ token }),
    service.taxes.listCategories({ token }),
  ]);
  return { settings, rates, categories };
}
type Taxes = Awaited<ReturnType<typeof loadTaxes>>;

export function TaxesPage() {
  const { t } = useI18n();
  const token = useToken();
  const loaded = useLatest(() => loadTaxes(token), [token], { forgets: true });
  // Data goes before the error: if a later reload fails while the data is kept, the page stays and
  // shows the error in its own line.
  if (loaded.data) return <LoadedTaxes taxes={loaded.data} loaded={loaded} />;
  return (
    <main className="page">
      <PageHead
        eyebrow={t("taxes.page.eyebrow")}
        title={t("taxes.page.title")}
        description={t("taxes.page.shortDescription")}
      />
      <Card>
        <EmptyState
          icon={ReceiptText}
          title={t(loaded.isLoading ? "taxes.page.loading" : "taxes.page.unavailableTitle")}
        >
          {!loaded.isLoading && t("taxes.page.unavailableDescription")}
        </EmptyState>
      </Card>
    </main>
  );
}

/**
 * Separate from the page component so that its hooks can count on loaded data.
 */
function LoadedTaxes({ taxes, loaded }: { taxes: Taxes; loaded: Latest<Taxes> }) {
  const { t } = useI18n();
  const { rates, categories } = taxes;
  const failure = useFailure(loaded.error);
  const settings = useSettingsForm(
    taxes,
    {
      // Replaces the settings only; rates and categories stay as they are, without another
      // request.
      onSaved: (next) => loaded.patchData((now) => ({ ...now, settings: next })),
      // A refusal can mean that the lists here are out of date, so everything is loaded again.
      onRefused: () => void loaded.reload(),
    },
    failure,
  );
  const [previewCategoryId, setPreviewCategoryId] = usePreviewCategoryId(taxes);
  const guide = useRef<HTMLElement>(null);
  // Handed to both cards, so their errors share the one line at the top and either can refresh the
  // lists.
  const editing = { failure, reload: loaded.reload };
  return (
    <main className="page">
      <PageHead
        eyebrow={t("taxes.page.eyebrow")}
        title={t("taxes.page.title")}
        description={t("taxes.page.description")}
      >
        <Button
          variant="secondary"
          icon={BookOpen}
          onClick={() => guide.current?.scrollIntoView({ behavior: "smooth", block: "start" })}
        >
          {t("taxes.page.quickGuide")}
        </Button>
      </PageHead>
      <ErrorLine>{failure.text}</ErrorLine>
      <TaxSummary form={settings.form} rates={rates} categories={categories} />
      <div className="with-aside">
        <div className="stack">
          <SettingsCard settings={settings} categories={categories} />
          <RatesCard rates={rates} {...editing} />
          <CategoriesCard
            categories={categories}
            rates={rates}
            defaultCategoryId={settings.form.defaultTaxCategoryId}
            onPreview={setPreviewCategoryId}
            {...editing}
          />
        </div>
        <aside className="stack">
          <TaxPreviewPanel
            mode={settings.form.mode}
            categories={categories}
            categoryId={previewCategoryId}
            onCategory={setPreviewCategoryId}
          />
          <TaxSetupGuide ref={guide} />
        </aside>
      </div>
    </main>
  );
}

/** At first the shop's default category, or else the first. None while the chosen one is inactive. */
function usePreviewCategoryId({ categories, settings }: Taxes) {
  // Null means that nothing was chosen yet, while an empty string is the user's choice of no
  // category. Only null lets a first category be filled in.
  const [chosenId, choose] = useState<string | null>(null);
  const ids = categories.filter(isActive).map(({ id }) => id);
  // With a and b active, a default of b gives b. A default that is missing or inactive gives a,
  // and without active categories the result is undefined.
  const firstId = ids.find((id) => id === settings.defaultTaxCategoryId) ?? ids[0];
  // Sets state while rendering, which React allows because the condition ends it: once an id is
  // chosen, it is no longer null. Without active categories the choice stays open until there is
  // one.
  if (chosenId === null && firstId) choose(firstId);
  // The chosen id is kept while its category is inactive and only reported as empty, so it applies
  // again once the category is active.
  return [ids.find((id) => id === chosenId) ?? "", choose] as const;
}
