// The records that the taxes page gets from the service.
import { percentFromBps } from "../../shell/format.ts";
import type { ReplyOf } from "../../shell/service.ts";

export type TaxSettings = ReplyOf<"taxes:getSettings">;
export type TaxRate = ReplyOf<"taxes:listRates">[number];
export type TaxCategory = ReplyOf<"taxes:listCategories">[number];

export const isActive = ({ active }: { active: boolean }) => active;

export const rateLabel = ({ name, rateBps }: TaxRate) => `${name} ${percentFromBps(rateBps)}`;
