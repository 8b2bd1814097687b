/*
 * Gives the heading for each group of permissions, keyed by module name, in French, English and
 * Portuguese.
 */
import type { TextTree } from "../../text.ts";

/**
 * Keys such as cash_session and cloud_api are in snake_case because they are module identifiers,
 * not display names, and must stay as they are for lookup. A label can be wider than its key:
 * settings also announces audit and backup, and stores reads "Devices and activation". The same 18
 * keys appear in permissionResources, so a new module needs an entry in both.
 */
export const permissionModules = {
  sales: ["Caisse & ventes", "Till & sales", "Caixa e vendas"],
  payments: ["Paiements", "Payments", "Pagamentos"],
  cash_session: ["Session caisse", "Cash session", "Sessão de caixa"],
  returns: ["Retours", "Returns", "Devoluções"],
  products: ["Produits", "Products", "Produtos"],
  variants: ["Variantes", "Variants", "Variantes"],
  stock: ["Stock", "Stock", "Stock"],
  customers: ["Clients", "Customers", "Clientes"],
  suppliers: ["Fournisseurs", "Suppliers", "Fornecedores"],
  purchases: ["Achats", "Purchases", "Compras"],
  promotions: ["Promotions", "Promotions", "Promoções"],
  taxes: ["Taxes", "Taxes", "Impostos"],
  reports: ["Rapports", "Reports", "Relatórios"],
  stores: ["Appareils et activation", "Devices and activation", "Dispositivos e ativação"],
  users: ["Utilisateurs", "Users", "Utilizadores"],
  roles: ["Rôles & permissions", "Roles & permissions", "Funções e permissões"],
  settings: ["Paramètres, audit & backup", "Settings, audit & backup", "Definições, auditoria e cópias"],
  cloud_api: ["API Cloud", "Cloud API", "API Cloud"],
} as const satisfies TextTree;
