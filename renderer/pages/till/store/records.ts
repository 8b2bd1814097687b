// What the service answers the till.
import type { ReplyOf } from "../../../shell/service.ts";

/**
 * `NonNullable` takes out the null that the reply may hold, so this type stands for a session that
 * exists; `TillState.cashSession` adds null back for none.
 */
export type CashSession = NonNullable<ReplyOf<"cashSessions:current">>;
export type CartPricing = ReplyOf<"promotions:price-cart">;
export type PricedLine = CartPricing["items"][number];
export type CustomerSummary = ReplyOf<"customers:summary">;
export type RecoveryListing = ReplyOf<"recovery:getAvailable">;
export type RecoveryCandidate = RecoveryListing["suspended"][number];
export type SalePeripheralsResult = ReplyOf<"peripherals:completeSale">;
