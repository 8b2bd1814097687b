// Every screen that `npm run shots` saves a picture of. A new page or moment is one more line.
import type { Page } from "playwright-core";

/**
 * Without a path, a screen is taken where the page already is, as for first start and sign-in.
 * Without an act, it is taken as it loads.
 */
export interface Screen {
  name: string;
  path?: string;
  /** What somebody does there before the picture is taken. */
  act?: (page: Page) => Promise<void>;
}

/** One after the other. */
const press =
  (...selectors: string[]) =>
  async (page: Page) => {
    // Each click is awaited because it may bring up the next target, which Playwright waits for.
    // Taking the first match matters, as a click on a locator with several matches would throw.
    for (const selector of selectors) await page.locator(selector).first().click();
  };
/**
 * The position counts every row of the table body, so the third row must itself have a tabindex or
 * nothing matches.
 */
const thirdRow = "tbody tr[tabindex]:nth-child(3)";

/** On a computer that has no shop yet. */
export const firstStart: readonly Screen[] = [
  { name: "first-start" },
  { name: "first-start-create", act: press(".button.lg") },
  { name: "first-start-connect", act: press(".button.lg.secondary") },
];

/**
 * These start from the sign-in page, so none has a path; the last two change how to sign in.
 */
export const signedOut: readonly Screen[] = [
  { name: "sign-in" },
  { name: "sign-in-pin", act: press(".pin .input") },
  { name: "sign-in-password", act: press(".segmented button:last-child") },
];

/**
 * Every entry names its own path and does not build on the clicks of an earlier one. Selectors by
 * position, such as the second tab of a product, must follow the page when its buttons are
 * reordered.
 */
export const signedIn: readonly Screen[] = [
  { name: "dashboard", path: "/" },
  { name: "user-menu", path: "/", act: press("button.user") },
  { name: "till", path: "/sales" },
  {
    name: "locked",
    path: "/sales",
    // Written out because press only clicks: the picture also has to wait for the lock card.
    async act(page) {
      await press(".action-stack .button:nth-child(2)")(page);
      await page.locator(".lock-card").waitFor();
    },
  },
  { name: "sales-history", path: "/sales/history" },
  { name: "cash-day", path: "/cash" },
  { name: "cash-control", path: "/cash-control" },
  { name: "products", path: "/products" },
  { name: "products-opened", path: "/products", act: press("form .button:last-child", thirdRow) },
  { name: "products-variants", path: "/products", act: press(thirdRow, ".detail .tabs button:nth-child(2)") },
  { name: "products-history", path: "/products", act: press(thirdRow, ".detail .tabs button:nth-child(3)") },
  { name: "products-category", path: "/products", act: press(thirdRow, ".category-select") },
  { name: "product-new", path: "/products/new" },
  { name: "product-new-variant", path: "/products/new", act: press(".scroll .card:last-child .button") },
  { name: "services", path: "/services" },
  { name: "labels", path: "/labels" },
  { name: "categories", path: "/categories" },
  { name: "inventory", path: "/inventory" },
  { name: "stock-valuation", path: "/inventory/valuation" },
  { name: "customers", path: "/customers" },
  { name: "suppliers", path: "/suppliers" },
  { name: "purchases", path: "/purchases" },
  { name: "returns", path: "/returns" },
  { name: "return-new", path: "/returns/new" },
  { name: "promotions", path: "/promotions" },
  { name: "taxes", path: "/taxes" },
  { name: "reports", path: "/reports" },
  { name: "stores", path: "/stores" },
  { name: "users", path: "/users" },
  { name: "settings", path: "/settings" },
  { name: "audit", path: "/audit" },
  { name: "backup", path: "/backup" },
  { name: "cloud", path: "/api-cloud" },
];

/** In the training profile's own profile. */
export const trainingSignedOut: readonly Screen[] = [{ name: "training-sign-in", act: press(".accounts .button") }];

/**
 * The same kind of list for the training profile; its till shares the path "/sales" with the
 * normal one.
 */
export const trainingSignedIn: readonly Screen[] = [
  { name: "training", path: "/training" },
  { name: "training-till", path: "/sales" },
];
