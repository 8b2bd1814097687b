// The ways in which a request to the tests' cloud can go wrong.
import type { Answer, Json } from "./route.ts";

/** Stands between a request and its route. `serve` runs the route; null cuts the connection. */
export type Fault = (serve: () => Answer) => Answer | null | Promise<Answer | null>;

/** The request never arrives. */
export const cutConnection: Fault = () => null;

export const hang: Fault = () => new Promise(() => {});

/** The cloud does the work, and the till never hears of it. */
export const loseReply: Fault = (serve) => {
  serve();
  return null;
};

/** The cloud does nothing and answers this. */
export const answering =
  (status: number, body: Json = {}): Fault =>
  () => ({ status, body });

/** The cloud does the work, and these members replace those of its reply. */
export const changingReply =
  (changes: (body: Json) => Json): Fault =>
  (serve) => {
    const { status, body } = serve();
    return { status, body: { ...body, ...changes(body) } };
  };
