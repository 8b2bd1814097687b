import type { TextTree } from "../../text.ts";

export const permissionResources = {
  sales: ["les ventes", "les ventes", "les ventes"],
  payments: ["les paiements", "les paiements", "les paiements"],
  cash_session: ["les sessions de caisse", "les sessions de caisse", "les sessions de caisse"],
  returns: ["les retours", "les retours", "les retours"],
  products: ["les produits", "les produits", "les produits"],
  variants: ["les variantes", "les variantes", "les variantes"],
  stock: ["le stock", "le stock", "le stock"],
  customers: ["les clients", "les clients", "les clients"],
  suppliers: ["les fournisseurs", "les fournisseurs", "les fournisseurs"],
  purchases: ["les achats", "les achats", "les achats"],
  promotions: ["les promotions", "les promotions", "les promotions"],
  taxes: ["les taxes", "les taxes", "les taxes"],
  reports: ["les rapports", "les rapports", "les rapports"],
  stores: ["le magasin", "le magasin", "le magasin"],
  users: ["les utilisateurs", "les utilisateurs", "les utilisateurs"],
  roles: ["les rôles", "les rôles", "les rôles"],
  settings: ["les paramètres", "les paramètres", "les paramètres"],
  cloud_api: ["API Cloud", "API Cloud", "API Cloud"],
} as const satisfies TextTree;
