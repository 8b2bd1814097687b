/*
 * Binds the channel names of the catalogue to the functions that answer them: products, stock,
 * categories, services, suppliers and purchases. It holds no logic of its own; permission checks
 * and input parsing happen in the functions, as those for categories and sections show. A request
 * for `categories:save`, for instance, ends in `saveCategory`, which signs the user in by token,
 * validates and writes.
 */
import type { Operations } from "../../bridge/types.ts";
import { listCategories } from "./categories/categories.ts";
import { deleteCategory, saveCategory } from "./categories/category-changes.ts";
import { deleteServiceSection, listServiceSections, saveServiceSection } from "./categories/service-sections.ts";
import { getProduct, listProducts, listProductsPage } from "./products/product-queries.ts";
import { generateBarcode, saveProduct } from "./products/product-save.ts";
import { resolveProductScan } from "./products/scan.ts";
import { listServicesPage, saveService } from "./products/services.ts";
import { listPurchases } from "./purchasing/purchase-list.ts";
import { cancelPurchase, createPurchase } from "./purchasing/purchase-orders.ts";
import { receivePurchase } from "./purchasing/purchase-receipt.ts";
import { createSupplier, setSupplierActive, updateSupplier } from "./purchasing/supplier-changes.ts";
import { getSupplier, getSupplierStats, listSuppliers } from "./purchasing/suppliers.ts";
import { getProductStock } from "./stock/current-stock.ts";
import { getInventoryOverview, getLowStockProducts } from "./stock/inventory-overview.ts";
import { adjustStock, supplyStock } from "./stock/stock-changes.ts";
import { getMovements } from "./stock/stock-journal.ts";
import { getStockValuation } from "./stock/valuation.ts";

/**
 * `satisfies` checks the entries against `Operations` while the table keeps the exact type of each
 * function, which a plain type annotation would widen. Callers address these functions by the key,
 * so renaming a key changes what they must ask for, whereas a function can be renamed freely as
 * long as its entry follows.
 */
export const channels = {
  "products:list": listProducts,
  "products:listPage": listProductsPage,
  "products:get": getProduct,
  "products:resolveScan": resolveProductScan,
  "products:save": saveProduct,
  "products:generateBarcode": generateBarcode,
  "stock:getInventoryOverview": getInventoryOverview,
  "stock:getMovements": getMovements,
  "stock:getLowStockProducts": getLowStockProducts,
  "stock:getProductStock": getProductStock,
  "stock:getValuation": getStockValuation,
  "stock:supply": supplyStock,
  "stock:adjust": adjustStock,
  "categories:list": listCategories,
  "categories:save": saveCategory,
  "categories:remove": deleteCategory,
  "services:listSections": listServiceSections,
  "services:saveSection": saveServiceSection,
  "services:deleteSection": deleteServiceSection,
  "services:listPage": listServicesPage,
  "services:save": saveService,
  "suppliers:list": listSuppliers,
  "suppliers:get": getSupplier,
  "suppliers:create": createSupplier,
  "suppliers:update": updateSupplier,
  "suppliers:setActive": setSupplierActive,
  "suppliers:stats": getSupplierStats,
  "purchases:list": listPurchases,
  "purchases:create": createPurchase,
  "purchases:receive": receivePurchase,
  "purchases:cancel": cancelPurchase,
} satisfies Operations;
