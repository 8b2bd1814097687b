/*
 * Names what a permission acts on, in lower-case wording that fits inside a phrase, where
 * permissionModules gives headings for the same keys.
 */
import type { TextTree } from "../../text.ts";

/**
 * French entries carry their article, as in "les ventes", except cloud_api, so a phrase built
 * around them must not add another. English has none, which lets "sales" follow a verb directly.
 * The wording may differ from the module heading: stores is "le magasin" here but "Appareils et
 * activation" there, so the two tables cannot replace each other.
 */
export const permissionResources = {
  sales: ["les ventes", "sales", "vendas"],
  payments: ["les paiements", "payments", "pagamentos"],
  cash_session: ["les sessions de caisse", "cash sessions", "sessões de caixa"],
  returns: ["les retours", "returns", "devoluções"],
  products: ["les produits", "products", "produtos"],
  variants: ["les variantes", "variants", "variantes"],
  stock: ["le stock", "stock", "stock"],
  customers: ["les clients", "customers", "clientes"],
  suppliers: ["les fournisseurs", "suppliers", "fornecedores"],
  purchases: ["les achats", "purchases", "compras"],
  promotions: ["les promotions", "promotions", "promoções"],
  taxes: ["les taxes", "taxes", "impostos"],
  reports: ["les rapports", "reports", "relatórios"],
  stores: ["le magasin", "shop", "a loja"],
  users: ["les utilisateurs", "users", "utilizadores"],
  roles: ["les rôles", "roles", "funções"],
  settings: ["les paramètres", "settings", "definições"],
  cloud_api: ["API Cloud", "Cloud API", "API Cloud"],
} as const satisfies TextTree;
