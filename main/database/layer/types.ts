// The types of rows, filters and nested reads, derived from the table definitions.
import type { Columns, Relation, RowOf, Schema } from "../../../schema/columns.ts";
import type { Anything, Comparison, Tests } from "./comparison.ts";
import type { Sql } from "./sql.ts";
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

type Target<S extends Schema, N extends Name<S>, R extends keyof S["relations"][N]> = S["relations"][N][R]["to"];

/** All conditions must hold. A condition on a relation requires at least one matching related row. */
export type Where<S extends Schema, N extends Name<S>> = {
  [F in keyof Cols<S, N>]?: Cols<S, N>[F]["value"] | Comparison<Tests<Cols<S, N>[F]["value"]>> | Anything;
} & { [R in keyof S["relations"][N]]?: Where<S, Target<S, N, R>> | Anything } & {
  or?: readonly Where<S, N>[] | Anything;
  not?: Where<S, N> | Anything;
};

/** The conditions `C` as a caller wrote them; a name that the table lacks or a value that may be undefined fails. */
export type Checked<S extends Schema, N extends Name<S>, C> = C extends undefined
  ? never
  : C extends Anything
    ? C
    : keyof Where<S, N> extends keyof C
      ? C
      : {
          [K in keyof C]: K extends keyof Cols<S, N>
            ? Exclude<C[K], undefined>
            : K extends keyof S["relations"][N]
              ? Checked<S, Target<S, N, K>, C[K]>
              : K extends "not"
                ? Checked<S, N, C[K]>
                : K extends "or"
                  ? CheckedChoices<S, N, C[K]>
                  : never;
        };
type CheckedChoices<S extends Schema, N extends Name<S>, C> = C extends readonly (infer Choice)[]
  ? readonly Checked<S, N, Choice>[]
  : Exclude<C, undefined>;

export type OrderBy<S extends Schema, N extends Name<S>> = { [F in keyof Cols<S, N>]?: "asc" | "desc" };

/** The related rows to read along, `W` as a caller wrote them; at any depth, a name that its table lacks fails. */
type With<S extends Schema, N extends Name<S>, W> = {
  [R in keyof W]: R extends keyof S["relations"][N] ? true | Nested<S, Target<S, N, R>, W[R]> : never;
};
type Nested<S extends Schema, N extends Name<S>, Asked> = object & {
  [K in keyof Asked]: K extends "where"
    ? Where<S, N> & Checked<S, N, Asked[K]>
    : K extends "orderBy"
      ? { [F in keyof Asked[K]]: F extends keyof Cols<S, N> ? "asc" | "desc" : never }
      : K extends "with"
        ? With<S, N, Asked[K]>
        : never;
};

export interface Reading<S extends Schema, N extends Name<S>, W> {
  orderBy?: OrderBy<S, N> | Sql | undefined;
  with?: (W & NoInfer<With<S, N, W>>) | undefined;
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
