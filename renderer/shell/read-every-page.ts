interface PageOf<Item> {
  items: readonly Item[];
  total: number;
  pageSize: number;
}

/** The whole of a list that the service sends in pages. What is written meanwhile may send a record twice. */
export async function readEveryPage<Item>(
  readPage: (page: number) => Promise<PageOf<Item>>,
  keyOf: (item: Item) => string,
): Promise<Item[]> {
  const found = new Map<string, Item>();
  for (let [page, hasMore] = [1, true]; hasMore; page++) {
    const { items, total, pageSize } = await readPage(page);
    for (const item of items) found.set(keyOf(item), item);
    hasMore = page * pageSize < total;
  }
  return [...found.values()];
}
