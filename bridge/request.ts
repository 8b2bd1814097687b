// How a request of the page is written down in the table, and what its payload becomes.

/** After the named fields: the whole payload once more, as filter or paging. */
export const whole = "*";
/** After the named fields: the payload without its token. */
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

/** The arguments of the operation. A row that reads fields fails on a request without a payload. */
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
