/**
 * Passes values to subscribed listeners at once, in the order of subscription; each subscription
 * is its own object, so one function can subscribe twice and stop separately.
 */
export type Listener<T> = (value: T) => void;
/** Ends a subscription. */
export type Stop = () => void;

/** One event with its listeners. */
export class Emitter<T> {
  readonly #listeners = new Set<{ notify: Listener<T> }>();

  readonly subscribe = (notify: Listener<T>): Stop => {
    const listener = { notify };
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  emit(value: T): void {
    // The copy keeps listeners added meanwhile out of this round, and the check skips those
    // stopped meanwhile.
    for (const listener of [...this.#listeners]) if (this.#listeners.has(listener)) listener.notify(value);
  }
}
