// The figures that those of "sales" are compared with: the same shop after its first thousand sales.
import { size as grownShop } from "./sales.ts";

export { measure } from "./sales.ts";
export const size = { ...grownShop, sales: 1000, days: 2 };
