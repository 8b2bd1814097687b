// Which page answers which path, and who may open it.
import { type ComponentType, lazy } from "react";
import { Navigate, useParams } from "react-router";
import { userPagePermissions } from "./shell/frame/navigation.ts";
import type { RouteGuard } from "./shell/route-guard.ts";

/**
 * One row of the table below: a path pattern, the component that is rendered there and, where
 * needed, the permissions that open it.
 */
interface PageRoute {
  /**
   * A React Router pattern. A segment that starts with a colon is a parameter: for
   * /sales/history/42 the pattern /sales/history/:id yields the `id` "42", which a component reads
   * with useParams.
   */
  path: string;
  /**
   * Either a lazy component made by `page` or a plain one such as LegacySaleDetailRedirect. A lazy
   * one suspends at its first render until its file has loaded, so the nearest Suspense boundary
   * decides what is shown meanwhile.
   */
  page: ComponentType;
  /**
   * Left out where the table itself asks for no permission, as for /sales, /reports and the
   * redirect at /sales/:id, whose target has its own guard. `anyOf` lists alternatives: /cash
   * takes pos.access or cash_session.read. Only /backup adds `allOf`, so it asks for both settings
   * permissions and for one of backup.create and backup.restore. The list for /users comes from
   * navigation.ts, so a change there also changes who may open that page.
   */
  guard?: RouteGuard;
}

/** A page is loaded when it is first opened. */
const page = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }));

/** One component for two paths, so that it keeps its state between them. */
const returnsPage = page(() => import("./pages/returns/returns-page.tsx").then((file) => file.ReturnsPage));

/**
 * The calls to `page` run when this module is evaluated and only create the lazy components; the
 * imports wait for the first render. They must stay out of render functions: each call returns a
 * new component type, for which React would drop the old page's state and mount again.
 * LegacySaleDetailRedirect may stand below the table because function declarations are hoisted; a
 * const there would throw while the table is built. React Router ranks a literal segment above a
 * parameter, so /sales/history isn't taken for /sales/:id with the id "history".
 */
