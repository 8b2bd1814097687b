import { press, type Screen } from "../screen.ts";

const alert = ".records button.record";
const filters = "button[aria-expanded].secondary";
const adjust = ".form-grid .segmented button:last-child";
const advanced = "footer.section .button.secondary";

export const screens: readonly Screen[] = [
  { name: "inventory", path: "/inventory" },
  { name: "inventory-filters", path: "/inventory", act: press(alert, filters) },
  {
    name: "inventory-supply",
    path: "/inventory",
    async act(page) {
      await press(alert, "[name=amount]")(page);
      await page.keyboard.type("24");
    },
  },
  {
    name: "inventory-adjust",
    path: "/inventory",
    act: press(alert, adjust, advanced, ".modal .segmented button:last-child", "[name=delta]"),
  },
  { name: "valuation", path: "/inventory/valuation" },
  { name: "valuation-selection", path: "/inventory/valuation", act: press("tbody .row-check") },
];
