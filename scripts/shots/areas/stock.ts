/*
 * Pictures the stock, its filters, the forms that change a quantity, and the valuation. The acts
 * start from the first product row, which opens the form.
 */
import { press, type Screen } from "../screen.ts";

const movement = "tbody tr[tabindex]";
const filters = "button[aria-expanded].secondary";
const adjust = ".form-grid .segmented button:last-child";
const advanced = "footer.section .button.secondary";

export const screens: readonly Screen[] = [
  { name: "inventory", path: "/inventory" },
  { name: "inventory-filters", path: "/inventory", act: press(movement, filters) },
  {
    name: "inventory-supply",
    path: "/inventory",
    async act(page) {
      await press(movement, "[name=amount]")(page);
      // Typed by keyboard into whatever has the focus, so the amount field must be pressed last,
      // just before.
      await page.keyboard.type("24");
    },
  },
  {
    name: "inventory-adjust",
    path: "/inventory",
    act: press(movement, adjust, advanced, ".modal .segmented button:last-child", "[name=delta]"),
  },
  { name: "valuation", path: "/inventory/valuation" },
  { name: "valuation-selection", path: "/inventory/valuation", act: press("tbody .row-check") },
];
