// The words in which the tables are described.

/** What a column holds. Times are stored as milliseconds since 1970, booleans as 0 and 1. */
export type Kind = "text" | "int" | "bigint" | "boolean" | "time";

/** Keeps the row that it names from being deleted, unless it can be emptied or its own row goes too (`cascade`). */
export interface Reference {
  readonly table: string;
  readonly cascade: boolean;
}

interface Traits {
  readonly kind: Kind;
  readonly nullable?: boolean;
  /** What a row gets that says nothing about the column. */
  readonly default?: string | number | bigint | boolean;
  /** Made by the data layer: a new id, the time of insertion, or the time of every write. */
  readonly made?: "id" | "at insert" | "at every write";
  /** The column's name in the file, where it isn't the field's. */
  readonly column?: string;
  readonly reference?: Reference;
}

export class Column<Value = unknown, Omittable extends boolean = boolean> {
  declare readonly value: Value;
  declare readonly omittable: Omittable;
  readonly traits: Traits;

  constructor(traits: Traits) {
    this.traits = traits;
  }
  optional(): Column<Value | null, true> {
    return new Column({ ...this.traits, nullable: true });
  }
  default(value: Value & Traits["default"]): Column<Value, true> {
    return new Column({ ...this.traits, default: value });
  }
  column(name: string): Column<Value, Omittable> {
    return new Column({ ...this.traits, column: name });
  }
  references(table: string, onDelete?: "cascade"): Column<Value, Omittable> {
    return new Column({ ...this.traits, reference: { table, cascade: onDelete === "cascade" } });
  }
}

export const text = <Value extends string = string>() => new Column<Value, false>({ kind: "text" });
export const int = () => new Column<number, false>({ kind: "int" });
export const bigint = () => new Column<bigint, false>({ kind: "bigint" });
export const boolean = () => new Column<boolean, false>({ kind: "boolean" });
export const time = () => new Column<Date, false>({ kind: "time" });

export const id = () => new Column<string, true>({ kind: "text", made: "id" });
export const insertedAt = () => new Column<Date, true>({ kind: "time", made: "at insert" });
export const writtenAt = () => new Column<Date, true>({ kind: "time", made: "at every write" });

/** Whether a row was made here, came from the cloud, or belongs to the training profile. */
export const origin = () => text<"LOCAL_PENDING" | "SYNCED" | "TRAINING_LOCAL">().default("LOCAL_PENDING");

export type Columns = Record<string, Column>;
export type RowOf<C extends Columns> = { [F in keyof C]: C[F]["value"] };

export interface Keys<Field> {
  /** `id`, if nothing else is said. */
  readonly primary?: readonly Field[];
  readonly unique?: readonly (readonly Field[])[];
  readonly indexes?: readonly (readonly Field[])[];
  /** References over several columns at once. */
  readonly references?: readonly (Reference & { readonly fields: readonly Field[]; readonly to: readonly string[] })[];
}

export interface Table<C extends Columns = Columns> {
  readonly columns: C;
  readonly keys: Keys<string>;
}

export function table<C extends Columns>(columns: C, keys: Keys<keyof C & string> = {}): Table<C> {
  return { columns, keys };
}

/** A row that another one names (`one`), or the rows that name it (`many`). `field` holds the id of the `one`. */
export interface Relation<Many extends boolean = boolean, To extends string = string, Field extends string = string> {
  readonly many: Many;
  readonly to: To;
  readonly field: Field;
}

export const one = <To extends string, Field extends string>(to: To, field: Field): Relation<false, To, Field> => ({
  many: false,
  to,
  field,
});
export const many = <To extends string, Field extends string>(to: To, field: Field): Relation<true, To, Field> => ({
  many: true,
  to,
  field,
});

export interface Schema {
  readonly tables: Record<string, Table>;
  readonly relations: Record<string, Record<string, Relation>>;
}
