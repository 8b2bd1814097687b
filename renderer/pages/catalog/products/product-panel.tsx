import { Plus } from "lucide-react";
import { memo, useId, useState } from "react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { FieldError } from "../../../shell/errors.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { Button, Card, ScrollArea, Tabs } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { ProductChoices } from "../product-form/product-choices.ts";
import { productToForm } from "../product-form/product-form.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import { emptyVariantForm } from "../product-form/variant-form.ts";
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
  /** Null while they are asked for. */
  movements: readonly StockMovement[] | null;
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
  const notify = useToast();
  const formId = useId();
  const [isSaving, whileSaving] = useBusy();
  const [form, setForm] = useState(() => productToForm(product, taxes.options, taxes.isEnabled));
  const [variant, setVariant] = useState(emptyVariantForm);
  const draft = { product, form, variant };
  const rules = { taxes, seesCost, t };

  const save = (read: () => ProductSaveInput, onDone: () => void, doneKey: LabelKey, failedKey: LabelKey) =>
    whileSaving(async () => {
      failure.report(null);
      try {
        onSaved(await service.products.save({ token, product: read() }));
        onDone();
        notify(t(doneKey), "good");
      } catch (error) {
        failure.report(error);
        if (!(error instanceof FieldError)) return notify(t(failedKey), "bad");
        if (error.field === "taxTreatment") onTab("info");
      }
    });

  // The forms keep what was typed, also what was typed while the save was on its way.
  const saveInformation = () =>
    save(
      () => changedProduct(draft, rules),
      () => setForm((now) => (now.imageData === form.imageData ? { ...now, imageData: undefined } : now)),
      "products.toasts.saved",
      "products.toasts.saveError",
    );
  const addVariant = () =>
    save(
      () => productWithVariant(draft, rules),
      () => {
        setVariant((now) => (now === variant ? emptyVariantForm : now));
        onVariantAdded();
      },
      "products.toasts.variantAdded",
      "products.toasts.variantSaveError",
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
          <Button form={formId} fullWidth loading={isSaving} icon={tab === "variants" ? Plus : undefined}>
            {t(tab === "variants" ? "products.actions.addVariant" : "products.actions.saveInformation")}
          </Button>
        </footer>
      )}
    </Card>
  );
});
