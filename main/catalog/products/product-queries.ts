// Product queries for screens and other subsystems.

import { z } from "zod";
import type { ItemKind } from "../../../schema/tables.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { assertFound } from "../../runtime/errors.ts";
import { pageCount } from "../../runtime/schemas.ts";
import { mapProduct, type ProductDetail } from "./product-detail.ts";
import { findProducts, findProductsPage, type ProductSearchOptions, productListSchema } from "./product-search.ts";
import { findProductById } from "./products.ts";

/**
 * Pages count from 1. A page past the end has no items, no next page and a previous one.
 */
export interface ProductPage {
  items: ProductDetail[];
  total: number;
  page: number;
  pageSize: number;
  totalPages: number;
  hasNextPage: boolean;
  hasPreviousPage: boolean;
}

/** A user who manages services may read them without the permission to read products. */
export function assertCatalogReadPermission(session: SessionContext, kind: ItemKind): void {
  // The permission to read products covers services too.
  if (can(session, "products.read")) return;
  if (kind !== "SERVICE" || !can(session, "services.manage")) throw forbidden();
}

export const canSeeCost = (session: SessionContext): boolean => can(session, "products.cost.view");

/**
 * Without a kind only products are listed, so services have to be asked for by name.
 */
export function listProducts(
  token: string,
  query?: string,
  activeOnly = false,
  kind: ItemKind = "PRODUCT",
  categoryId?: string | null,
): ProductDetail[] {
  const session = requireAuth(token);
  const search = productListSchema.parse({ query, activeOnly, kind, categoryId });
  assertCatalogReadPermission(session, kind);
  const includeCost = canSeeCost(session);
  // The cost right is settled once for the session and applied to each row.
  return findProducts(session.storeId, search).map((row) => mapProduct(row, includeCost));
}

export function listProductsPage(token: string, options: ProductSearchOptions): ProductPage {
  const session = requireAuth(token);
  const search = productListSchema.parse(options);
  // A search without a kind is checked as one for products, so a user who only manages services
  // must send SERVICE.
  assertCatalogReadPermission(session, search.kind ?? "PRODUCT");
  return readProductPage(session.storeId, search, canSeeCost(session));
}

/**
 * Checks no session and no permission: the caller passes the store and decides whether costs may
 * be included.
 */
export function readProductPage(storeId: string, search: ProductSearchOptions, includeCost: boolean): ProductPage {
  const { items, total, page, pageSize } = findProductsPage(storeId, search);
  // For example, a total of 5 with a page size of 2 gives 3 pages, so page 2 has neighbours on
  // both sides.
  const totalPages = pageCount(total, pageSize);
  return {
    items: items.map((row) => mapProduct(row, includeCost)),
    total,
    page,
    pageSize,
    totalPages,
    hasNextPage: page < totalPages,
    hasPreviousPage: page > 1,
  };
}

export function getProduct(token: string, id: string): ProductDetail {
  const session = requireAuth(token);
  // The row is read first because its kind decides which permission is enough.
  const product = assertFound(findProductById(session.storeId, z.string().parse(id)), "Produit introuvable.");
  assertCatalogReadPermission(session, product.kind);
  return mapProduct(product, canSeeCost(session));
}

/**
 * Takes no token, so access is up to the caller. The cost is withheld for everyone, and an unknown
 * product gives null instead of an error.
 */
export function getProductForCartRecovery(storeId: string, id: string): ProductDetail | null {
  const product = findProductById(storeId, id);
  return product && mapProduct(product, false);
}
