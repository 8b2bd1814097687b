export type Listener<T> = (value: T) => void;
/** Ends a subscription. */
export type Stop = () => void;

/** Something that happens now and then, and whoever wants to hear of it. */
export class Notice<T> {
  readonly #listeners = new Set<{ hear: Listener<T> }>();

  readonly subscribe = (hear: Listener<T>): Stop => {
    const listener = { hear };
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  tell(value: T): void {
    for (const listener of [...this.#listeners]) if (this.#listeners.has(listener)) listener.hear(value);
  }
}
