// What the typed data says about rows, filters and nested reads, worked out for the compiler.
import type { Columns, Relation, RowOf, Schema } from "../../../schema/columns.ts";
import type { Increment } from "./values.ts";

export type Name<S extends Schema> = keyof S["tables"] & string;
type Cols<S extends Schema, N extends Name<S>> = S["tables"][N]["columns"];

export type Row<S extends Schema, N extends Name<S>> = RowOf<Cols<S, N>>;

type Omittable<C extends Columns> = { [F in keyof C]: C[F]["omittable"] extends true ? F : never }[keyof C];
export type NewRowOf<C extends Columns> = { [F in Exclude<keyof C, Omittable<C>>]: C[F]["value"] } & {
  [F in Omittable<C>]?: C[F]["value"] | undefined;
};
export type NewRow<S extends Schema, N extends Name<S>> = NewRowOf<Cols<S, N>>;

/** The fields to change; a whole number can also be raised or lowered by `increment`. */
export type Changes<S extends Schema, N extends Name<S>> = {
  [F in keyof Cols<S, N>]?:
    | Cols<S, N>[F]["value"]
    | (Cols<S, N>[F]["value"] extends number | bigint ? Increment : never)
    | undefined;
};

export interface Comparison<Value> {
  not?: Value | undefined;
  in?: readonly NonNullable<Value>[] | undefined;
  notIn?: readonly NonNullable<Value>[] | undefined;
  lt?: NonNullable<Value> | undefined;
  lte?: NonNullable<Value> | undefined;
  gt?: NonNullable<Value> | undefined;
  gte?: NonNullable<Value> | undefined;
  /** Part of the text; letters a to z match in either case. */
  contains?: string | undefined;
  startsWith?: string | undefined;
}

/** Conditions that all hold. On a relation: there is such a related row. */
export type Where<S extends Schema, N extends Name<S>> = {
  [F in keyof Cols<S, N>]?: Cols<S, N>[F]["value"] | Comparison<Cols<S, N>[F]["value"]> | undefined;
} & { [R in keyof S["relations"][N]]?: Where<S, S["relations"][N][R]["to"]> | undefined } & {
  or?: readonly Where<S, N>[] | undefined;
  not?: Where<S, N> | undefined;
};

export type OrderBy<S extends Schema, N extends Name<S>> = { [F in keyof Cols<S, N>]?: "asc" | "desc" };

/** The related rows to read along. */
export type With<S extends Schema, N extends Name<S>> = {
  [R in keyof S["relations"][N]]?: true | Nested<S, S["relations"][N][R]["to"]>;
};
interface Nested<S extends Schema, N extends Name<S>> {
  where?: Where<S, N>;
  orderBy?: OrderBy<S, N>;
  with?: With<S, N>;
}

export interface Reading<S extends Schema, N extends Name<S>, W> {
  orderBy?: OrderBy<S, N> | undefined;
  with?: (W & { [R in keyof W]: R extends keyof With<S, N> ? unknown : never }) | undefined;
}
export interface PageReading<S extends Schema, N extends Name<S>, W> extends Reading<S, N, W> {
  take?: number | undefined;
  skip?: number | undefined;
}

type Below<S extends Schema, To extends Name<S>, Asked> = Asked extends { with: infer W }
  ? Found<S, To, W>
  : Row<S, To>;
type Related<S extends Schema, N extends Name<S>, R, Asked> =
  R extends Relation<infer Many, infer To, infer Field>
    ? Many extends true
      ? Below<S, To, Asked>[]
      : Field extends keyof Cols<S, N>
        ? Below<S, To, Asked> | (null extends Cols<S, N>[Field]["value"] ? null : never)
        : never
    : never;

/** A row with the related rows that were asked for. */
export type Found<S extends Schema, N extends Name<S>, W> = Row<S, N> & {
  [R in keyof W & keyof S["relations"][N]]: Related<S, N, S["relations"][N][R], W[R]>;
};
