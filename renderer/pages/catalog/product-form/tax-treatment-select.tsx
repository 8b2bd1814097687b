/*
 * Shows the tax treatment of a product or service as one select: a placeholder, no tax, then the
 * tax categories. The value comes from the form and the options from `TaxCategories`, whose state
 * also decides whether the select can be used and what its placeholder says.
 */
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import type { FormFieldProps } from "../../../shell/form-fields.ts";
import { SelectField } from "../../../shell/kit/index.ts";
import { NO_TAX_TREATMENT } from "./tax-treatment.ts";
import type { TaxCategories } from "./use-tax-categories.ts";

interface TaxTreatmentSelectProps extends FormFieldProps {
  taxes: TaxCategories;
  /** For a stored product, whose tax category may have been deactivated. */
  showsInactive?: boolean;
  className?: string;
}

export function TaxTreatmentSelect({ taxes, value, showsInactive, ...rest }: TaxTreatmentSelectProps) {
  const { t } = useI18n();
  // Inactive categories are dropped unless `showsInactive` is set. Even then their options are
  // disabled: a stored one can be displayed but not picked anew.
  const options = taxes.options.filter(({ active }) => active || showsInactive);
  // While its category is not known, a select would show the first treatment that it offers.
  const isKnown = value === NO_TAX_TREATMENT || options.some(({ id }) => id === value);
  // An unknown value is replaced by "" for display only; the form keeps its own value. The ""
  // option is disabled, so a user can't go back to it after choosing.
  return (
    <SelectField
      {...rest}
      label={t("products.fields.taxTreatment")}
      required={taxes.isEnabled}
      disabled={taxes.state !== "ready"}
      value={isKnown ? value : ""}
    >
      <option value="" disabled>
        {t(placeholder(taxes))}
      </option>
      <option value={NO_TAX_TREATMENT}>{t("products.options.noTax")}</option>
      {options.map(({ id, name, active, isDefault }) => (
        <option key={id} value={id} disabled={!active}>
          {[name, isDefault && t("products.options.default"), !active && t("products.options.inactive")]
            .filter(Boolean)
            .join(" · ")}
        </option>
      ))}
    </SelectField>
  );
}

/**
 * The load state is tested before `isEnabled`, because without a loaded list there is nothing to
 * choose from whether taxes are on or off.
 */
function placeholder({ state, isEnabled }: TaxCategories): LabelKey {
  if (state === "loading") return "products.options.taxCategoriesLoading";
  if (state === "unavailable") return "products.options.taxCategoriesUnavailable";
  return isEnabled ? "products.options.chooseTaxTreatment" : "products.options.taxesDisabledOptional";
}
