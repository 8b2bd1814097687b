import type { TextTree } from "../../text.ts";

export const permissionModules = {
  sales: ["Caisse & ventes", "Caisse & ventes", "Caisse & ventes"],
  payments: ["Paiements", "Paiements", "Paiements"],
  cash_session: ["Session caisse", "Session caisse", "Session caisse"],
  returns: ["Retours", "Retours", "Retours"],
  products: ["Produits", "Produits", "Produits"],
  variants: ["Variantes", "Variantes", "Variantes"],
  stock: ["Stock", "Stock", "Stock"],
  customers: ["Clients", "Clients", "Clients"],
  suppliers: ["Fournisseurs", "Fournisseurs", "Fournisseurs"],
  purchases: ["Achats", "Achats", "Achats"],
  promotions: ["Promotions", "Promotions", "Promotions"],
  taxes: ["Taxes", "Taxes", "Taxes"],
  reports: ["Rapports", "Rapports", "Rapports"],
  stores: ["Appareils et activation", "Appareils et activation", "Appareils et activation"],
  users: ["Utilisateurs", "Utilisateurs", "Utilisateurs"],
  roles: ["Rôles & permissions", "Rôles & permissions", "Rôles & permissions"],
  settings: ["Paramètres, audit & backup", "Paramètres, audit & backup", "Paramètres, audit & backup"],
  cloud_api: ["API Cloud", "API Cloud", "API Cloud"],
} as const satisfies TextTree;
