import type { TextTree } from "../text.ts";

export const modules = {
  reports: ["Rapports", "Rapports", "Rapports"],
  auditLogs: ["Audit logs", "Audit logs", "Audit logs"],
  backup: ["Sauvegarde", "Sauvegarde", "Sauvegarde"],
  products: ["Produits", "Produits", "Produits"],
  customers: ["Clients", "Clients", "Clients"],
  stock: ["Stock", "Stock", "Stock"],
  returns: ["Retours", "Retours", "Retours"],
  suppliers: ["Fournisseurs", "Fournisseurs", "Fournisseurs"],
  purchases: ["Achats", "Achats", "Achats"],
  promotions: ["Promotions", "Promotions", "Promotions"],
  taxes: ["Taxes", "Taxes", "Taxes"],
} as const satisfies TextTree;
