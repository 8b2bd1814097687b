// What the shop does for a price: products without stock, filed in sections in place of categories.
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

/** Without a `sectionId` every service, with null those that have no section. */
export const listServicesPage = (token: string, { sectionId, ...options }: ServiceSearchOptions): ProductPage =>
  listProductsPage(token, {
    ...options,
    kind: "SERVICE",
    categoryId: sectionId,
    uncategorized: sectionId === null,
  });

/** Without a `sectionId` a service stays in its section, with null it leaves it. */
export function saveService(token: string, service: ServicePayload): Promise<ProductDetail> {
  const { sectionId } = inSectionSchema.parse(service);
  return saveProduct(token, { ...service, kind: "SERVICE", categoryId: sectionId });
}
