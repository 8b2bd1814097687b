import { Plus } from "lucide-react";
import { memo, useId, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { wrongFieldOf } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { Button, Card, ScrollArea, Tabs } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { ProductChoices } from "../product-form/product-choices.ts";
import { productToForm } from "../product-form/product-form.ts";
import { productRefusals } from "../product-form/product-refusals.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import { emptyVariantForm, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductDetail, ProductSaveInput, StockMovement } from "../records.ts";
import { InformationForm } from "./information-form.tsx";
import { changedProduct, productWithVariant } from "./product-changes.ts";
import { ProductHistory } from "./product-history.tsx";
import { ProductSummary } from "./product-summary.tsx";
import { AddVariantForm, VariantList } from "./product-variants.tsx";

export type ProductTab = "info" | "variants" | "history";

interface ProductPanelProps {
  product: ProductDetail;
  choices: ProductChoices;
  taxes: TaxCategories;
  /** Null while they are loading. */
  movements: readonly StockMovement[] | "forbidden" | null;
  tab: ProductTab;
  onTab: (tab: ProductTab) => void;
  failure: Failure;
  onSaved: (product: ProductDetail) => void;
  onVariantAdded: () => void;
}

/** One product and its forms, which are filled once: another product needs a panel of its own, by its `key`. */
export const ProductPanel = memo(function ProductPanel(props: ProductPanelProps) {
  const { product, choices, taxes, movements, tab, onTab, failure, onSaved, onVariantAdded } = props;
  const { t } = useI18n();
  const token = useToken();
  const seesCost = useAuth().can("products.cost.view");
  const formId = useId();
  const saving = useAction(failure);
  const [form, setForm] = useState(() => productToForm(product, taxes.options, taxes.isEnabled));
  const [variant, setVariant] = useState(emptyVariantForm);
  const draft = { product, form, variant };
  const rules = { taxes, seesCost, t };

  async function save(changed: ProductSaveInput, newVariant?: VariantForm) {
    const newCode = (code: "sku" | "barcode") => (form[code].trim() === product[code] ? null : form[code]);
    const own = { prefix: "", sku: newCode("sku"), barcode: newCode("barcode") };
    const refusals = productRefusals([own, { ...newVariant, prefix: variantPrefix }]);
    onSaved(await service.products.save({ token, product: changed }).catch(refusals));
  }
  // A variant is saved together with the product, whose fields stand on the other tab.
  function showWrongField(error: unknown) {
    if (wrongFieldOf(error)?.startsWith(variantPrefix) === false) onTab("info");
  }

  // The forms keep what was typed, also what was typed while the save was on its way.
  const saveInformation = () =>
    saving.run(
      async () => {
        await save(changedProduct(draft, rules));
        setForm((now) => (now.imageData === form.imageData ? { ...now, imageData: undefined } : now));
      },
      { done: t("products.toasts.saved"), failed: t("products.toasts.saveError") },
    );
  const addVariant = () =>
    saving.run(
      async () => {
        await save(productWithVariant(draft, rules), variant);
        setVariant((now) => (now === variant ? emptyVariantForm : now));
        onVariantAdded();
      },
      {
        done: t("products.toasts.variantAdded"),
        failed: t("products.toasts.variantSaveError"),
        onFailure: showWrongField,
      },
    );

  return (
    <Card className="detail">
      <ScrollArea shown={tab}>
        <ProductSummary product={product} taxCategories={taxes.options} chosenImage={form.imageData} />
        <Tabs
          label={product.name}
          choices={[
            { value: "info", label: t("products.detail.tabs.information") },
            { value: "variants", label: t("products.detail.tabs.variants") },
            { value: "history", label: t("products.detail.tabs.history") },
          ]}
          value={tab}
          onValue={onTab}
        />
        {tab === "info" && (
          <InformationForm
            id={formId}
            product={product}
            choices={choices}
            taxes={taxes}
            form={form}
            setForm={setForm}
            failure={failure}
            onSubmit={saveInformation}
          />
        )}
        {tab === "variants" && (
          <>
            <VariantList product={product} />
            <AddVariantForm
              id={formId}
              product={product}
              form={variant}
              setForm={setVariant}
              failure={failure}
              onSubmit={addVariant}
            />
          </>
        )}
        {tab === "history" && <ProductHistory movements={movements} />}
      </ScrollArea>
      {tab !== "history" && (
        <footer>
          <Button form={formId} fullWidth loading={saving.isBusy} icon={tab === "variants" ? Plus : undefined}>
            {t(tab === "variants" ? "products.actions.addVariant" : "products.actions.saveInformation")}
          </Button>
        </footer>
      )}
    </Card>
  );
});
