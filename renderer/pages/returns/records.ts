import type { ReplyOf } from "../../shell/service.ts";

export type ReturnListItem = ReplyOf<"returns:list">["items"][number];
export type ReturnDetail = ReplyOf<"returns:getById">;
export type FoundSale = NonNullable<ReplyOf<"returns:searchSaleForReturn">>;
/** One of several sales whose receipts carry the same number. */
export type NumberedSale = FoundSale["sameNumber"][number];
export type SaleForReturn = Omit<FoundSale, "sameNumber">;
export type ReturnPreview = ReplyOf<"returns:getPreview">;

/** What the actions on a return need to know of it. */
export type ReturnHeading = Pick<ReturnListItem, "id" | "returnNumber" | "status" | "createdAt">;
