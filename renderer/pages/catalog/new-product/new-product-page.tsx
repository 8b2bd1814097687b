/*
 * Runs the page on which a product is put together and created, along with any variants. The
 * product form, the variants already added and the one still being typed are separate pieces of
 * state here, and together they make the draft. The cards edit that state through callbacks, the
 * summary mirrors it, and create turns the whole draft into one input for the service. Validation
 * problems, refused saves and loading errors share one failure, shown in the line above the cards.
 */
import { ArrowLeft, Plus } from "lucide-react";
import { useRef, useState } from "react";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import {
  Button,
  Card,
  Check,
  classNames,
  cssVariables,
  ErrorLine,
  Fact,
  Facts,
  FieldLabel,
  ImageField,
  PageHead,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { useStrayScan } from "../../../shell/scanner/use-stray-scan.ts";
import { service } from "../../../shell/service.ts";
import { loadProductChoices, noChoices } from "../product-form/product-choices.ts";
import { productRefusals } from "../product-form/product-refusals.ts";
import { useTaxCategories } from "../product-form/use-tax-categories.ts";
import { type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { VariantSaveInput } from "../records.ts";
import { GeneralCard } from "./general-card.tsx";
import styles from "./new-product.module.css";
import { emptyProductForm, isBegun, type NewProductForm, newProductInput, readNewVariant } from "./new-product.ts";
import { VariantsCard } from "./variants-card.tsx";

export function ProductCreatePage() {
  const { t } = useI18n();
  const token = useToken();
  // Without this right the active checkbox is disabled, so the product keeps the active value of
  // the empty form, which is true.
  const mayDisable = useAuth().can("products.disable");
  const goTo = useGoTo();
  const choices = useLatest(() => loadProductChoices(token), [token]);
  const taxes = useTaxCategories();
  // An error from loading the choices goes before one from the tax categories.
  const failure = useFailure(choices.error ?? taxes.error);
  const saving = useAction(failure);
  const [form, setForm] = useState(emptyProductForm);
  const [variants, setVariants] = useState<readonly VariantSaveInput[]>([]);
  // Null while no variant form is open. An open form holds the typed strings, which become a save
  // input only when the variant is added or the product is created.
  const [variant, setVariant] = useState<VariantForm | null>(null);
  const page = useRef<HTMLElement>(null);
  useFormFocus(page);
  // Built anew on each render, so the leave guard and create judge the same values.
  const draft = { form, variants, variant };
  // While it is being saved nothing is lost, and the save itself leaves the page.
  useLeaveGuard(isBegun(draft) && !saving.isBusy, unsavedChangesQuestion(t));

  // Whoever scans the article with the price still in hand means its barcode. A later scan may be of the next article.
  useStrayScan(
    (barcode) => {
      // An open variant form takes the scan, otherwise the product does. The condition below looks
      // at the same one of the two, so a barcode that is already filled in is not replaced.
      if (variant) setVariant({ ...variant, barcode });
      else setForm((now) => ({ ...now, barcode }));
    },
    (variant ?? form).barcode === "",
  );

  function addVariant() {
    if (!variant) return;
    try {
      // Reading comes before any state change because it throws, for instance on a missing name.
      // The form then stays open with what was typed, and the list is untouched.
      const added = readNewVariant(variant, t);
      failure.report(null);
      setVariants([...variants, added]);
      // Stock is counted per variant from here on, so a typed 9 becomes 0 in the form as well.
      // Removing the variants later enables the input again but does not bring the 9 back.
      setForm((now) => ({ ...now, stockQuantity: "0" }));
      setVariant(null);
    } catch (error) {
      failure.report(error);
    }
  }

  const create = () =>
    saving.run(
      async () => {
        // Checked inside the async callback, so that a validation error rejects the action just as
        // a refused save does, and nothing is sent.
        const product = newProductInput(draft, { taxes, t });
        // Variants in the list are shown as text and have no inputs on the page, hence a prefix of
        // null instead of a field name prefix.
        const listed = variants.map((added) => ({ ...added, prefix: null }));
        // Product, listed variants and open variant, each with the prefix its inputs use: empty
        // for the product and variantPrefix for the open form. Spreading a null variant adds
        // nothing, so with the form closed the last entry is only a prefix.
        const carriers = [{ ...form, prefix: "" }, ...listed, { ...variant, prefix: variantPrefix }];
        await service.products.save({ token, product }).catch(productRefusals(carriers));
        // Reached only when the awaited save did not end in an error, so a failed attempt leaves
        // the page and the draft as they are.
        goTo("/products");
      },
      { done: t("products.toasts.created"), failed: t("products.toasts.createError") },
    );

  // One object for all cards that edit the product, so they share the same form and report to the
  // same failure.
  const formProps = { form, setForm, failure };
  return (
    <main ref={page} className="page">
      <PageHead
        eyebrow={t("products.create.eyebrow")}
        title={t("products.create.title")}
        description={t("products.create.description")}
      >
        <Button type="button" variant="ghost" icon={ArrowLeft} onClick={() => goTo("/products")}>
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

/** A summary that follows the form while it is typed. */
function NewProductSummary({ form, variantCount }: { form: NewProductForm; variantCount: number }) {
  // Works on the typed strings, before any validation. An emptied stock shows as 0, and with at
  // least one variant a text takes the place of the number.
  const { t } = useI18n();
  return (
    <Card as="aside">
      <h2 className="cut">{form.name || t("products.create.title")}</h2>
      <p className={classNames("small soft", styles.description)}>
        {form.description || t("products.create.noDescription")}
      </p>
      <Facts across={2}>
        <Fact label="SKU">{form.sku || "-"}</Fact>
        <Fact label={t("products.fields.barcode")}>{form.barcode || "-"}</Fact>
        <Fact label={t("products.fields.initialStock")}>
          {variantCount > 0 ? t("products.create.managedByVariants") : form.stockQuantity || "0"}
        </Fact>
        <Fact label={t("products.detail.tabs.variants")}>{variantCount}</Fact>
      </Facts>
    </Card>
  );
}

/** The optional description and image. */
function DescriptionCard(formProps: FormProps<NewProductForm>) {
  const { t } = useI18n();
  const { form, setForm } = formProps;
  // The updater form matters because an image may arrive after other fields have changed. Without
  // an argument the image is cleared.
  const setImage = (imageData?: string) => setForm((now) => ({ ...now, imageData }));
  return (
    <Card>
      <div className="form-grid">
        <TextAreaField
          label={t("products.fields.description")}
          rows={3}
          maxLength={productTextLimits.description}
          placeholder={t("products.create.descriptionPlaceholder")}
          {...textFields(formProps)("description")}
        />
        <div className="field">
          <FieldLabel label={t("products.create.optionalImage")} />
          <ImageField
            chooseLabel={t("products.actions.chooseImage")}
            removeLabel={t("products.actions.removeImage")}
            hint={form.imageData ? undefined : t("products.create.noImage")}
            accept="image/*"
            image={form.imageData}
            onImage={setImage}
            onRemove={() => setImage()}
          />
          <small>{t("products.create.optionalImageHelp")}</small>
        </div>
      </div>
    </Card>
  );
}
