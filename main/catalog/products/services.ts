// Services are products without stock. They are filed in sections instead of categories.
import { z } from "zod";
import { categoryIdSchema } from "../categories/categories.ts";
import type { ProductDetail } from "./product-detail.ts";
import type { ProductPayload } from "./product-payload.ts";
import { listProductsPage, type ProductPage } from "./product-queries.ts";
import { saveProduct } from "./product-save.ts";
import type { ProductSearchOptions } from "./product-search.ts";

const inSectionSchema = z.object({ sectionId: categoryIdSchema.nullish() });
type InSection = z.input<typeof inSectionSchema>;
export type ServiceSearchOptions = Omit<ProductSearchOptions, "kind" | "categoryId" | "uncategorized"> & InSection;
export type ServicePayload = Omit<ProductPayload, "kind" | "categoryId"> & InSection;

/** An absent `sectionId` lists all services; null lists those without a section. */
export const listServicesPage = (token: string, { sectionId, ...options }: ServiceSearchOptions): ProductPage =>
  listProductsPage(token, {
    ...options,
    kind: "SERVICE",
    categoryId: sectionId,
    uncategorized: sectionId === null,
  });

/** An absent `sectionId` keeps the section; null removes it. */
export function saveService(token: string, service: ServicePayload): Promise<ProductDetail> {
  const { sectionId } = inSectionSchema.parse(service);
  return saveProduct(token, { ...service, kind: "SERVICE", categoryId: sectionId });
}
