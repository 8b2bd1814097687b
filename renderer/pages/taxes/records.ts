// The records that the taxes page gets from the service.
import { percentFromBps } from "../../shell/format.ts";
import { type ReplyOf, service } from "../../shell/service.ts";

/** A form tells records apart by their ids, and the shop has only these settings. */
export const asTaxSettings = (settings: ReplyOf<"taxes:getSettings">) => ({ id: "taxes", ...settings });
export const readTaxSettings = async (token: string) => asTaxSettings(await service.taxes.getSettings({ token }));

export type TaxSettings = ReturnType<typeof asTaxSettings>;
export type TaxRate = ReplyOf<"taxes:listRates">[number];
export type TaxCategory = ReplyOf<"taxes:listCategories">[number];

export const isActive = ({ active }: { active: boolean }) => active;

export const rateLabel = ({ name, rateBps }: TaxRate) => `${name} ${percentFromBps(rateBps)}`;
