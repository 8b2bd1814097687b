// What the product form sends.
import { z } from "zod";
import { productTextLimits as limits } from "../../../shared/product-limits.ts";
import { clearedText, parseForm, requiredText } from "../../runtime/schemas.ts";
import { categoryIdSchema } from "../categories/categories.ts";

const amountCentsSchema = z.int32("Le prix doit être un montant valide.").min(0, "Le prix ne peut pas être négatif.");
const stockNumberSchema = z
  .int32("La quantité de stock doit être un entier valide.")
  .min(0, "La quantité de stock ne peut pas être négative.");

// An empty text means no value. An omitted field is cleared or gets its default, except those that stay undefined here,
// which keep their stored value.
const chosenId = z
  .string()
  .nullish()
  .transform((id) => (id === "" ? null : id));
const ownId = z
  .string()
  .optional()
  .transform((id) => id || undefined);

const variantSchema = z.object({
  id: ownId,
  name: requiredText("Variante", limits.variantName),
  imageData: z.string().nullish(),
  sku: clearedText(limits.code),
  barcode: clearedText(limits.code),
  size: clearedText(limits.attribute),
  color: clearedText(limits.attribute),
  format: clearedText(limits.attribute),
  shoeSize: clearedText(limits.attribute),
  model: clearedText(limits.attribute),
  /** Null: the product's price. */
  priceCents: amountCentsSchema.nullable().default(null),
  stockQuantity: stockNumberSchema.default(0),
  lowStockThreshold: stockNumberSchema.default(0),
  active: z.boolean().default(true),
});

// The user sees only the first failed rule, so the fields are in the order of the form.
const productSchema = z.object({
  id: ownId,
  kind: z.enum(["PRODUCT", "SERVICE"]).optional(),
  categoryId: chosenId.pipe(categoryIdSchema.nullish()),
  taxCategoryId: chosenId,
  supplierId: chosenId.transform((id) => id ?? null),
  name: requiredText("Produit", limits.name),
  description: clearedText(limits.description),
  imageData: z.string().nullish(),
  sku: clearedText(limits.code),
  barcode: clearedText(limits.code),
  purchasePriceCents: amountCentsSchema.optional(),
  salePriceCents: amountCentsSchema,
  stockQuantity: stockNumberSchema.default(0),
  lowStockThreshold: stockNumberSchema.default(0),
  active: z.boolean().default(true),
  taxable: z.boolean().optional(),
  variants: z.array(variantSchema).default([]),
});

export type ProductPayload = z.input<typeof productSchema>;
export type ProductInput = z.output<typeof productSchema>;
export type VariantInput = ProductInput["variants"][number];

export const parseProductInput = (payload: ProductPayload): ProductInput =>
  parseForm(productSchema, payload, "PRODUCT_VALIDATION_ERROR", "Veuillez remplir les champs obligatoires.");
