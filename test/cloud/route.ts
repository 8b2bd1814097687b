// What a route of the tests' cloud is given, and what it answers.
import type { IncomingHttpHeaders } from "node:http";
import { type CloudDevice, isAllowed } from "./store.ts";

// biome-ignore lint/suspicious/noExplicitAny: a route or a test reads the members that it expects
export type Json = Record<string, any>;

export interface CloudCall {
  method: string;
  path: string;
  query: Record<string, string>;
  headers: IncomingHttpHeaders;
  /** Empty for a request without a body. */
  body: Json;
}

export interface Answer {
  status: number;
  body: Json;
}

/** `name` is the method and the path, such as "POST /devices/:deviceId/capabilities". */
export type Route = { name: string } & (
  | { isPublic: true; answer(call: CloudCall & { params: Json }): Answer }
  | { isPublic?: false; answer(call: CloudCall & { params: Json; device: CloudDevice }): Answer }
);

export const ok = (body: Json = {}): Answer => ({ status: 200, body: { ok: true, ...body } });
export const refusal = (status: number, message?: string): Answer => ({ status, body: { ok: false, message } });

/** A route for the devices that hold this capability. */
export const needing = (
  capability: string,
  name: string,
  answer: (call: CloudCall & { params: Json; device: CloudDevice }) => Answer,
): Route => ({
  name,
  answer: (call) => (isAllowed(call.device, capability) ? answer(call) : refusal(403, `${capability} is required.`)),
});

/** The leading items that fit a page: at most `limit` of them, and less than 8 MiB of text. */
export function pageOf<Item>(items: readonly Item[], limit: string | undefined): Item[] {
  let length = 4096;
  return items.slice(0, Number(limit ?? 50)).filter((item, index) => {
    length += JSON.stringify(item).length + 1;
    return index === 0 || length < 8 * 1024 * 1024;
  });
}
