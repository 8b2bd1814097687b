import type { Operations } from "../../bridge/types.ts";
import { cancelSale } from "./history/sale-cancellation.ts";
import { listSales } from "./history/sale-list.ts";
import { getSale } from "./history/sale-records.ts";

export const channels = {
  "sales:list": listSales,
  "sales:get": getSale,
  "sales:cancel": cancelSale,
} satisfies Operations;
