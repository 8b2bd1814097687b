/*
 * Holds the entries of the sidebar as data, together with the rules for showing them and for
 * hiding the whole sidebar. Each entry names the permissions it needs, and isItemShown weighs them
 * against a viewer, whose rights are passed in so that the rules need no React context. Hiding is
 * separate from permissions: it compares the current path with the routes that can be hidden and
 * are enabled.
 */
import {
  Boxes,
  ChartColumn,
  ConciergeBell,
  FileSearch,
  Gauge,
  GraduationCap,
  History,
  Layers,
  Package,
  Printer,
  Receipt,
  RotateCcw,
  Settings,
  Shield,
  ShoppingBasket,
  Tags,
  Truck,
  Users,
  Wallet,
} from "lucide-react";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { defaultAutoHideSidebarRoutes, hideableSidebarRoutes } from "../../../shared/settings/sidebar-routes.ts";
import type { LabelKey } from "../../../shared/translations/index.ts";
import type { Can } from "../contexts/auth.tsx";
import type { Icon } from "../kit/index.ts";

/**
 * An entry with neither permission field is open to everybody. If both were set,
 * requiredPermission alone would count.
 */
interface NavItem {
  to: string;
  labelKey: LabelKey;
  icon: Icon;
  trainingOnly?: boolean;
  requiredPermission?: PermissionKey;
  /**
   * One of these is enough.
   */
  requiredAnyPermission?: readonly PermissionKey[];
}

/** Whoever has one of these finds something of their own on the page of users and security. */
export const userPagePermissions = [
  "users.read",
  "roles.read",
  "audit.read",
  "activation_codes.read",
  "activation_codes.manage",
  "devices.read",
  "devices.manage",
] as const satisfies readonly PermissionKey[];

/**
 * The order here is the order on the screen. The sidebar uses a group's labelKey and an entry's
 * path as React keys, so labels must differ between groups and paths within a group.
 */
export const navGroups: readonly { labelKey: LabelKey; items: readonly NavItem[] }[] = [
  {
    labelKey: "nav.groups.sell",
    items: [
      { to: "/training", labelKey: "nav.items.training", icon: GraduationCap, trainingOnly: true },
      { to: "/", labelKey: "nav.items.dashboard", icon: Gauge },
      {
        to: "/cash",
        labelKey: "nav.items.cashDay",
        icon: Wallet,
        requiredAnyPermission: ["pos.access", "cash_session.read"],
      },
      { to: "/sales/history", labelKey: "nav.items.salesHistory", icon: History, requiredPermission: "sales.read" },
      {
        to: "/cash-control",
        labelKey: "nav.items.cashControl",
        icon: FileSearch,
        requiredPermission: "cash_control.read",
      },
      {
        to: "/returns",
        labelKey: "nav.items.returns",
        icon: RotateCcw,
        requiredAnyPermission: ["returns.read", "returns.create"],
      },
    ],
  },
  {
    labelKey: "nav.groups.operations",
    items: [
      { to: "/products", labelKey: "nav.items.products", icon: Package, requiredPermission: "products.read" },
      { to: "/services", labelKey: "services.title", icon: ConciergeBell, requiredPermission: "services.manage" },
      { to: "/labels", labelKey: "nav.items.labels", icon: Printer, requiredPermission: "labels.print" },
      { to: "/categories", labelKey: "nav.items.categories", icon: Layers, requiredPermission: "products.read" },
      {
        to: "/inventory",
        labelKey: "nav.items.inventory",
        icon: Boxes,
        requiredAnyPermission: ["stock.read", "stock.movements.read"],
      },
      { to: "/customers", labelKey: "nav.items.customers", icon: Users, requiredPermission: "customers.read" },
      { to: "/suppliers", labelKey: "nav.items.suppliers", icon: Truck, requiredPermission: "suppliers.read" },
      { to: "/purchases", labelKey: "nav.items.purchases", icon: ShoppingBasket, requiredPermission: "purchases.read" },
    ],
  },
  {
    labelKey: "nav.groups.management",
    items: [
      { to: "/promotions", labelKey: "nav.items.promotions", icon: Tags, requiredPermission: "promotions.read" },
      { to: "/taxes", labelKey: "nav.items.taxes", icon: Receipt, requiredPermission: "taxes.read" },
      { to: "/reports", labelKey: "nav.items.reports", icon: ChartColumn, requiredPermission: "reports.sales.view" },
      {
        to: "/users",
        labelKey: "nav.items.usersSecurity",
        icon: Shield,
        requiredAnyPermission: userPagePermissions,
      },
      { to: "/settings", labelKey: "nav.items.settings", icon: Settings, requiredPermission: "settings.read" },
    ],
  },
];

export interface Viewer {
  isTraining: boolean;
  can: Can;
}

/**
 * Training comes first, because an entry for training only stays hidden in production whatever the
 * viewer may do. Somebody with just "cash_session.read" sees "/cash", since one match in its list
 * suffices, but not "/sales/history", which asks for "sales.read".
 */
export function isItemShown(item: NavItem, { isTraining, can }: Viewer): boolean {
  if (item.trainingOnly && !isTraining) return false;
  if (item.requiredPermission) return can(item.requiredPermission);
  // Without a list the chain gives undefined and the entry is shown. An empty list would give
  // false and hide it from everyone.
  return item.requiredAnyPermission?.some(can) ?? true;
}

/**
 * Leaving out enabledPaths applies the defaults, which is not the same as passing an empty list:
 * that one hides the sidebar nowhere.
 */
export function isAutoHideSidebarRoute(
  path: string,
  enabledPaths: readonly string[] = defaultAutoHideSidebarRoutes,
): boolean {
  // Starts from the hideable routes, so an enabled path that isn't among them has no effect. The
  // added slash keeps a prefix to whole segments: "/products" covers "/products/new" through
  // "/products/", but not "/products-old". A route without the prefix match counts on its exact
  // path only.
  return hideableSidebarRoutes
    .filter((route) => enabledPaths.includes(route.path))
    .some((route) => path === route.path || (route.match === "prefix" && path.startsWith(`${route.path}/`)));
}
