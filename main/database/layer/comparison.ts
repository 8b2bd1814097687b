// What a condition can ask of a field besides being equal to a value. JSON can't make an instance of a class,
// so nothing that arrives in a payload can pass for one of these.

export class Anything {
  declare private readonly brand: never;
}

/** In the place of a condition: every row meets it. */
export const anything = new Anything();

/** A filter that the caller may leave out: `{ status: ifGiven(status) }`. Null is a value, and is looked for. */
export const ifGiven = <const Value>(value: Value) =>
  (value === undefined ? anything : value) as Exclude<Value, undefined> | Anything;

export interface Tests<Value> {
  not?: Value | Anything;
  in?: readonly NonNullable<Value>[] | Anything;
  notIn?: readonly NonNullable<Value>[] | Anything;
  lt?: NonNullable<Value> | Anything;
  lte?: NonNullable<Value> | Anything;
  gt?: NonNullable<Value> | Anything;
  gte?: NonNullable<Value> | Anything;
  /** Letters a to z match in either case. */
  startsWith?: string | Anything;
}

export class Comparison<T = Tests<unknown>> {
  readonly #tests: T;
  constructor(tests: T) {
    this.#tests = tests;
  }
  get tests(): T {
    return this.#tests;
  }
}

type Defined<T> = { [K in keyof T]: K extends keyof Tests<unknown> ? Exclude<T[K], undefined> : never };

/** Tests that the field passes, all of them: `{ stock: is({ gte: 1, lt: 10 }) }`. */
export const is = <const T extends Tests<unknown>>(tests: T & Defined<T>) => new Comparison<T>(tests);
