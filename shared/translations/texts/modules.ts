/*
 * Names the application's modules in French, English and Portuguese, in that order.
 */
import type { TextTree } from "../text.ts";

/**
 * Keys need not match those of texts: the names here are auditLogs and stock, while the trees
 * there are audit and inventory.
 */
export const modules = {
  reports: ["Rapports", "Reports", "Relatórios"],
  auditLogs: ["Audit logs", "Audit log", "Registo de auditoria"],
  backup: ["Sauvegarde", "Backup", "Cópia de segurança"],
  products: ["Produits", "Products", "Produtos"],
  customers: ["Clients", "Customers", "Clientes"],
  stock: ["Stock", "Stock", "Stock"],
  returns: ["Retours", "Returns", "Devoluções"],
  suppliers: ["Fournisseurs", "Suppliers", "Fornecedores"],
  purchases: ["Achats", "Purchases", "Compras"],
  promotions: ["Promotions", "Promotions", "Promoções"],
  taxes: ["Taxes", "Taxes", "Impostos"],
} as const satisfies TextTree;
