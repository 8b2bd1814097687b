import type { Operations } from "../../bridge/types.ts";
import { listCategories } from "./categories.ts";
import { deleteCategory, saveCategory } from "./category-changes.ts";
import { getProductStock } from "./current-stock.ts";
import { getInventoryOverview } from "./inventory-overview.ts";
import { getLowStockProducts } from "./low-stock.ts";
import { getProduct, listProducts, listProductsPage } from "./product-queries.ts";
import { generateBarcode, saveProduct } from "./product-save.ts";
import { cancelPurchase, createPurchase } from "./purchase-orders.ts";
import { receivePurchase } from "./purchase-receipt.ts";
import { listPurchases } from "./purchases.ts";
import { resolveProductScan } from "./scan.ts";
import { deleteServiceSection, listServiceSections, saveServiceSection } from "./service-sections.ts";
import { listServicesPage, saveService } from "./services.ts";
import { adjustStock, supplyStock } from "./stock-changes.ts";
import { getMovements } from "./stock-journal.ts";
import { createSupplier, setSupplierActive, updateSupplier } from "./supplier-changes.ts";
import { getSupplier, getSupplierStats, listSuppliers } from "./suppliers.ts";
import { getStockValuation } from "./valuation.ts";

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