export const pageRoutes: readonly PageRoute[] = [
  { path: "/", page: page(() => import("./pages/dashboard/dashboard-page.tsx").then((file) => file.DashboardPage)) },
  {
    path: "/training",
    page: page(() => import("./pages/training/training-page.tsx").then((file) => file.TrainingPage)),
  },
  { path: "/sales", page: page(() => import("./pages/till/sales-page.tsx").then((file) => file.SalesPage)) },
  {
    path: "/sales/history",
    page: page(() => import("./pages/sales-history/sales-history-page.tsx").then((file) => file.SalesHistoryPage)),
    guard: { anyOf: ["sales.read"] },
  },
  {
    path: "/sales/history/:id",
    page: page(() => import("./pages/sales-history/detail/sale-detail-page.tsx").then((file) => file.SaleDetailPage)),
    guard: { anyOf: ["sales.read"] },
  },
  { path: "/sales/:id", page: LegacySaleDetailRedirect },
  {
    path: "/cash",
    page: page(() => import("./pages/cash/day/cash-day-page.tsx").then((file) => file.CashSessionsPage)),
    guard: { anyOf: ["pos.access", "cash_session.read"] },
  },
  {
    path: "/cash-control",
    page: page(() => import("./pages/cash/control/cash-control-page.tsx").then((file) => file.CashControlPage)),
    guard: { anyOf: ["cash_control.read"] },
  },
  {
    path: "/products",
    page: page(() => import("./pages/catalog/products/products-page.tsx").then((file) => file.ProductsPage)),
    guard: { anyOf: ["products.read"] },
  },
  {
    path: "/services",
    page: page(() => import("./pages/catalog/services/services-page.tsx").then((file) => file.ServicesPage)),
    guard: { anyOf: ["services.manage"] },
  },
  {
    path: "/products/new",
    page: page(() => import("./pages/catalog/new-product/new-product-page.tsx").then((file) => file.ProductCreatePage)),
    guard: { anyOf: ["products.create"] },
  },
  {
    path: "/labels",
    page: page(() => import("./pages/catalog/labels/labels-page.tsx").then((file) => file.ProductLabelsPage)),
    guard: { anyOf: ["labels.print"] },
  },
  {
    path: "/categories",
    page: page(() => import("./pages/catalog/categories/categories-page.tsx").then((file) => file.CategoriesPage)),
    guard: { anyOf: ["products.read"] },
  },
  {
    path: "/inventory",
    page: page(() => import("./pages/inventory/inventory-page.tsx").then((file) => file.InventoryPage)),
  },
  {
    path: "/inventory/valuation",
    page: page(() => import("./pages/inventory/valuation/valuation-page.tsx").then((file) => file.StockValuationPage)),
    guard: { anyOf: ["stock.read"] },
  },
  {
    path: "/customers",
    page: page(() => import("./pages/customers/customers-page.tsx").then((file) => file.CustomersPage)),
    guard: { anyOf: ["customers.read"] },
  },
  {
    path: "/suppliers",
    page: page(() => import("./pages/suppliers/suppliers-page.tsx").then((file) => file.SuppliersPage)),
  },
  {
    path: "/purchases",
    page: page(() => import("./pages/purchases/purchases-page.tsx").then((file) => file.PurchasesPage)),
  },
  { path: "/returns", page: returnsPage },
  { path: "/returns/new", page: returnsPage },
  {
    path: "/promotions",
    page: page(() => import("./pages/promotions/promotions-page.tsx").then((file) => file.PromotionsPage)),
    guard: { anyOf: ["promotions.read"] },
  },
  {
    path: "/taxes",
    page: page(() => import("./pages/taxes/taxes-page.tsx").then((file) => file.TaxesPage)),
    guard: { anyOf: ["taxes.read"] },
  },
  { path: "/reports", page: page(() => import("./pages/reports/reports-page.tsx").then((file) => file.ReportsPage)) },
  {
    path: "/stores",
    page: page(() => import("./pages/cloud/codes/activation-codes-page.tsx").then((file) => file.ActivationCodesPage)),
    guard: { anyOf: ["activation_codes.read", "activation_codes.manage"] },
  },
  {
    path: "/users",
    page: page(() => import("./pages/users/users-page.tsx").then((file) => file.UsersPage)),
    guard: { anyOf: userPagePermissions },
  },
  {
    path: "/settings",
    page: page(() => import("./pages/settings/settings-page.tsx").then((file) => file.SettingsPage)),
    guard: { anyOf: ["settings.read"] },
  },
  {
    path: "/audit",
    page: page(() => import("./pages/audit/audit-page.tsx").then((file) => file.AuditPage)),
    guard: { anyOf: ["audit.read"] },
  },
  {
    path: "/backup",
    page: page(() => import("./pages/backup/backup-page.tsx").then((file) => file.BackupPage)),
    guard: { allOf: ["settings.read", "settings.backup.read"], anyOf: ["backup.create", "backup.restore"] },
  },
  {
    path: "/api-cloud",
    page: page(() => import("./pages/cloud/console/api-cloud-page.tsx").then((file) => file.ApiCloudPage)),
    guard: { anyOf: ["cloud_api.read"] },
  },
];

/** Links in older documents lead to a sale's former place. */
function LegacySaleDetailRedirect() {
  // useParams types each parameter as possibly undefined. The default satisfies that type; the
  // pattern /sales/:id matches only with an id present.
  const { id = "" } = useParams();
  // /sales/42 becomes /sales/history/42. `replace` overwrites the old entry in the browser
  // history; with a pushed entry, Back would return to /sales/42 and be redirected forward again.
  return <Navigate to={`/sales/history/${id}`} replace />;
}
