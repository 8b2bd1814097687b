import type { Operations } from "../../bridge/types.ts";
import { getProduct, listProducts, listProductsPage } from "./product-queries.ts";
import { resolveProductScan } from "./scan.ts";

export const channels = {
  "products:list": listProducts,
  "products:listPage": listProductsPage,
  "products:get": getProduct,
  "products:resolveScan": resolveProductScan,
} satisfies Operations;
