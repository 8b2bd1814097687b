/*
 * Pictures the product list, the tabs of one opened product and the form for a new one.
 */
import { press, type Screen } from "../screen.ts";

/**
 * The position counts all rows of the table body, so the third row itself must have a tabindex, or
 * nothing is found.
 */
const thirdRow = "tbody tr[tabindex]:nth-child(3)";

export const screens: readonly Screen[] = [
  { name: "products", path: "/products" },
  { name: "products-opened", path: "/products", act: press("form .button:last-child", thirdRow) },
  { name: "products-variants", path: "/products", act: press(thirdRow, ".detail .tabs button:nth-child(2)") },
  { name: "products-history", path: "/products", act: press(thirdRow, ".detail .tabs button:nth-child(3)") },
  { name: "products-category", path: "/products", act: press(thirdRow, "[aria-haspopup=tree]") },
  { name: "product-new", path: "/products/new" },
  { name: "product-new-variant", path: "/products/new", act: press(".stack .card:nth-child(2) > header .button") },
];
