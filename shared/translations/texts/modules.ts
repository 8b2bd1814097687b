import type { TextTree } from "../text.ts";

export const modules = {
  reports: ["modules.reports", "modules.reports", "modules.reports"],
  auditLogs: ["modules.auditLogs", "modules.auditLogs", "modules.auditLogs"],
  backup: ["modules.backup", "modules.backup", "modules.backup"],
  products: ["modules.products", "modules.products", "modules.products"],
  customers: ["modules.customers", "modules.customers", "modules.customers"],
  stock: ["modules.stock", "modules.stock", "modules.stock"],
  returns: ["modules.returns", "modules.returns", "modules.returns"],
  suppliers: ["modules.suppliers", "modules.suppliers", "modules.suppliers"],
  purchases: ["modules.purchases", "modules.purchases", "modules.purchases"],
  promotions: ["modules.promotions", "modules.promotions", "modules.promotions"],
  taxes: ["modules.taxes", "modules.taxes", "modules.taxes"],
} as const satisfies TextTree;
