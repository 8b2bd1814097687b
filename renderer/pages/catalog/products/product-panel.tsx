/*
 * Shows one product with its summary and three tabs, and saves it from either the information form
 * or the new variant form. Both forms go through `save`, which builds the input from the stored
 * product and the typed values, sends it and hands the result to `onStored`. The typed variant and
 * the product's form are held here, so they outlive a change of tab. One footer button serves both
 * forms, and unsaved edits in either one guard against leaving and are reported through
 * `onEdited`.
 */
import { Plus } from "lucide-react";
import { memo, type Ref, useEffect, useId, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { wrongFieldOf } from "../../../shell/errors.ts";
import { hasEdits } from "../../../shell/form-edits.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import { Button, Card, ScrollArea, Tabs } from "../../../shell/kit/index.ts";
import { goToSearch } from "../../../shell/search-focus.ts";
import { service } from "../../../shell/service.ts";
import type { ProductChoices } from "../product-form/product-choices.ts";
import { productToForm } from "../product-form/product-form.ts";
import { productRefusals } from "../product-form/product-refusals.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import { emptyVariantForm, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductDetail } from "../records.ts";
import { InformationForm } from "./information-form.tsx";
import { changedProduct, productWithVariant } from "./product-changes.ts";
import { type Movements, ProductHistory } from "./product-history.tsx";
import { ProductSummary } from "./product-summary.tsx";
import { AddVariantForm, type AddVariantHandle, VariantList } from "./product-variants.tsx";

export type ProductTab = "info" | "variants" | "history";

interface ProductPanelProps {
  product: ProductDetail;
  choices: ProductChoices;
  taxes: TaxCategories;
  movements: Movements;
  tab: ProductTab;
  onTab: (tab: ProductTab) => void;
  failure: Failure;
  /** With the product as it has just been read or saved. */
  onStored: (product: ProductDetail) => void;
  /** Whether it has unsaved changes. */
  onEdited: (isEdited: boolean) => void;
  /**
   * Filled only while the variants tab is open and the user may add variants, as the form is not
   * mounted otherwise.
   */
  newVariant: Ref<AddVariantHandle>;
  onVariantAdded: () => void;
}

/** One product and its forms. Another product needs a panel of its own, by its `key`. */
export const ProductPanel = memo(function ProductPanel(props: ProductPanelProps) {
  const { product, choices, taxes, movements, tab, onTab, failure, onStored, onEdited, newVariant, onVariantAdded } =
    props;
  const { t } = useI18n();
  const token = useToken();
  const { can } = useAuth();
  // Also decides whether a save contains the purchase price at all.
  const seesCost = can("products.cost.view");
  const mayAddVariant = can("variants.create");
  // Both forms take this id, which works because only one is mounted at a time. The footer button
  // stands outside them and submits whichever form carries it.
  const formId = useId();
  // Shared by both saves, so the button shows as busy for either of them.
  const saving = useAction(failure);
  const [variant, setVariant] = useState(emptyVariantForm);
  const record = useRecordForm({
    stored: product,
    toForm: (stored) => productToForm(stored, taxes.options, taxes.isEnabled),
    basis: taxes,
    async read(id) {
      // A fresh read is also passed up, so that the page and this form work from the same stored
      // product.
      const stored = await service.products.get({ token, id });
      onStored(stored);
      return stored;
    },
    failure,
    amounts: ["salePrice", "purchasePrice"],
  });
  const { form, setForm } = record;
  const rules = { taxes, seesCost, t };
  // A chosen image is unsaved as long as the form has it: the stored one is not in the form.
  const isEdited = hasEdits({ ...record.filled, imageData: undefined }, form) || hasEdits(emptyVariantForm, variant);
  useLeaveGuard(isEdited, unsavedChangesQuestion(t));
  // The cleanup withdraws the report when the panel goes away. Otherwise the parent would still
  // count edits of a product that is no longer open. `onEdited` should keep its identity between
  // renders, or the effect runs each time.
  useEffect(() => {
    onEdited(isEdited);
    return () => onEdited(false);
  }, [isEdited, onEdited]);

  // `read` chooses what is sent. `newVariant` is given only when a variant is added, so an unsent
  // variant's codes play no part in explaining a refusal.
  async function save(read: typeof changedProduct, newVariant?: VariantForm) {
    const saved = await record.save((typed, stored) => {
      // Throws on a wrong field, before any request is made.
      const changed = read({ product: stored, form: typed, variant }, rules);
      // Only a code that was changed can be the cause of a refusal. With "SAN" stored, typing "SAN
      // " gives null, while "SAN2" is passed on.
      const newCode = (code: "sku" | "barcode") => (typed[code].trim() === stored[code] ? null : typed[code]);
      const own = { prefix: "", sku: newCode("sku"), barcode: newCode("barcode") };
      const refusals = productRefusals([own, { ...newVariant, prefix: variantPrefix }]);
      return service.products.save({ token, product: changed }).catch(refusals);
    });
    // Reached only after a successful save; a failure leaves the parent's product as it was.
    onStored(saved);
  }
  // A variant is saved together with the product, whose fields stand on the other tab.
  function showWrongField(error: unknown) {
    // A wrong "salePrice" opens the information tab, while a field with the variant prefix stays
    // here. An error that names no field gives undefined, which is not false, so the tab stays as
    // well.
    if (wrongFieldOf(error)?.startsWith(variantPrefix) === false) onTab("info");
  }

  // What was typed while the save was on its way stays.
  function saveInformation() {
    goToSearch();
    return saving.run(
      async () => {
        await save(changedProduct);
        // `form` is the one from the moment of submitting. The image is dropped once it is stored,
        // but a different one chosen during the save is kept for the next.
        setForm((now) => (now.imageData === form.imageData ? { ...now, imageData: undefined } : now));
      },
      { done: t("products.toasts.saved"), failed: t("products.toasts.saveError") },
    );
  }
  const addVariant = () =>
    saving.run(
      async () => {
        await save(productWithVariant, variant);
        // Compared by identity: typing replaces the object, so a variant edited during the save is
        // not emptied.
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
            { value: "variants", label: t("products.detail.tabs.variants"), disabled: !can("variants.read") },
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
            {...record}
            onSubmit={saveInformation}
          />
        )}
        {tab === "variants" && (
          <>
            <VariantList product={product} />
            {mayAddVariant && (
              <AddVariantForm
                ref={newVariant}
                id={formId}
                product={product}
                form={variant}
                setForm={setVariant}
                failure={failure}
                onSubmit={addVariant}
              />
            )}
          </>
        )}
        {tab === "history" && <ProductHistory movements={movements} />}
      </ScrollArea>
      {(tab === "info" || (tab === "variants" && mayAddVariant)) && (
        <footer>
          <Button
            form={formId}
            fullWidth
            disabled={!can("products.update")}
            loading={saving.isBusy}
            icon={tab === "variants" ? Plus : undefined}
          >
            {t(tab === "variants" ? "products.actions.addVariant" : "products.actions.saveInformation")}
          </Button>
        </footer>
      )}
    </Card>
  );
});
