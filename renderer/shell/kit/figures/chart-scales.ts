/** One of the seven colours of charts. */
export type Series = 1 | 2 | 3 | 4 | 5 | 6 | 7;

export const seriesAt = (index: number) => ((index % 7) + 1) as Series;

const shortestBarPercent = 4;

/** Gives each value its share of the track by its size. What is not zero stays long enough to be seen. */
export function barScale(values: readonly number[]): (value: number) => number {
  const largest = Math.max(0, ...values.map(Math.abs));
  return (value) => (value === 0 ? 0 : Math.max(shortestBarPercent, Math.round((Math.abs(value) / largest) * 100)));
}

/** The stops of the ring's gradient, from the top and clockwise; undefined when there is nothing to draw. */
export function ringArcs(values: readonly number[]): string | undefined {
  const sizes = values.map(Math.abs);
  const sumOf = (count: number) => sizes.slice(0, count).reduce((sum, size) => sum + size, 0);
  const whole = sumOf(sizes.length);
  if (whole === 0) return undefined;
  const stop = (count: number) => `${((sumOf(count) / whole) * 100).toFixed(2)}%`;
  return sizes.map((_, index) => `var(--series-${seriesAt(index)}) ${stop(index)} ${stop(index + 1)}`).join(", ");
}
