import type { Operations } from "../../bridge/types.ts";
import { getProduct, listProducts, listProductsPage } from "./product-queries.ts";
import { generateBarcode, saveProduct } from "./product-save.ts";
import { resolveProductScan } from "./scan.ts";
import { adjustStock, supplyStock } from "./stock-changes.ts";

export const channels = {
  "products:list": listProducts,
  "products:listPage": listProductsPage,
  "products:get": getProduct,
  "products:resolveScan": resolveProductScan,
  "products:save": saveProduct,
  "products:generateBarcode": generateBarcode,
  "stock:supply": supplyStock,
  "stock:adjust": adjustStock,
} satisfies Operations;
