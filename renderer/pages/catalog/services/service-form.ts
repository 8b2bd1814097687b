// The form of a service: what it starts with, and what it sends.

import { imageTypes, maxImageBytes } from "../../../../shared/catalog/image-limits.ts";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { PayloadOf } from "../../../shell/service.ts";
import { readAmount, requireNumber } from "../../../shell/typed-numbers.ts";
import { largestNumber } from "../product-form/form-reader.ts";
import { assertTaxTreatment, productTaxFieldsFromTreatment } from "../product-form/tax-treatment.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import type { ProductDetail } from "../records.ts";

export const unassignedSection = "__UNASSIGNED__";

export interface ServiceForm {
  name: string;
  description: string;
  price: string;
  active: boolean;
  taxTreatment: string;
  /** Empty while none is chosen, which is saved like `unassignedSection`. */
  sectionId: string;
  /** Absent keeps the image, null removes it, a data URL replaces it. */
  imageData?: string | null;
}

/** The tax treatment follows when the tax categories have arrived. */
export const emptyForm: ServiceForm = {
  name: "",
  description: "",
  price: "",
  active: true,
  taxTreatment: "",
  sectionId: "",
};

export const serviceForm = (service: ProductDetail): ServiceForm => ({
  ...emptyForm,
  name: service.name,
  description: service.description ?? "",
  price: decimalFromCents(service.salePriceCents),
  active: service.active,
  sectionId: service.categoryId ?? unassignedSection,
});

type StoredService = Pick<ProductDetail, "id" | "sku" | "barcode" | "taxable" | "taxCategoryId">;

/** Stops at the first field that is wrong. `stored` is null for a new service. */
export function readServiceForm(
  form: ServiceForm,
  stored: StoredService | null,
  taxes: Pick<TaxCategories, "options" | "isEnabled">,
  t: Translate,
): PayloadOf<"services:save">["service"] {
  const name = form.name.trim();
  if (name === "") throw new FieldError("name", t("services.nameRequired"));
  const price = readAmount(form.price, { max: largestNumber, invalid: t("services.invalidPrice") });
  const salePriceCents = requireNumber("price", price);
  assertTaxTreatment(form.taxTreatment, taxes, t);
  return {
    id: stored?.id,
    name,
    description: form.description.trim() || null,
    salePriceCents,
    active: form.active,
    imageData: form.imageData,
    sectionId: form.sectionId === "" || form.sectionId === unassignedSection ? null : form.sectionId,
    // A save without its codes would erase them, and the till scans them.
    sku: stored?.sku ?? undefined,
    barcode: stored?.barcode ?? undefined,
    ...productTaxFieldsFromTreatment(taxes.isEnabled ? form.taxTreatment : "", stored ?? undefined),
  };
}

export function imageFault({ type, size }: Pick<File, "type" | "size">): LabelKey | null {
  if (!imageTypes.some((one) => one === type)) return "services.imageInvalid";
  return size > maxImageBytes ? "services.imageTooLarge" : null;
}
