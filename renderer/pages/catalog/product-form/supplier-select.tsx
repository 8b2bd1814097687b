/*
 * Lets the user pick a product's supplier from the list it is given, or none. When the product's
 * current supplier isn't in that list, it is added as an extra option so that the select can still
 * show it.
 */
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import type { FormFieldProps } from "../../../shell/form-fields.ts";
import { NamedOptions, SelectField } from "../../../shell/kit/index.ts";
import type { ProductDetail, SupplierDetail } from "../records.ts";

interface SupplierSelectProps extends FormFieldProps {
  suppliers: readonly SupplierDetail[];
  /** The product whose supplier stays in the list, even when it is inactive or hidden from this user. */
  product?: ProductDetail;
  className?: string;
}

export function SupplierSelect({ suppliers, product, ...rest }: SupplierSelectProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // An empty list, as for a user who may not read suppliers, makes this false for every value.
  const isListed = suppliers.some(({ id }) => id === rest.value);
  // Only the product's own stored supplier gets the extra option, since its name is known from the
  // product alone. The option is marked inactive only for users who may read suppliers; for
  // others, absence from the list proves nothing.
  const isOwn = rest.value !== "" && rest.value === product?.supplierId && product.supplierName !== null;
  return (
    <SelectField
      {...rest}
      label={t("products.fields.supplier")}
      hint={can("suppliers.read") ? undefined : t("purchases.supplier.notAllowed")}
    >
      <option value="">{t("products.options.none")}</option>
      {isOwn && !isListed && (
        <option value={rest.value}>
          {product.supplierName}
          {can("suppliers.read") && ` · ${t("products.options.inactive")}`}
        </option>
      )}
      <NamedOptions of={suppliers} />
    </SelectField>
  );
}
