import type { Bridge, Channel, MethodOf } from "../../bridge/types.ts";
import type { Operations } from "../../main/operations.ts";

declare global {
  interface Window {
    orvelaPOS: Bridge<Operations>;
  }
}

/** The page's only way to the service. */
export const service = window.orvelaPOS;

/** What a channel answers: `type Supplier = ReplyOf<"suppliers:list">["items"][number]`. */
export type ReplyOf<C extends Channel> = Awaited<ReturnType<MethodOf<Operations, C>>>;

/** What a channel takes: `type ProductSaveInput = PayloadOf<"products:save">["product"]`. */
export type PayloadOf<C extends Channel> = Parameters<MethodOf<Operations, C>>[0];

/** A payload that names every member, since the service clears a text that a save leaves out. */
export type Whole<Input> = { [Name in keyof Required<Input>]: Input[Name] };
