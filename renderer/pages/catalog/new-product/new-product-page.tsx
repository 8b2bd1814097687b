import { ArrowLeft, Plus } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Button, Check, cssVariables, ErrorLine, PageHead } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { loadProductChoices, noChoices } from "../product-form/product-choices.ts";
import { productRefusals } from "../product-form/product-refusals.ts";
import { useTaxCategories } from "../product-form/use-tax-categories.ts";
import { type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { VariantSaveInput } from "../records.ts";
import { DescriptionCard } from "./description-card.tsx";
import { GeneralCard } from "./general-card.tsx";
import { emptyProductForm, newProductInput, readNewVariant } from "./new-product.ts";
import { NewProductSummary } from "./new-product-summary.tsx";
import { VariantsCard } from "./variants-card.tsx";

export function ProductCreatePage() {
  const { t } = useI18n();
  const token = useToken();
  const mayDisable = useAuth().can("products.disable");
  const goTo = useGoTo();
  const choices = useLatest(() => loadProductChoices(token), [token]);
  const taxes = useTaxCategories();
  const failure = useFailure(choices.error ?? taxes.error);
  const saving = useAction(failure);
  const [form, setForm] = useState(emptyProductForm);
  const [variants, setVariants] = useState<readonly VariantSaveInput[]>([]);
  const [variant, setVariant] = useState<VariantForm | null>(null);

  function addVariant() {
    if (!variant) return;
    try {
      const added = readNewVariant(variant, t);
      failure.report(null);
      setVariants([...variants, added]);
      setForm((now) => ({ ...now, stockQuantity: "0" }));
      setVariant(null);
    } catch (error) {
      failure.report(error);
    }
  }

  const create = () =>
    saving.run(
      async () => {
        const product = newProductInput({ form, variants, variant }, { taxes, t });
        const listed = variants.map((added) => ({ ...added, prefix: null }));
        const carriers = [{ ...form, prefix: "" }, ...listed, { ...variant, prefix: variantPrefix }];
        await service.products.save({ token, product }).catch(productRefusals(carriers));
        goTo("/products");
      },
      { done: t("products.toasts.created"), failed: t("products.toasts.createError") },
    );

  const formProps = { form, setForm, failure };
  return (
    <main className="page">
      <PageHead
        eyebrow={t("products.create.eyebrow")}
        title={t("products.create.title")}
        description={t("products.create.description")}
      >
        <Button type="button" variant="secondary" icon={ArrowLeft} onClick={() => goTo("/products")}>
          {t("products.create.back")}
        </Button>
      </PageHead>
      <ErrorLine>{failure.text}</ErrorLine>
      <div className="with-aside" style={cssVariables({ aside: "320px" })}>
        <div className="stack">
          <GeneralCard
            {...formProps}
            choices={choices.data ?? noChoices}
            taxes={taxes}
            hasVariants={variants.length > 0}
          />
          <VariantsCard
            variants={variants}
            onRemove={(removed) => setVariants(variants.filter((other) => other !== removed))}
            variant={variant}
            setVariant={setVariant}
            onAdd={addVariant}
            failure={failure}
          />
          <DescriptionCard {...formProps} />
        </div>
        <NewProductSummary form={form} variantCount={variants.length} />
      </div>
      <footer className="action-bar">
        <span className="small soft">{t("products.create.status")}</span>
        <Check
          label={t("products.create.activeProduct")}
          checked={form.active}
          disabled={!mayDisable}
          onCheck={(active) => setForm((now) => ({ ...now, active }))}
        />
        <Button type="button" icon={Plus} loading={saving.isBusy} className="push" onClick={create}>
          {t("products.actions.create")}
        </Button>
      </footer>
    </main>
  );
}
