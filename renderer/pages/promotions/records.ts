// The records that the promotion screens get from the service.
import type { ReplyOf } from "../../shell/service.ts";

export type Promotion = ReplyOf<"promotions:list">["items"][number];
export type PromotionDetail = ReplyOf<"promotions:get">;
export type Campaign = ReplyOf<"promotion-codes:list-batches">["items"][number];
export type CodeLine = ReplyOf<"promotion-codes:list-batch-codes">[number];
/** The only reply that holds all codes of a campaign in plain text. */
export type Generation = ReplyOf<"promotion-codes:generate-batch">;
