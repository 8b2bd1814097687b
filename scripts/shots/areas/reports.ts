/*
 * Pictures the dashboard and each view of the reports, for the last thirty days so that there are
 * figures to show.
 */
import type { Page } from "playwright-core";
import { press, type Screen } from "../screen.ts";

/**
 * The order must be that of the tabs: "payments" has index 3 and so presses the fourth tab.
 */
const views = ["direction", "sales", "profit", "payments", "products", "services", "cash", "credit", "taxes"];

async function showLastThirtyDays(page: Page): Promise<void> {
  await page.locator(".filters select").first().selectOption("LAST_30");
  await press(".filters .button")(page);
  // The button can be pressed again once the new period has been loaded.
  await page.locator(".filters .button:enabled").waitFor();
}

export const screens: readonly Screen[] = [
  { name: "dashboard", path: "/" },
  { name: "dashboard-month", path: "/", act: press(".segmented button:last-child", "summary") },
  ...views.map((view, index) => ({
    name: `reports-${view}`,
    path: "/reports",
    async act(page: Page) {
      await showLastThirtyDays(page);
      await press(`.tabs button:nth-child(${index + 1})`)(page);
      if (view === "payments") await press(".edged button")(page);
    },
  })),
];
