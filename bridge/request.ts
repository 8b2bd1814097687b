// The format of a row in the request table, and how a payload becomes the arguments of an operation.

/** Passes the whole payload as one more argument after the named fields, for filters or paging. */
export const whole = "*";
/** Passes the payload without its token as one more argument after the named fields. */
export const rest = "* without token";

export type Unpacking =
  | "nothing"
  | "payload"
  | "page and payload"
  | readonly string[]
  // biome-ignore lint/suspicious/noExplicitAny: each row declares the payload that it reads
  | ((payload: any) => readonly unknown[]);

export interface Request<Channel extends string, Takes extends Unpacking> {
  channel: Channel;
  takes: Takes;
}

export const request = <const Channel extends string, const Takes extends Unpacking>(
  channel: Channel,
  takes: Takes,
): Request<Channel, Takes> => ({ channel, takes });

/** Returns the arguments of the operation. Throws if the row names fields and the request has no payload. */
export function unpack(takes: Unpacking, payload: unknown, page: number): readonly unknown[] {
  if (takes === "nothing") return [];
  if (takes === "payload") return [payload];
  if (takes === "page and payload") return [page, payload];
  if (typeof takes === "function") return takes(payload);
  const fields = payload as Record<string, unknown>;
  return takes.map((name) => {
    if (name === whole) return fields;
    if (name !== rest) return fields[name];
    const { token: _, ...others } = fields;
    return others;
  });
}
