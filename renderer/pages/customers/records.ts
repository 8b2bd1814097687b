import type { ReplyOf } from "../../shell/service.ts";

export type CustomerRecord = ReplyOf<"customers:getById">;
export type CustomerHistory = ReplyOf<"customers:history">;

/** What the card of one customer shows. */
export interface CustomerDetail {
  customer: CustomerRecord;
  summary: ReplyOf<"customers:summary">;
  /** Null for a user who may not see it. */
  history: CustomerHistory | null;
}

type AccountFigure = "creditLimitCents" | "creditBalanceCents" | "availableCreditCents" | "loyaltyPoints";

/** Null where the user may not see it. */
export const accountFigure = ({ summary, customer }: CustomerDetail, name: AccountFigure): number | null =>
  summary[name] ?? customer[name];
