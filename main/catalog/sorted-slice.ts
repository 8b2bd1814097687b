type Compare<T> = (a: T, b: T) => number;

/** Equals `items.toSorted(compare).slice(start, end)`, but sorts only as much as the slice needs. */
export function sortedSlice<T>(items: readonly T[], compare: Compare<T>, start: number, end: number): T[] {
  const partly = [...items];
  const sort = (first: number, last: number) => {
    let from = first;
    while (from < last && from < end && last >= start) {
      const [leftLast, rightFirst] = partition(partly, compare, from, last);
      sort(from, leftLast);
      from = rightFirst;
    }
  };
  sort(0, partly.length - 1);
  return partly.slice(start, end);
}

/** Moves items smaller than the middle item before the greater ones, and returns where the two parts meet. */
function partition<T>(
  items: T[],
  compare: Compare<T>,
  first: number,
  last: number,
): [leftLast: number, rightFirst: number] {
  const middle = items[(first + last) >>> 1] as T;
  let [left, right] = [first, last];
  while (left <= right) {
    while (compare(items[left] as T, middle) < 0) left++;
    while (compare(items[right] as T, middle) > 0) right--;
    if (left > right) break;
    [items[left], items[right]] = [items[right] as T, items[left] as T];
    left++;
    right--;
  }
  return [right, left];
}
