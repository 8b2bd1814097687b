import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { SelectField } from "../../../shell/kit/index.ts";
import { NO_TAX_TREATMENT } from "./tax-treatment.ts";
import type { TaxCategories } from "./use-tax-categories.ts";

interface TaxTreatmentSelectProps {
  taxes: TaxCategories;
  name: string;
  value: string;
  invalid: boolean;
  onText: (treatment: string) => void;
  className?: string;
}

export function TaxTreatmentSelect({ taxes, onText, ...rest }: TaxTreatmentSelectProps) {
  const { t } = useI18n();
  return (
    <SelectField
      {...rest}
      label={t("products.fields.taxTreatment")}
      required={taxes.isEnabled}
      disabled={taxes.state !== "ready"}
      onValue={onText}
    >
      <option value="" disabled>
        {t(placeholder(taxes))}
      </option>
      <option value={NO_TAX_TREATMENT}>{t("products.options.noTax")}</option>
      {taxes.options.map(({ id, name, active, isDefault }) => (
        <option key={id} value={id} disabled={!active}>
          {[name, isDefault && t("products.options.default"), !active && t("products.options.inactive")]
            .filter(Boolean)
            .join(" · ")}
        </option>
      ))}
    </SelectField>
  );
}

function placeholder({ state, isEnabled }: TaxCategories): LabelKey {
  if (state === "loading") return "products.options.taxCategoriesLoading";
  if (state === "unavailable") return "products.options.taxCategoriesUnavailable";
  return isEnabled ? "products.options.chooseTaxTreatment" : "products.options.taxesDisabledOptional";
}
