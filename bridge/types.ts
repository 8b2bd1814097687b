// What the page may call and what it gets back, derived from the table and from the operations of the service.
import type { Request, rest, Unpacking, whole } from "./request.ts";
import type { table } from "./table.ts";

type Table = typeof table;
type Row = { [Group in keyof Table]: Table[Group][keyof Table[Group]] }[keyof Table];
export type Channel = Row["channel"];

// biome-ignore lint/suspicious/noExplicitAny: operations differ in their arguments
export type Operation = (...args: any[]) => unknown;
/** The operations that one subsystem binds to its channels. */
export type Operations = { [C in Channel]?: Operation };

type Optional<Name extends string, Value> = undefined extends Value ? { [K in Name]?: Value } : { [K in Name]: Value };
type Simplify<T> = { [K in keyof T]: T[K] };

type Fields<Names extends readonly string[], Args extends readonly unknown[]> = Names extends readonly [
  infer Name extends string,
  ...infer More extends readonly string[],
]
  ? (Name extends typeof whole | typeof rest
      ? NonNullable<Args[0]> | PartialIfOptional<Args[0]>
      : Optional<Name, Args[0]>) &
      (More extends readonly []
        ? unknown
        : Fields<More, Args extends readonly [unknown?, ...infer Others] ? Others : []>)
  : unknown;
type PartialIfOptional<T> = undefined extends T ? Partial<NonNullable<T>> : never;

type Sent<Takes extends Unpacking, Args extends readonly unknown[]> = Takes extends "nothing"
  ? []
  : Takes extends "payload"
    ? [payload: Args[0]]
    : Takes extends "page and payload"
      ? [payload: Args[1]]
      : Takes extends (payload: infer Payload) => unknown
        ? [payload: Payload]
        : Takes extends readonly string[]
          ? [payload: Simplify<Fields<Takes, Args>>]
          : never;

/** The type of a reply after it has travelled as JSON. */
export type Reply<T> = T extends Date
  ? string
  : T extends bigint
    ? never
    : T extends readonly (infer Item)[]
      ? Reply<Item>[]
      : T extends object
        ? { [K in keyof T]: Reply<T[K]> }
        : T;

/** What the page sends on a channel: no argument, or its payload. */
export type Payload<C extends Channel, O> = C extends keyof O
  ? O[C] extends (...args: infer Args) => unknown
    ? Sent<Extract<Row, { channel: C }>["takes"], Args>
    : never
  : never;

type Method<R, O> =
  R extends Request<infer C, infer Takes>
    ? C extends keyof O
      ? O[C] extends (...args: infer Args) => infer Result
        ? (...sent: Sent<Takes, Args>) => Promise<Reply<Awaited<Result>>>
        : never
      : never
    : never;

/** The method that sends a channel. */
export type MethodOf<O, C extends Channel> = Method<Extract<Row, { channel: C }>, O>;

/** `window.orvelaPOS`: one method per request, and the one signal that has no reply. */
export type Bridge<O> = { [Group in keyof Table]: { [M in keyof Table[Group]]: Method<Table[Group][M], O> } } & {
  runtime: { rendererReady(): void };
};
