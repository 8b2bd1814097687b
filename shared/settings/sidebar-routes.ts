/** Pages on which the menu may hide by itself. A prefix also covers the pages below it. */
export const hideableSidebarRoutes = [
  { path: "/sales", labelKey: "nav.items.pos", match: "exact" },
  { path: "/products", labelKey: "nav.items.products", match: "prefix" },
  { path: "/inventory", labelKey: "nav.items.inventory", match: "prefix" },
  { path: "/purchases", labelKey: "nav.items.purchases", match: "prefix" },
  { path: "/reports", labelKey: "nav.items.reports", match: "exact" },
  { path: "/audit", labelKey: "nav.items.audit", match: "exact" },
  { path: "/taxes", labelKey: "nav.items.taxes", match: "exact" },
  { path: "/cash", labelKey: "nav.items.cashDay", match: "exact" },
  { path: "/sales/history", labelKey: "nav.items.salesHistory", match: "prefix" },
  { path: "/customers", labelKey: "nav.items.customers", match: "prefix" },
  { path: "/suppliers", labelKey: "nav.items.suppliers", match: "prefix" },
] as const;

/**
 * Keeps the order of the table but drops `match`, so the list alone cannot tell that "/products"
 * also covers the pages below it.
 */
export const hideableRoutePaths: readonly string[] = hideableSidebarRoutes.map(({ path }) => path);
/**
 * "/sales" matches exactly, so the sales history does not hide its menu by default. The type is
 * plain strings: the compiler does not notice a path that is absent from the table.
 */
export const defaultAutoHideSidebarRoutes: readonly string[] = ["/sales"];
